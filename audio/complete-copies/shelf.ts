import { lstat, unlink } from "node:fs/promises";
import { join } from "node:path";
import { hashFile } from "../../host/files/hash-file";
import { createSerialQueue } from "../../shared/async";
import { CodedError, errorCode } from "../../shared/errors";
import type { FileStatus } from "../file-status";
import { createPins } from "../pins";
import { type CompleteAudioEntry1970, copyFileName } from "./index-file";

/** Left free on the disk for everything else. */
const SPARE_BYTES = 256 * 1024 * 1024;

/** Holds a complete copy where it is until its release. */
export interface CompleteAudioLease1970 {
  readonly key: string;
  readonly file: string;
  readonly stat: FileStatus;
  readonly entry: CompleteAudioEntry1970;
  readonly release: () => void;
}

interface ShelfOptions {
  readonly directory: string;
  readonly maxBytes: number;
  readonly now: () => number;
  /** Free bytes for the user on the folder's disk; nothing when that can't be told. */
  readonly freeBytes: (directory: string) => Promise<number | undefined>;
  /** Somebody waits for a copy with this key, and will pin it in a moment. */
  readonly isAwaited: (key: string) => boolean;
}

/** The complete copies on disk: finds, proves, pins and evicts them. */
interface CopyShelf {
  /** Lists a copy; with the status of its file when that was just written and needs no proof. */
  add(entry: CompleteAudioEntry1970, proven?: FileStatus): void;
  find(recordId: string, locationId: string): CompleteAudioEntry1970 | undefined;
  byKey(key: string): CompleteAudioEntry1970 | undefined;
  list(): CompleteAudioEntry1970[];
  bytes(): number;
  /** Pins a copy after a look at its file. Forgets it, and gives nothing, when the file is not what was copied. */
  acquire(entry: CompleteAudioEntry1970 | undefined): Promise<CompleteAudioLease1970 | undefined>;
  /** Makes room for a copy, which stays reserved until the given function is called. */
  reserve(bytes: number): Promise<() => void>;
}

export function createCopyShelf(options: ShelfOptions): CopyShelf {
  const { directory, freeBytes, isAwaited, maxBytes, now } = options;
  const entries = new Map<string, CompleteAudioEntry1970>();
  const keysByLocation = new Map<string, string>();
  const pins = createPins();
  /** The status that each file had when its content was last proven. */
  const provenStatus = new Map<string, string>();
  const proofs = new Map<string, Promise<void>>();
  const reservations = createSerialQueue();
  let listedBytes = 0;
  let reservedBytes = 0;
  /** Its file is just being deleted. */
  let leaving: CompleteAudioEntry1970 | undefined;

  const fileOf = (key: string) => join(directory, copyFileName(key));

  function add(entry: CompleteAudioEntry1970, proven?: FileStatus): void {
    const replaced = entries.get(entry.key);
    if (replaced) forget(replaced);
    entries.set(entry.key, entry);
    listedBytes += entry.bytes;
    keysByLocation.set(locationKey(entry), entry.key);
    if (proven) provenStatus.set(entry.key, statusText(proven));
  }

  function forget(entry: CompleteAudioEntry1970): void {
    // A newer copy may have taken the place meanwhile.
    if (entries.get(entry.key) !== entry) return;
    entries.delete(entry.key);
    listedBytes -= entry.bytes;
    provenStatus.delete(entry.key);
    if (keysByLocation.get(locationKey(entry)) === entry.key) keysByLocation.delete(locationKey(entry));
  }

  async function acquire(entry: CompleteAudioEntry1970 | undefined) {
    if (!entry || entry === leaving || entries.get(entry.key) !== entry) return undefined;
    const { key } = entry;
    const release = pins.add(key);
    try {
      const { mtimeMs, size } = await requireFile(entry);
      const status = statusText({ mtimeMs, size });
      if (provenStatus.get(key) !== status) {
        await prove(entry);
        provenStatus.set(key, status);
      }
      entry.lastUsed = now();
      return { key, file: fileOf(key), stat: { size, mtimeMs }, entry, release };
    } catch {
      release();
      forget(entry);
      return undefined;
    }
  }

  async function requireFile({ bytes, key }: CompleteAudioEntry1970): Promise<FileStatus> {
    const status = await lstat(fileOf(key));
    if (!status.isFile() || status.size !== bytes) throw integrityError();
    return status;
  }

  /** Reads the whole copy, once for all who ask meanwhile. */
  function prove({ key, sha256 }: CompleteAudioEntry1970): Promise<void> {
    const running = proofs.get(key);
    if (running) return running;
    const proof = hashFile(fileOf(key))
      .then((file) => {
        if (!file || file.changed || file.sha256 !== sha256) throw integrityError();
      })
      .finally(() => proofs.delete(key));
    proofs.set(key, proof);
    return proof;
  }

  function oldestFree(leaveOut: ReadonlySet<string>): CompleteAudioEntry1970 | undefined {
    let oldest: CompleteAudioEntry1970 | undefined;
    for (const entry of entries.values()) {
      if (pins.has(entry.key) || isAwaited(entry.key) || leaveOut.has(entry.key)) continue;
      if (!oldest || entry.lastUsed < oldest.lastUsed) oldest = entry;
    }
    return oldest;
  }

  async function makeRoom(needed: number): Promise<void> {
    const undeletable = new Set<string>();
    while (listedBytes + reservedBytes + needed > maxBytes) {
      const entry = oldestFree(undeletable);
      if (!entry) {
        throw new CodedError(
          "cache_limit",
          "The current and prepared recordings fill the local playback cache",
        );
      }
      leaving = entry;
      try {
        await unlink(fileOf(entry.key));
        forget(entry);
      } catch (error) {
        if (errorCode(error) === "ENOENT") forget(entry);
        else undeletable.add(entry.key);
      } finally {
        leaving = undefined;
      }
    }
  }

  function reserve(needed: number): Promise<() => void> {
    return reservations.run(async () => {
      await makeRoom(needed);
      const free = await freeBytes(directory);
      if (free !== undefined && free < needed + SPARE_BYTES) {
        throw new CodedError("disk_space", "Not enough free space for a complete recording");
      }
      reservedBytes += needed;
      let reserved = true;
      return () => {
        if (reserved) reservedBytes -= needed;
        reserved = false;
      };
    });
  }

  return {
    add,
    find: (recordId, locationId) =>
      entries.get(keysByLocation.get(locationKey({ recordId, locationId })) ?? ""),
    byKey: (key) => entries.get(key),
    list: () => [...entries.values()],
    bytes: () => listedBytes,
    acquire,
    reserve,
  };
}

function locationKey({ locationId, recordId }: Pick<CompleteAudioEntry1970, "recordId" | "locationId">) {
  return `${recordId}\0${locationId}`;
}

function statusText({ mtimeMs, size }: FileStatus): string {
  return `${size}:${mtimeMs}`;
}

/** Never leaves this file: a broken copy is as good as none. */
function integrityError(): CodedError {
  return new CodedError("cache_integrity", "Complete cached recording failed its checksum");
}
