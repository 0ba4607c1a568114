import { randomUUID } from "node:crypto";
import { closeSync, fstatSync, fsyncSync, lstatSync, openSync, rmSync, writeFileSync } from "node:fs";
import { open, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { errorCode } from "../../shared/errors";

/** What Windows answers while a virus scanner or a sync client holds the target open for a moment. */
const HELD_CODES = new Set(["EPERM", "EACCES", "EBUSY"]);
const HELD_PAUSES_MS = [20, 50, 120, 300, 600];
/** A new folder is held for as long as somebody looks into one of its files. */
const FOLDER_PAUSES_MS = [...HELD_PAUSES_MS, ...Array<number>(30).fill(1000)];

/** Renames a file over another one and waits out a short hold on the target. */
export async function renameOver(
  from: string,
  to: string,
  move = rename,
  pauses: readonly number[] = HELD_PAUSES_MS,
): Promise<void> {
  for (const wait of pauses) {
    try {
      return await move(from, to);
    } catch (error) {
      if (!HELD_CODES.has(errorCode(error) ?? "")) throw error;
    }
    await pause(wait);
  }
  await move(from, to);
}

/** Gives a folder that was just filled its final name. */
export async function renameFolder(from: string, to: string): Promise<void> {
  await renameOver(from, to, rename, FOLDER_PAUSES_MS);
}

/**
 * Replaces a file in one step: whoever reads it, even after a power cut, finds the old content or the new one.
 * The content is flushed before the rename, or the new name could stand for an empty file.
 */
export async function atomicWrite(
  target: string,
  content: string | Uint8Array | AsyncIterable<Uint8Array>,
  temporary = join(dirname(target), `.klangfach-${randomUUID()}.tmp`),
): Promise<void> {
  try {
    const file = await open(temporary, "wx", 0o600);
    try {
      await writeFile(file, content);
      await file.sync();
    } finally {
      await file.close();
    }
    await renameOver(temporary, target);
  } finally {
    await rm(temporary, { force: true }).catch(() => undefined);
  }
}

/** Tells one file from another that later takes its name. */
export interface FileIdentity {
  readonly volume: bigint;
  readonly file: bigint;
}

/** The identity of the regular file at a path; nothing for a link, a folder or a missing file. */
export function fileIdentity(path: string): FileIdentity | undefined {
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return status?.isFile() ? { volume: status.dev, file: status.ino } : undefined;
}

export function sameIdentity(a: FileIdentity | undefined, b: FileIdentity | undefined): boolean {
  return a !== undefined && b !== undefined && a.volume === b.volume && a.file === b.file;
}

/**
 * Creates a file that must not exist yet, readable by its owner only, and flushes it. A file that could not be
 * written whole is removed again.
 */
export function writeNewFile(target: string, content: string | Uint8Array): FileIdentity {
  const handle = openSync(target, "wx", 0o600);
  let created: FileIdentity | undefined;
  try {
    const status = fstatSync(handle, { bigint: true });
    created = { volume: status.dev, file: status.ino };
    writeFileSync(handle, content);
    fsyncSync(handle);
  } catch (error) {
    closeSync(handle);
    if (sameIdentity(created, fileIdentity(target))) rmSync(target, { force: true });
    throw error;
  }
  closeSync(handle);
  return created;
}
