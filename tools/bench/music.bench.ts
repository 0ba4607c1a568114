/** A music library of 100,000 tracks, in a process of its own as the host has it. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { generateMusic } from "./generate-music";
import { measureInProcess } from "./measure-in-process";
import type { Row } from "./run";

const TRACKS = 100_000;

export async function* bench(): AsyncIterable<Row> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  try {
    const { dataPath, userDataPath } = generateMusic(folder, TRACKS);
    yield* measureInProcess("measure-music.ts", [dataPath, userDataPath]);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
