import { waitWithin } from "../shared/async";
import { CodedError } from "../shared/errors";
import type { Library } from "./library";
import { keyPath } from "./paths";

function ioTimeout(): CodedError {
  return new CodedError("io_timeout", "Music source did not respond");
}

/**
 * Limits file operations on music folders. One that was given up goes on by itself and keeps a thread that all file
 * work of the host shares, so a folder that hangs gets no further one until it answers.
 */
export function createDeadline(ioTimeoutMs: number): Library["deadline"] {
  /** How many operations whose time is over still hang, by folder. */
  const hanging = new Map<string, number>();
  /** What nobody waits for any more although its time isn't over yet, by folder. */
  const left = new Map<string, Promise<unknown>>();

  function countHanging(folder: string, running: Promise<unknown>): void {
    hanging.set(folder, (hanging.get(folder) ?? 0) + 1);
    running
      .catch(() => undefined)
      .finally(() => {
        const others = (hanging.get(folder) ?? 1) - 1;
        if (others === 0) hanging.delete(folder);
        else hanging.set(folder, others);
      });
  }

  function leave(folder: string, operation: Promise<unknown>): void {
    const ended = Promise.allSettled([left.get(folder), operation]).then(() => {
      if (left.get(folder) === ended) left.delete(folder);
    });
    left.set(folder, ended);
  }

  return async (root, operation, milliseconds = ioTimeoutMs, signal) => {
    const folder = keyPath(root);
    if (hanging.has(folder)) throw ioTimeout();
    let isGivenUp = false;
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise<never>((_, reject) => {
      timer = setTimeout(() => {
        isGivenUp = true;
        countHanging(folder, running);
        reject(ioTimeout());
      }, milliseconds);
    });
    const running = (async () => {
      // A drive may only wake up, or be dead: nobody can say before it answers, and one thread is enough to find out.
      if (left.has(folder)) await left.get(folder);
      if (isGivenUp || hanging.has(folder)) throw ioTimeout();
      return operation(() => {
        if (isGivenUp) throw ioTimeout();
        timer?.refresh();
      });
    })();
    const ended = Promise.race([running, limit]).finally(() => clearTimeout(timer));
    if (!signal) return ended;
    try {
      return await waitWithin(() => ended, { signal });
    } catch (error) {
      if (signal.aborted) leave(folder, ended);
      throw error;
    }
  };
}
