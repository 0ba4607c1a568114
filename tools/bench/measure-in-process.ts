import { fork } from "node:child_process";
import { on, once } from "node:events";
import { join } from "node:path";
import type { Row } from "./run";

/** Runs a program of this folder in a process of its own, as the host has it, and gives the rows that it sends. */
export async function* measureInProcess(program: string, options: readonly string[]): AsyncIterable<Row> {
  const child = fork(join(import.meta.dirname, program), options, { execArgv: ["--import", "tsx"] });
  const ended = new AbortController();
  once(child, "exit").then(() => ended.abort());
  try {
    for await (const [row] of on(child, "message", { signal: ended.signal })) yield row as Row;
  } catch (error) {
    if (!ended.signal.aborted) throw error;
  }
  if (child.exitCode !== 0) throw new Error(`${program} could not measure`);
}
