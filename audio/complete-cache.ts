/*
 * Copies recordings into one folder and lends the finished copies out as leases. A request waits
 * until the index is loaded, looks for a matching copy and otherwise joins or starts the job for
 * its key. The job reserves room, writes a partial file, checks it, renames it and lists it in the
 * index before its callers get their leases. Jobs, shelf and failure list live in memory, and the
 * index is written from the latter two, one write after another. A job ends early when its last
 * caller leaves or the cache closes.
 */
import { randomBytes } from "node:crypto";
import { mkdir, rm, statfs } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { renameOver } from "../host/files/atomic-write";
import { sha256Hex } from "../host/files/sha256";
import { createSerialQueue, waitWithin } from "../shared/async";
import { isSha256Hex } from "../shared/checks";
import { CodedError } from "../shared/errors";
import type { CompleteAudioStatus1970 } from "../shared/music";
import { type AudioSource, copySource } from "./complete-copies/copy-source";
import { createFailureList } from "./complete-copies/failures";
import {
  type CompleteAudioEntry1970,
  copyFileName,
  openCacheFolder,
  writeIndex,
} from "./complete-copies/index-file";
import { type CompleteAudioLease1970, createCopyShelf } from "./complete-copies/shelf";

export type { AudioSource, CompleteAudioLease1970 };

interface StreamFields {
  readonly format?: string | null | undefined;
  readonly bitrate?: number | null | undefined;
  readonly durationSec?: number | null | undefined;
}

/** What the cache reads of a music record. */
interface CachedRecord extends StreamFields {
  readonly id: string;
  readonly title?: string | null | undefined;
  readonly artist?: string | null | undefined;
}

/** What the cache reads of a file location. */
interface CachedLocation extends StreamFields {
  readonly id: string;
  readonly size?: number | null | undefined;
  readonly sha256?: string | null | undefined;
}

export interface CompleteAudioCacheOptions {
  readonly directory: string;
  readonly maxBytes?: number | undefined;
  readonly maxFileBytes?: number | undefined;
  readonly now?: (() => number) | undefined;
  /** Free bytes for the user on the folder's disk; nothing when that can't be told. */
  readonly freeBytes?: ((directory: string) => Promise<number | undefined>) | undefined;
}

export interface CompleteAudioCache {
  readonly ready: Promise<void>;
  lookup(recordId: string, location: CachedLocation): Promise<CompleteAudioLease1970 | undefined>;
  acquireKey(key: unknown): Promise<CompleteAudioLease1970 | undefined>;
  /** Whether one of the locations has a copy, as far as memory tells. */
  available(recordId: string, locations: readonly CachedLocation[]): boolean;
  /** Gives the complete copy of a source, and makes it first where there is none. */
  prepare(
    record: CachedRecord,
    location: CachedLocation,
    source: AudioSource,
    signal?: AbortSignal,
  ): Promise<CompleteAudioLease1970>;
  recordFailure(record: CachedRecord, location: CachedLocation, error: unknown): void;
  /** Ends the waiting time of these records, or of all. */
  retry(recordIds?: unknown): Promise<void>;
  waiting(locationId: string): boolean;
  status(): CompleteAudioStatus1970;
  close(): Promise<void>;
}

/** One copy in the making, for all who wait for it. */
interface CopyJob {
  readonly controller: AbortController;
  /**
   * Settles only after the partial file was dealt with and the reservation ended, so whoever waits
   * for it may start over with the same key.
   */
  readonly outcome: Promise<CompleteAudioEntry1970>;
  /**
   * Callers count until they hold their lease, not just until the copy is made. At zero, an
   * unfinished job is aborted.
   */
  waiters: number;
  /**
   * A finished job can stay registered while its callers take their leases, but nobody new joins
   * it.
   */
  finished: boolean;
}

const GIB = 1024 ** 3;
const LISTED_FAILURES = 20;

