import { randomBytes } from "node:crypto";
import { lstat, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { atomicWrite } from "../../host/files/atomic-write";
import { readFileBounded } from "../../host/files/read-bounded";
import { isSha256Hex } from "../../shared/checks";
import type { CompleteAudioFailure1970 } from "../../shared/music";

/** One complete copy of a recording's file. */
export interface CompleteAudioEntry1970 {
  readonly key: string;
  readonly recordId: string;
  readonly locationId: string;
  readonly bytes: number;
  readonly sourceBytes: number;
  readonly sourceMtimeMs: number;
  readonly sourcePath: string;
  readonly sha256: string;
  readonly format: string;
  readonly bitrate: number | null;
  readonly durationSec: number | null;
  lastUsed: number;
}

interface CacheIndex {
  readonly entries: CompleteAudioEntry1970[];
  readonly failures: CompleteAudioFailure1970[];
}

const INDEX_NAME = "index1970.json";
const INDEX_FORMAT = "DIZ-COMPLETE-AUDIO-1970";
const MAX_INDEX_BYTES = 4 * 1024 * 1024;
const MAX_ENTRIES = 10_000;
export const MAX_FAILURES = 1000;

const COPY_NAME = /^([0-9a-f]{64})\.audio$/;
/** What a crash in the middle of a copy or of a save leaves behind. */
const UNFINISHED_NAME = /^(?:[0-9a-f]{64}\.[0-9a-f]+\.partial|index1970\.json\.tmp-[0-9a-f]+)$/;

export function copyFileName(key: string): string {
  return `${key}.audio`;
}

/** Reads what the folder holds and deletes what belongs to nothing. An index that can't be used counts as empty. */
export async function openCacheFolder(directory: string, maxFileBytes: number): Promise<CacheIndex> {
  const stored = await readIndex(join(directory, INDEX_NAME));
  const entries: CompleteAudioEntry1970[] = [];
  for (const entry of stored.entries) {
    if (isEntry(entry, maxFileBytes) && (await hasCopy(directory, entry))) entries.push(entry);
  }
  const keys = new Set(entries.map((entry) => entry.key));
  for (const name of await readdir(directory)) {
    const key = COPY_NAME.exec(name)?.[1];
    if (UNFINISHED_NAME.test(name) || (key && !keys.has(key))) {
      await rm(join(directory, name)).catch(() => undefined);
    }
  }
  return { entries, failures: stored.failures.filter(isFailure) };
}

export async function writeIndex(directory: string, index: CacheIndex): Promise<void> {
  const file = join(directory, INDEX_NAME);
  const text = JSON.stringify({ format: INDEX_FORMAT, ...index });
  await atomicWrite(file, text, { temporary: `${file}.tmp-${randomBytes(8).toString("hex")}` });
}

async function readIndex(file: string): Promise<{ entries: unknown[]; failures: unknown[] }> {
  try {
    const index = JSON.parse((await readFileBounded(file, MAX_INDEX_BYTES)).toString());
    if (index.format === INDEX_FORMAT) {
      return {
        entries: index.entries.slice(0, MAX_ENTRIES),
        failures: index.failures.slice(0, MAX_FAILURES),
      };
    }
  } catch {
    // The copies can be made again.
  }
  return { entries: [], failures: [] };
}

function isEntry(value: unknown, maxFileBytes: number): value is CompleteAudioEntry1970 {
  const entry = value as CompleteAudioEntry1970 | null;
  return (
    isSha256Hex(entry?.key) &&
    isSha256Hex(entry.sha256) &&
    typeof entry.recordId === "string" &&
    typeof entry.locationId === "string" &&
    Number.isInteger(entry.bytes) &&
    entry.bytes >= 1 &&
    entry.bytes <= maxFileBytes
  );
}

async function hasCopy(directory: string, { bytes, key }: CompleteAudioEntry1970): Promise<boolean> {
  const status = await lstat(join(directory, copyFileName(key))).catch(() => undefined);
  return status?.isFile() === true && status.size === bytes;
}

function isFailure(value: unknown): value is CompleteAudioFailure1970 {
  const failure = value as CompleteAudioFailure1970 | null;
  return [failure?.locationId, failure?.recordId, failure?.code].every((text) => typeof text === "string");
}
