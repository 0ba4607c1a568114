/** What the programs that measure the music library in a process of its own have in common. */
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as pause } from "node:timers/promises";
import type { MusicLibrary } from "../../music/contract";
import type { MusicAction, MusicAnswer, MusicArguments } from "../../shared/music";
import type { Row } from "./run";

const LONGEST_STOP_MS = 50;
const TIMER_MS = 2;
const POLL_MS = 50;
const REST_MS = 40_000;

export function send(row: Row): void {
  if (process.send) process.send(row);
  else console.log(row);
}

/** Measures the work, and the longest time in which the host could do nothing else. */
export async function measure(what: string, goal: number, work: () => Promise<unknown>): Promise<void> {
  const delays = monitorEventLoopDelay({ resolution: TIMER_MS });
  delays.enable();
  // What happens before its first tick and after its last isn't recorded.
  await pause(5 * TIMER_MS);
  const start = performance.now();
  await work();
  send({ what, milliseconds: performance.now() - start, goal });
  await pause(5 * TIMER_MS);
  delays.disable();
  send({ what: `${what}: longest stop`, milliseconds: delays.max / 1e6 - TIMER_MS, goal: LONGEST_STOP_MS });
}

/** What a scan used is given back only once the library rests. */
export async function sendRestingMemory(): Promise<void> {
  await pause(REST_MS);
  send({ what: "memory at rest", megabytes: process.memoryUsage().rss / 1e6, goal: 300 });
}

/** Asks a library as the page does. */
export function clientOf(library: MusicLibrary) {
  function ask<Action extends MusicAction>(
    action: Action,
    fields: MusicArguments<Action>,
  ): Promise<MusicAnswer<Action>> {
    return library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
  }

  return {
    ask,
    async scanned(): Promise<void> {
      while ((await ask("status", { light1970: true })).progress.running) await pause(POLL_MS);
    },
  };
}