/** Keeps whole local copies of recordings, because nothing is played from where it lies. */
export function createCompleteAudioCache1970({
  directory,
  maxBytes = 2 * GIB,
  maxFileBytes = GIB,
  now = Date.now,
  freeBytes = readFreeBytes,
}: CompleteAudioCacheOptions): CompleteAudioCache {
  // A relative path would change its meaning with the process's working directory.
  if (typeof directory !== "string" || !isAbsolute(directory)) {
    throw new Error("Absolute audio cache directory required");
  }
  const jobs = new Map<string, CopyJob>();
  const failures = createFailureList(now);
  // A new copy has no lease until its callers take theirs. Through isAwaited the shelf can tell
  // that somebody is about to.
  const shelf = createCopyShelf({ directory, maxBytes, now, freeBytes, isAwaited: (key) => jobs.has(key) });
  const writes = createSerialQueue();
  let nextWrite: Promise<void> | undefined;
  let closed = false;

  const ready = load();
  // Whoever needs the cache hears of a failure.
  ready.catch(() => undefined);

  async function load(): Promise<void> {
    await mkdir(directory, { recursive: true });
    const stored = await openCacheFolder(directory, maxFileBytes);
    for (const entry of stored.entries) shelf.add(entry);
    failures.load(stored.failures);
  }

  /** Callers that come before the write begins share it: its content is taken at that moment. */
  function save(): Promise<void> {
    // Clearing nextWrite and taking the lists happen without a pause between them, so a change
    // that comes later gets a write of its own. If loading failed, ready rejects first and the
    // index on disk isn't replaced by an empty one.
    nextWrite ??= writes.run(async () => {
      await ready;
      nextWrite = undefined;
      await writeIndex(directory, { entries: shelf.list(), failures: failures.list() });
    });
    return nextWrite;
  }

  function requireOpen(): void {
    if (closed) throw new CodedError("closed", "Audio cache closed");
  }

  // Consults memory only; the copy's file is not looked at here.
  function findMatch(recordId: string, location: CachedLocation): CompleteAudioEntry1970 | undefined {
    const entry = shelf.find(recordId, location.id);
    return entry && matches(entry, location) ? entry : undefined;
  }

  async function lookup(recordId: string, location: CachedLocation) {
    await ready;
    return shelf.acquire(findMatch(recordId, location));
  }

  function recordFailure(record: CachedRecord, location: CachedLocation, error: unknown): void {
    // Written only when the list changed, and not waited for: a failing index must not hide the
    // error that is being reported.
    if (failures.record(record, location.id, error)) save().catch(() => undefined);
  }

  async function copy(
    key: string,
    record: CachedRecord,
    location: CachedLocation,
    source: AudioSource,
    signal: AbortSignal,
  ): Promise<CompleteAudioEntry1970> {
    // The random part gives each attempt a new name. The file is opened so that an existing one is
    // an error, and a leftover of the same key would block the next try.
    const partial = join(directory, `${key}.${randomBytes(8).toString("hex")}.partial`);
    let endReservation = () => {};
    try {
      // Asked again, because the cache may have closed while the caller waited for an earlier job.
      requireOpen();
      const bytes = source.stat.size;
      if (!Number.isInteger(bytes) || bytes < 1 || bytes > maxFileBytes) {
        throw new CodedError("cache_file_limit", "Recording is too large for complete local preparation");
      }
      // Taken before the first byte is written, so that copies running side by side don't count on
      // the same room.
      endReservation = await shelf.reserve(bytes);
      const copied = await copySource(source, partial, signal);
      if (location.sha256 && location.sha256.toLowerCase() !== copied.sha256) {
        throw new CodedError("source_changed", "Recording checksum changed during preparation");
      }
      // The last chance to give up. Once renamed, the copy is kept even if everybody leaves.
      signal.throwIfAborted();
      // Within one folder, so the final name appears only with the full content behind it.
      await renameOver(partial, join(directory, copyFileName(key)));
      const entry = {
        key,
        recordId: record.id,
        locationId: location.id,
        bytes,
        sourceBytes: bytes,
        sourceMtimeMs: source.stat.mtimeMs,
        sourcePath: source.path,
        sha256: copied.sha256,
        format: location.format ?? record.format ?? "",
        bitrate: location.bitrate ?? record.bitrate ?? null,
        durationSec: location.durationSec ?? record.durationSec ?? null,
        lastUsed: now(),
      };
      // Nothing is awaited between ending the reservation and adding the entry, so the bytes are
      // neither counted twice nor free for another copy in between.
      endReservation();
      shelf.add(entry, copied);
      failures.forget(location.id);
      // Callers wait for this, because a start deletes copies that the index doesn't list.
      await save();
      return entry;
    } catch (error) {
      // Whatever a source says when it is stopped, it didn't fail.
      const failure = signal.aborted ? cancelled() : error;
      recordFailure(record, location, failure);
      throw failure;
    } finally {
      endReservation();
      // After a rename there is nothing left to remove, which force permits. An error here is
      // dropped so that it can't replace the real outcome.
      await rm(partial, { force: true }).catch(() => undefined);
    }
  }

  function startJob(
    key: string,
    record: CachedRecord,
    location: CachedLocation,
    source: AudioSource,
  ): CopyJob {
    const controller = new AbortController();
    const outcome = copy(key, record, location, source, controller.signal);
    const job: CopyJob = { controller, outcome, waiters: 0, finished: false };
    const finish = () => {
      job.finished = true;
      leaveRegistry(key, job);
    };
    // Callbacks run later at the earliest, so the job is registered by then. Handling the
    // rejection here also keeps a job without callers from raising an unhandled one.
    outcome.then(finish, finish);
    jobs.set(key, job);
    return job;
  }

  function leaveRegistry(key: string, job: CopyJob): void {
    // Called when the job ends and when a caller leaves; whichever comes last removes it. A new
    // job may have taken the key meanwhile, and an old one must not remove that.
    if (job.finished && job.waiters === 0 && jobs.get(key) === job) jobs.delete(key);
  }

  /** The job that copies this source, with one more who waits for it. One that was given up has to end first. */
  async function joinJob(key: string, start: () => CopyJob): Promise<CopyJob> {
    for (;;) {
      const known = jobs.get(key);
      // There is no await between the look and the start, so of several callers that wake together
      // the first starts a job and the others find it.
      const job = known && !known.finished ? known : start();
      if (!job.controller.signal.aborted) {
        // At once, or another's leaving would end the job first.
        job.waiters++;
        return job;
      }
      await job.outcome.catch(() => undefined);
    }
  }

  async function prepare(
    record: CachedRecord,
    location: CachedLocation,
    source: AudioSource,
    signal?: AbortSignal,
  ): Promise<CompleteAudioLease1970> {
    await ready;
    requireOpen();
    // The size found now replaces the one the location claims, so a copy of an older, shorter file
    // isn't given. Since this comes before the waiting time is asked, an existing copy is
    // available even after a failure.
    const found = await lookup(record.id, { ...location, size: source.stat.size });
    if (found) return found;
    if (failures.isWaiting(location.id)) {
      throw new CodedError("copy_retry_wait", "This recording is waiting before another copy attempt");
    }
    const key = cacheKey(record, location, source);
    const job = await joinJob(key, () => startJob(key, record, location, source));
    try {
      // This caller's signal ends only its own waiting; the job hears nothing of it until the
      // count below reaches zero.
      const entry = await waitWithin(() => job.outcome, { signal }).catch((error) => {
        throw signal?.aborted ? cancelled() : error;
      });
      // Taken while the caller still counts as waiting, so the job stays registered and the shelf
      // can see that the copy is needed.
      const lease = await shelf.acquire(entry);
      if (!lease) throw new CodedError("cache_missing", "Complete local recording is unavailable");
      return lease;
    } finally {
      job.waiters--;
      // With two callers, the first to leave brings the count to 1 and the copy goes on; the
      // second brings it to 0 and stops it.
      if (job.waiters === 0 && !job.finished) job.controller.abort();
      leaveRegistry(key, job);
    }
  }

  return {
    ready,
    lookup,
    async acquireKey(key) {
      await ready;
      return isSha256Hex(key) ? shelf.acquire(shelf.byKey(key)) : undefined;
    },
    // Answers at once, so before the index is loaded it finds nothing.
    available: (recordId, locations) =>
      locations.some((location) => findMatch(recordId, location) !== undefined),
    prepare,
    recordFailure,
    async retry(recordIds) {
      await ready;
      // Anything but an array means all records, while an empty array means none.
      failures.retry(Array.isArray(recordIds) ? recordIds : undefined);
      await save();
    },
    waiting: failures.isWaiting,
    status: () => ({
      ready: shelf.list().length,
      bytes: shelf.bytes(),
      copying: jobs.size,
      maxBytes,
      failures: failures
        .list()
        .sort((a, b) => b.at - a.at)
        .slice(0, LISTED_FAILURES),
    }),
    async close() {
      // Set before the jobs are listed, so none can begin copying unnoticed afterwards. The
      // aborted ones reject, hence allSettled, and the index is written once they have all ended.
      closed = true;
      const running = [...jobs.values()];
      for (const job of running) job.controller.abort();
      await Promise.allSettled(running.map((job) => job.outcome));
      await save().catch(() => undefined);
    },
  };
}

