/** What a program and all processes that it started take of the machine. */
import type { ChildProcess } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";

const TICKS_A_SECOND = 100;

/** The processor time of a process and of all that it started, by their ids. */
function familyOf(pid: number): Map<number, number> {
  const processes = new Map<number, { parent: number; seconds: number }>();
  for (const name of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    try {
      // Its name stands in brackets, and may hold spaces.
      const fields = readFileSync(`/proc/${name}/stat`, "utf8").split(") ").at(-1)?.split(" ") ?? [];
      const ticks = Number(fields[11]) + Number(fields[12]);
      processes.set(Number(name), { parent: Number(fields[1]), seconds: ticks / TICKS_A_SECOND });
    } catch {
      // It has ended meanwhile.
    }
  }
  const belongs = (process: number): boolean =>
    process === pid || (process > 1 && belongs(processes.get(process)?.parent ?? 0));
  const family = [...processes].filter(([process]) => belongs(process));
  return new Map(family.map(([process, { seconds }]) => [process, seconds]));
}

export function costsOf({ pid = 0 }: ChildProcess): { megabytes: number; seconds: number } {
  const family = [...familyOf(pid)];
  return {
    megabytes: family.reduce((sum, [process]) => sum + megabytesOf(process), 0),
    seconds: family.reduce((sum, [, seconds]) => sum + seconds, 0),
  };
}

/** Ends whatever this process started and still runs. */
export function endOthers(): void {
  for (const pid of familyOf(process.pid).keys()) {
    try {
      if (pid !== process.pid) process.kill(pid);
    } catch {
      // It has ended by itself.
    }
  }
}

/** What several processes share is divided among them. */
function megabytesOf(process: number): number {
  try {
    const share = /^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${process}/smaps_rollup`, "utf8"))?.[1];
    return Number(share) / 1000;
  } catch {
    return 0;
  }
}
