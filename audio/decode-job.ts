import { parentPort, workerData } from "node:worker_threads";
import { errorMessage } from "../shared/errors";

/** What a decode worker is asked for. */
export interface DecodeJob {
  readonly input: string;
  /** The WAV file to make. */
  readonly output: string;
  /** The recording's length where it is known, so that a shorter result is a failure. */
  readonly durationSec?: number | null | undefined;
  /** The most that the samples may take. */
  readonly maxBytes: number;
}

/** The worker's one answer. */
export type DecodeResult =
  { readonly ok: true; readonly bytes: number } | { readonly ok: false; readonly error: string };

/** Runs in a worker: does its job with a function that gives the size of the WAV file. */
export async function runDecodeJob(decode: (job: DecodeJob) => Promise<number>): Promise<void> {
  let result: DecodeResult;
  try {
    result = { ok: true, bytes: await decode(workerData) };
  } catch (error) {
    result = { ok: false, error: errorMessage(error) };
  }
  parentPort?.postMessage(result);
}
