/** Measures one recording at a time beside the page's thread. Each message gets one answer. */
import { createLoudnessMeter, type LoudnessMeasurement1950, type LoudnessMeter1950 } from "./meter";

export type LoudnessRequest =
  | { kind: "start"; channels: number }
  | { kind: "chunk"; channels: Float32Array<ArrayBuffer>[] }
  | { kind: "finish" };

export type LoudnessReply =
  { kind: "ready" } | { kind: "result"; measurement: LoudnessMeasurement1950 } | { kind: "error" };

let meter: LoudnessMeter1950 | undefined;

function answer(request: LoudnessRequest): LoudnessReply {
  if (request.kind === "start") {
    meter = undefined;
    meter = createLoudnessMeter(request.channels);
    return { kind: "ready" };
  }
  if (!meter) return { kind: "error" };
  if (request.kind === "chunk") {
    meter.take(request.channels);
    return { kind: "ready" };
  }
  if (request.kind !== "finish") throw new Error("Unknown request");
  const measurement = meter.finish();
  meter = undefined;
  return { kind: "result", measurement };
}

self.addEventListener("message", ({ data }: MessageEvent<LoudnessRequest>) => {
  let reply: LoudnessReply;
  try {
    reply = answer(data);
  } catch {
    meter = undefined;
    reply = { kind: "error" };
  }
  self.postMessage(reply);
});
