/** Measures recordings one after another and remembers the results. */
import { createSerialQueue } from "../../../shared/async";
import { isSha256Hex } from "../../../shared/checks";
import { type MeasuredSource, measureRecordingLoudness1950 } from "./measure";
import { createLoudnessStore } from "./measurements";
import type { LoudnessMeasurement1950 } from "./meter";

export interface LoudnessAnalyzer1950 {
  /** What is known without waiting. */
  inMemory(source: MeasuredSource | null | undefined): LoudnessMeasurement1950 | null;
  /** The stored measurement or a new one; none for a recording without a key. */
  get(source: MeasuredSource, signal: AbortSignal): Promise<LoudnessMeasurement1950 | null>;
}

export function createLoudnessAnalyzer(
  measure: typeof measureRecordingLoudness1950 = measureRecordingLoudness1950,
  store = createLoudnessStore(),
): LoudnessAnalyzer1950 {
  // One decoded recording at a time is as much memory as this may take.
  const jobs = createSerialQueue();
  return {
    inMemory: (source) => (source?.analysisKey1950 ? store.inMemory(source.analysisKey1950) : null),
    async get(source, signal) {
      const key = source.analysisKey1950;
      if (!isSha256Hex(key)) return null;
      signal.throwIfAborted();
      const known = await store.readLoudnessMeasurement1950(key);
      if (known) return known;
      return jobs.run(async () => {
        signal.throwIfAborted();
        const measured = await store.readLoudnessMeasurement1950(key);
        if (measured) return measured;
        const measurement = await measure(source, signal);
        signal.throwIfAborted();
        await store.storeLoudnessMeasurement1950(key, measurement);
        return measurement;
      });
    },
  };
}
