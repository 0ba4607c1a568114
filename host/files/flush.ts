import { open } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../shared/errors";
import { walkFiles } from "./proven-copy";

/** A disk writes several files in nearly the time of one. */
const AT_ONCE = 16;

/** Files that get their final names next must have their contents too, even when the power goes a moment later. */
export async function flushFiles(files: Iterable<string>): Promise<void> {
  const left = files[Symbol.iterator]();
  const work = async () => {
    for (let next = left.next(); !next.done; next = left.next()) await flush(next.value);
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
}

export async function flushFolder(folder: string): Promise<void> {
  const files = [...walkFiles(folder, () => false)].map(([path]) => join(folder, path));
  await flushFiles(files);
}

async function flush(path: string): Promise<void> {
  try {
    const file = await open(path, "r+");
    await file.sync().finally(() => file.close());
  } catch (error) {
    // Nobody may write to it, not even this.
    if (errorCode(error) !== "EPERM" && errorCode(error) !== "EACCES") throw error;
  }
}
