import { randomUUID } from "node:crypto";
import { closeSync, fstatSync, fsyncSync, lstatSync, openSync, rmSync, writeFileSync } from "node:fs";
import { open, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { CodedError, errorCode, errorMessage } from "../../shared/errors";

/** What Windows answers while any program has the file open, even if it only reads it, or a file of the folder. */
const HELD_CODES = new Set(["EPERM", "EACCES", "EBUSY"]);
/** A virus scanner needs a moment, a backup to a slow drive much longer. The page waits 30 s for its answer. */
const HELD_PAUSES_MS = [20, 50, 120, 300, 600, ...Array<number>(24).fill(1000)];
/** Where a person waits who can close the other program: two seconds. */
const BRIEF_PAUSES_MS = HELD_PAUSES_MS.slice(0, 6);

/** Gives a file or folder another name, also that of an existing file, and waits while other programs use either. */
export async function renameOver(
  from: string,
  to: string,
  move: (from: string, to: string) => Promise<void> = rename,
  pauses: readonly number[] = HELD_PAUSES_MS,
): Promise<void> {
  for (const wait of [...pauses, undefined]) {
    try {
      return await move(from, to);
    } catch (error) {
      if (!HELD_CODES.has(errorCode(error) ?? "") || (await refusesForGood(to))) throw error;
      if (!wait) throw new CodedError("file_held", errorMessage(error), { cause: error });
      await pause(wait);
    }
  }
}

async function refusesForGood(target: string): Promise<boolean> {
  const status = await stat(target).catch(() => undefined);
  return status !== undefined && (status.isDirectory() || (status.mode & 0o200) === 0);
}

interface AtomicWriteOptions {
  /** The name until it is whole, for callers that read it then or take away what a crash has left. */
  readonly temporary?: string;
  /** Runs just before the new file takes its place, which it doesn't when this fails. */
  readonly check?: (() => Promise<void>) | undefined;
  /** Between attempts while another program holds the file. */
  readonly pauses?: readonly number[];
}

/**
 * Replaces a file in one step: whoever reads it, even after a power cut, finds the old content or the new one.
 * The content is flushed before the rename, or the new name could stand for an empty file.
 */
export async function atomicWrite(
  target: string,
  content: string | Uint8Array | Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  options: AtomicWriteOptions = {},
): Promise<void> {
  const { check, pauses, temporary = join(dirname(target), `.klangfach-${randomUUID()}.tmp`) } = options;
  try {
    const file = await open(temporary, "wx", 0o600);
    try {
      await writeFile(file, content);
      await file.sync();
    } finally {
      await file.close();
    }
    const move = async (from: string, to: string) => {
      await check?.();
      await rename(from, to);
    };
    await renameOver(temporary, target, move, pauses);
  } finally {
    await rm(temporary, { force: true }).catch(() => undefined);
  }
}

/** Saves a file where a person wants it. Nobody closes it in Excel without being told, so this soon gives up. */
export function saveChosenFile(target: string, content: Parameters<typeof atomicWrite>[1]): Promise<void> {
  return atomicWrite(target, content, { pauses: BRIEF_PAUSES_MS });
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
