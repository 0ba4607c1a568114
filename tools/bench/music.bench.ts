/** A music library of 100,000 tracks, in a process of its own as the host has it. */
import { fork } from "node:child_process";
import { on, once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { generateMusic } from "./generate-music";
import type { Row } from "./run";

const TRACKS = 100_000;

export async function* bench(): AsyncIterable<Row> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  try {
    const { catalogueBytes, dataPath, userDataPath } = generateMusic(folder, TRACKS);
    const program = join(import.meta.dirname, "measure-music.ts");
    const child = fork(program, [dataPath, userDataPath, `${catalogueBytes}`], {
      execArgv: ["--import", "tsx"],
    });
    const ended = new AbortController();
    once(child, "exit").then(() => ended.abort());
    try {
      for await (const [row] of on(child, "message", { signal: ended.signal })) yield row as Row;
    } catch (error) {
      if (!ended.signal.aborted) throw error;
    }
    if (child.exitCode !== 0) throw new Error("The music library could not be measured");
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