function cancelled(): CodedError {
  return new CodedError("request_cancelled", "Recording preparation cancelled");
}

/** A touched file keeps its copy; one of another size, or known to hold something else, doesn't. */
function matches(entry: CompleteAudioEntry1970, { sha256, size }: CachedLocation): boolean {
  // A size that is missing or 0, or a missing checksum, rules nothing out.
  return (!size || entry.sourceBytes === size) && (!sha256 || entry.sha256 === sha256.toLowerCase());
}

function cacheKey(record: CachedRecord, location: CachedLocation, { stat }: AudioSource): string {
  // As a JSON list the parts stay apart: "a" and "bc" differ from "ab" and "c", which would be the
  // same when simply joined. The time belongs to it, so a changed file of equal size gets a new
  // key.
  const identity = [record.id, location.id, stat.size, stat.mtimeMs, location.sha256 ?? ""];
  return sha256Hex(JSON.stringify(identity));
}

async function readFreeBytes(directory: string): Promise<number | undefined> {
  const disk = await statfs(directory).catch(() => undefined);
  // Blocks open to ordinary users times their size: 1000 blocks of 4096 bytes are 4,096,000 bytes.
  // If the disk can't be asked, the answer is undefined, not 0.
  return disk && disk.bavail * disk.bsize;
}
