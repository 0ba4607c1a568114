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
  /** How many given-up operations still hang, by folder. */
  const hanging = new Map<string, number>();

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

  return async (root, operation, milliseconds = ioTimeoutMs) => {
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
    const running = (async () =>
      operation(() => {
        if (isGivenUp) throw ioTimeout();
        timer?.refresh();
      }))();
    try {
      return await Promise.race([running, limit]);
    } finally {
      clearTimeout(timer);
    }
  };
}
