import { randomUUID } from "node:crypto";
import { existsSync, readdirSync } from "node:fs";
import { mkdir, mkdtemp, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { sha256Hex } from "../host/files/sha256";
import { workerFile } from "../host/processes/worker-file";
import { waitWithin } from "../shared/async";
import { CodedError, errorMessage } from "../shared/errors";
import type { DecodeJob, DecodeResult } from "./decode-job";
import type { FileStatus } from "./file-status";
import { createPins } from "./pins";

/** Holds a decoded file where it is until its release. */
export interface DecodedAudioLease1601 {
  readonly file: string;
  readonly release: () => void;
}

export interface DecodedAudioOptions {
  /** The worker's program; the one for Apple Lossless unless told otherwise. */
  readonly workerFile?: string | URL | undefined;
  /** The most that all decoded files may take. */
  readonly maximumBytes?: number | undefined;
}

export interface DecodedAudioCache {
  /** Gives the path of the decoded file, which stays only as long as there is room: to read it, take a lease. */
  decode(input: string, status: FileStatus, durationSec?: number | null): Promise<string>;
  acquire(input: string, status: FileStatus, durationSec?: number | null): Promise<DecodedAudioLease1601>;
  /** Ends the running decodes and deletes all decoded files. */
  close(): Promise<void>;
}

const GIB = 1024 ** 3;
/** The longest recording whose samples still find room. */
export const MOST_DATA_BYTES = GIB;
const WORKER_HEAP_MB = 256;
const DECODE_TIMEOUT_MS = 35_000;
const FOLDER_PREFIX = "diz-audio1601-";

/**
 * Deletes the decoded files of earlier runs that had no chance to do so themselves. Call it before the first cache is
 * made; nobody has to wait for its end, because what is deleted is settled at once.
 */
export async function removeAbandonedDecodes(userDataPath: string): Promise<void> {
  const names = existsSync(userDataPath) ? readdirSync(userDataPath) : [];
  const abandoned = names.filter((name) => name.startsWith(FOLDER_PREFIX));
  await Promise.all(abandoned.map((name) => removeFolder(join(userDataPath, name))));
}

/** Turns recordings that no player reads into temporary WAV files, each in a worker thread of its own. */
export function createAlacCache1601(
  userDataPath: string,
  { workerFile: program = workerFile("alac-worker1601"), maximumBytes = 2 * GIB }: DecodedAudioOptions = {},
): DecodedAudioCache {
  /** The finished files, the one that was asked for last at the end. */
  const entries = new Map<string, { readonly file: string; readonly bytes: number }>();
  const jobs = new Map<string, Promise<string>>();
  const pins = createPins();
  const workers = new Set<Worker>();
  let folder: Promise<string> | undefined;
  let closed = false;

  function openFolder(): Promise<string> {
    folder ??= mkdir(userDataPath, { recursive: true }).then(() =>
      mkdtemp(join(userDataPath, FOLDER_PREFIX)),
    );
    folder.catch(() => {
      folder = undefined;
    });
    return folder;
  }

  function requireOpen(): void {
    if (closed) throw new Error("Audio decoder closed");
  }

  async function runWorker(job: DecodeJob): Promise<void> {
    const worker = new Worker(program, {
      workerData: job,
      resourceLimits: { maxOldGenerationSizeMb: WORKER_HEAP_MB },
    });
    workers.add(worker);
    try {
      const result = await waitWithin(() => answerOf(worker), {
        timeout: { milliseconds: DECODE_TIMEOUT_MS, error: () => new Error("ALAC decoding timed out") },
      });
      if (!result.ok) throw new Error(result.error);
    } catch (error) {
      throw new CodedError("audio_decode_failed", errorMessage(error), { cause: error });
    } finally {
      workers.delete(worker);
      await worker.terminate();
    }
  }

  async function decodeNew(
    key: string,
    input: string,
    before: FileStatus,
    durationSec: number | null | undefined,
  ): Promise<string> {
    const file = join(await openFolder(), `${key}-${randomUUID()}.wav`);
    requireOpen();
    try {
      await runWorker({ input, output: file, durationSec, maxBytes: MOST_DATA_BYTES });
      const after = await stat(input);
      if (after.size !== before.size || after.mtimeMs !== before.mtimeMs) {
        throw new Error("Audio changed during decoding");
      }
      entries.set(key, { file, bytes: (await stat(file)).size });
      return file;
    } catch (error) {
      // A worker that was ended in the middle of its work couldn't clean up.
      await Promise.all(
        [file, `${file}.tmp`].map((left) => rm(left, { force: true }).catch(() => undefined)),
      );
      throw error;
    }
  }

  function findJob(
    key: string,
    input: string,
    status: FileStatus,
    durationSec: number | null | undefined,
  ): Promise<string> {
    const known = jobs.get(key);
    if (known) return known;
    const job = decodeNew(key, input, status, durationSec);
    jobs.set(key, job);
    job.catch(() => jobs.delete(key));
    return job;
  }

  /** Keeps the files within their budget; those that were not asked for the longest go first. */
  function trim(): void {
    let bytes = 0;
    for (const entry of entries.values()) bytes += entry.bytes;
    for (const [key, entry] of entries) {
      if (bytes <= maximumBytes) return;
      if (pins.has(key)) continue;
      entries.delete(key);
      jobs.delete(key);
      bytes -= entry.bytes;
      rm(entry.file, { force: true }).catch(() => undefined);
    }
  }

  async function acquire(
    input: string,
    status: FileStatus,
    durationSec?: number | null,
  ): Promise<DecodedAudioLease1601> {
    requireOpen();
    const key = sha256Hex(`${input}\0${status.size}\0${status.mtimeMs}`);
    const entry = entries.get(key);
    if (entry) {
      entries.delete(key);
      entries.set(key, entry);
    }
    // Before the decoding, so that no other's end takes the new file away.
    const unpin = pins.add(key);
    const release = () => {
      unpin();
      trim();
    };
    try {
      const file = await findJob(key, input, status, durationSec);
      trim();
      return { file, release };
    } catch (error) {
      unpin();
      throw error;
    }
  }

  return {
    async decode(input, status, durationSec) {
      const { file, release } = await acquire(input, status, durationSec);
      release();
      return file;
    },
    acquire,
    async close() {
      closed = true;
      await Promise.allSettled([...workers].map((worker) => worker.terminate()));
      await Promise.allSettled(jobs.values());
      const made = await folder?.catch(() => undefined);
      if (made) await removeFolder(made);
    },
  };
}

function answerOf(worker: Worker): Promise<DecodeResult> {
  return new Promise((resolve, reject) => {
    worker.once("message", resolve);
    worker.once("error", reject);
    worker.once("exit", (code) => reject(new Error(`ALAC decoder exited ${code}`)));
  });
}

/** What is still open on Windows stays until the next start. */
async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => undefined);
}
