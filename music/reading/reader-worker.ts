/** A thread that reads music folders for the host, one request after the other. */
import { parentPort } from "node:worker_threads";
import { listFolders } from "./folders";
import type { ReaderAnswer, ReaderRequest } from "./readers";
import { findFile, readSong, type SongReading } from "./songs";

/** How often the host hears that more comes in. */
const PROGRESS_MS = 500;

let lastAnswer = 0;

function answer(message: ReaderAnswer): void {
  parentPort?.postMessage(message);
  lastAnswer = performance.now();
}

function tellProgress(): void {
  if (performance.now() - lastAnswer > PROGRESS_MS) answer({ isProgress: true });
}

async function findFiles(root: string, paths: readonly string[]): Promise<Float64Array> {
  const statuses: number[] = [];
  for (const path of paths) {
    statuses.push(...(await findFile(root, path)));
    tellProgress();
  }
  return Float64Array.from(statuses);
}

async function work({ paths, root, task }: ReaderRequest): Promise<unknown> {
  if (task === "files") return findFiles(root, paths);
  if (task !== "songs") return listFolders(root, paths, task === "statuses", tellProgress);
  const readings: SongReading[] = [];
  for (const path of paths) {
    readings.push(await readSong(root, path, tellProgress));
    tellProgress();
  }
  return readings;
}

parentPort?.on("message", async (request: ReaderRequest) => {
  lastAnswer = performance.now();
  answer({ value: await work(request) });
});
