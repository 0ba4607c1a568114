/** Fetches and decodes a recording and has a worker measure it. */
import { loadableAddress } from "../../shell/base/address";
import type { LoudnessReply, LoudnessRequest } from "./loudness-worker";
import { isValidLoudnessMeasurement1950, LONGEST_SECONDS } from "./measurements";
import type { LoudnessMeasurement1950 } from "./meter";

const MOST_BYTES = 384 * 1024 * 1024;
const RATE = 48_000;
const FEWEST_FRAMES = 19_200;
const CHUNK_FRAMES = 65_536;
const REPLY_WAIT_MS = 10_000;

export interface MeasuredSource {
  readonly url: string;
  readonly analysisKey1950?: string | null | undefined;
  readonly durationSec?: number | null | undefined;
}

type CreateWorker = () => Worker;
const createLoudnessWorker: CreateWorker = () => new Worker("loudnessWorker1950.js");

async function fetchRecording(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const response = await fetch(loadableAddress(url), { signal, cache: "no-store" });
  const { body } = response;
  if (!response.ok || !body) throw new Error("Audio not available");
  if (Number(response.headers.get("Content-Length")) > MOST_BYTES) {
    await body.cancel();
    throw new Error("Recording too large");
  }
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  for await (const part of body) {
    signal.throwIfAborted();
    size += part.length;
    // Leaving the loop also ends the reading.
    if (size > MOST_BYTES) throw new Error("Recording too large");
    parts.push(part);
  }
  const whole = new Uint8Array(size);
  let offset = 0;
  for (const part of parts.splice(0)) {
    whole.set(part, offset);
    offset += part.length;
  }
  return whole.buffer;
}

async function decode(recording: ArrayBuffer): Promise<AudioBuffer> {
  const decoded = await new OfflineAudioContext(2, 1, RATE).decodeAudioData(recording);
  const { length, numberOfChannels, sampleRate } = decoded;
  const isSupported = length >= FEWEST_FRAMES && length <= LONGEST_SECONDS * RATE;
  if (sampleRate !== RATE || numberOfChannels > 2 || !isSupported) throw new Error("Unsupported recording");
  return decoded;
}

/** Sends one message and waits for its answer; one at a time. */
export function sendWorkerMessage1950(
  worker: Worker,
  message: LoudnessRequest,
  signal: AbortSignal,
  transfer: Transferable[] = [],
): Promise<Exclude<LoudnessReply, { kind: "error" }>> {
  signal.throwIfAborted();
  return new Promise((resolve, reject) => {
    const ended = new AbortController();
    const end = (settle: () => void) => {
      clearTimeout(timer);
      ended.abort();
      settle();
    };
    const fail = (text: string) => end(() => reject(new Error(text)));
    const timer = setTimeout(() => fail("Measurement worker timed out"), REPLY_WAIT_MS);
    const listening = { signal: ended.signal };
    worker.addEventListener(
      "message",
      ({ data }: MessageEvent<LoudnessReply>) => {
        if (data.kind === "error") fail("Measurement failed");
        else end(() => resolve(data));
      },
      listening,
    );
    worker.addEventListener("error", () => fail("Measurement worker failed"), listening);
    signal.addEventListener("abort", () => end(() => reject(signal.reason)), listening);
    worker.postMessage(message, transfer);
  });
}

export async function measureRecordingLoudness1950(
  source: MeasuredSource,
  signal: AbortSignal,
  createWorker = createLoudnessWorker,
): Promise<LoudnessMeasurement1950> {
  signal.throwIfAborted();
  if ((source.durationSec ?? 0) > LONGEST_SECONDS) throw new Error("Long recording");
  const recording = await decode(await fetchRecording(source.url, signal));
  signal.throwIfAborted();

  const { length, numberOfChannels } = recording;
  const worker = createWorker();
  try {
    await sendWorkerMessage1950(worker, { kind: "start", channels: numberOfChannels }, signal);
    for (let offset = 0; offset < length; offset += CHUNK_FRAMES) {
      const channels = Array.from({ length: numberOfChannels }, (_, channel) => {
        const samples = new Float32Array(Math.min(CHUNK_FRAMES, length - offset));
        recording.copyFromChannel(samples, channel, offset);
        return samples;
      });
      const buffers = channels.map(({ buffer }) => buffer);
      await sendWorkerMessage1950(worker, { kind: "chunk", channels }, signal, buffers);
    }
    const reply = await sendWorkerMessage1950(worker, { kind: "finish" }, signal);
    const measurement = reply.kind === "result" ? reply.measurement : undefined;
    if (!isValidLoudnessMeasurement1950(measurement)) throw new Error("Invalid measurement result");
    return measurement;
  } finally {
    worker.terminate();
  }
}
