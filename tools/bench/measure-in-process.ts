import { fork } from "node:child_process";
import { on, once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { bundleProgram } from "../../host/processes/testing/bundle-program";
import type { Row } from "./run";

/** Runs a program of this folder in a process of its own, as the host has it, and gives the rows that it sends. */
export async function* measureInProcess(source: string, options: readonly string[]): AsyncIterable<Row> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  try {
    const child = fork(bundleProgram(`tools/bench/${source}`, folder), options);
    const ended = new AbortController();
    once(child, "exit").then(() => ended.abort());
    try {
      for await (const [row] of on(child, "message", { signal: ended.signal })) yield row as Row;
    } catch (error) {
      if (!ended.signal.aborted) throw error;
    }
    if (child.exitCode !== 0) throw new Error(`${source} could not measure`);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
