/**
 * Reads music folders in threads of their own. A scan reads and digests every byte of a library, which would keep the
 * host busy for hours; and a drive that hangs keeps a thread, of which the host's other file work has only a few.
 */
import { Worker } from "node:worker_threads";
import { workerFile } from "../../host/processes/worker-file";
import type { FolderContents } from "./folders";
import type { SongReading } from "./songs";

export interface ReaderRequest {
  /** The music folder. */
  readonly root: string;
  /** What is read, by its paths below it. */
  readonly paths: readonly string[];
  /** To list folders, also with the status of each file, to look whether files are there, or to read songs. */
  readonly task: "names" | "statuses" | "files" | "songs";
}

export type ReaderAnswer = { readonly isProgress: true } | { readonly value: unknown };

interface ReadingWatch {
  /** Is called now and then while more comes in. What it throws ends the reading. */
  readonly onProgress: () => void;
  readonly signal?: AbortSignal | undefined;
}

/** Each call has a thread for itself, so whoever calls decides how many there are. */
export interface Readers {
  listFolders(
    root: string,
    folders: readonly string[],
    withStatus: boolean,
    watch: ReadingWatch,
  ): Promise<FolderContents>;
  /** Size and time of each file, one after the other; no numbers for files that can't be reached safely. */
  findFiles(root: string, paths: readonly string[], watch: ReadingWatch): Promise<Float64Array>;
  /** Reads tags and digests. */
  readSongs(root: string, paths: readonly string[], watch: ReadingWatch): Promise<SongReading[]>;
  close(): void;
}

interface Reader {
  readonly worker: Worker;
  take: (answer: ReaderAnswer) => void;
  fail: (error: Error) => void;
}

/** Nothing outlives its request, so a thread needs no more room, however much it reads. */
const maxYoungGenerationSizeMb = 4;
/** After that time without work the threads end; the next call starts them anew. */
const IDLE_MS = 5000;

export function createReaders(): Readers {
  const readers = new Set<Reader>();
  let idle: Reader[] = [];
  let ending: NodeJS.Timeout | undefined;

  function startReader(): Reader {
    const worker = new Worker(workerFile("music-reader"), { resourceLimits: { maxYoungGenerationSizeMb } });
    const reader: Reader = { worker, take: () => {}, fail: () => {} };
    readers.add(reader);
    worker.unref();
    worker.on("message", (answer) => reader.take(answer));
    worker.on("error", (error) => reader.fail(error));
    worker.on("exit", () => {
      readers.delete(reader);
      idle = idle.filter((other) => other !== reader);
      reader.fail(new Error("The reading was ended"));
    });
    return reader;
  }

  function endAll(some: Iterable<Reader>): void {
    for (const reader of some) {
      // An answer that still comes must not make it a free one.
      reader.take = () => {};
      reader.worker.terminate();
    }
  }

  function endIdle(): void {
    endAll(idle);
    idle = [];
  }

  async function ask<Value>(request: ReaderRequest, { onProgress, signal }: ReadingWatch): Promise<Value> {
    signal?.throwIfAborted();
    const reader = idle.pop() ?? startReader();
    const end = () => endAll([reader]);
    signal?.addEventListener("abort", end);
    return new Promise<Value>((resolve, reject) => {
      reader.fail = reject;
      reader.take = (answer) => {
        if ("value" in answer) {
          idle.push(reader);
          clearTimeout(ending);
          ending = setTimeout(endIdle, IDLE_MS).unref();
          return resolve(answer.value as Value);
        }
        try {
          onProgress();
        } catch (error) {
          reject(error);
          end();
        }
      };
      reader.worker.postMessage(request);
    }).finally(() => signal?.removeEventListener("abort", end));
  }

  return {
    listFolders: (root, paths, withStatus, watch) =>
      ask({ root, paths, task: withStatus ? "statuses" : "names" }, watch),
    findFiles: (root, paths, watch) => ask({ root, paths, task: "files" }, watch),
    readSongs: (root, paths, watch) => ask({ root, paths, task: "songs" }, watch),
    close: () => endAll(readers),
  };
}
