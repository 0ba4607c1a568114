/** Lets a thread of its own convert a picked index, so that playing and searching go on meanwhile. */
import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { workerFile } from "../../host/processes/worker-file";
import { CodedError } from "../../shared/errors";
import type { IndexCounts } from "../extensions";

export interface ImportRequest {
  readonly folder: string;
  readonly file: string;
}

export type ImportAnswer =
  { readonly counts: IndexCounts } | { readonly message: string; readonly code: string | undefined };

export async function stageImport6800(
  folder: string,
  file: string,
  signal?: AbortSignal,
): Promise<IndexCounts> {
  const request: ImportRequest = { folder, file };
  const worker = new Worker(workerFile("music-index"), { workerData: request });
  try {
    const [answer] = (await once(worker, "message", { signal })) as [ImportAnswer];
    if ("counts" in answer) return answer.counts;
    throw answer.code ? new CodedError(answer.code, answer.message) : new Error(answer.message);
  } catch (error) {
    throw signal?.aborted ? new Error("Indeximport abgebrochen.") : error;
  } finally {
    // Only then nothing writes into the folder any more.
    await worker.terminate();
  }
}
