/** What was measured: the last results in memory, all in a database of their own. */
import { isNumberWithin } from "../../../shared/checks";
import { LOUDNESS_ALGORITHM } from "../../../shared/music";
import { createDatabase, settled } from "../../shell/base/storage";
import type { LoudnessMeasurement1950 } from "./meter";

const MOST_IN_MEMORY = 256;
const SHORTEST_SECONDS = 0.4;
export const LONGEST_SECONDS = 2400;

export function isValidLoudnessMeasurement1950(value: unknown): value is LoudnessMeasurement1950 {
  const measurement = (value ?? {}) as Partial<LoudnessMeasurement1950>;
  const { algorithm, channels, duration, lufs, samplePeak, truePeakDb } = measurement;
  return (
    algorithm === LOUDNESS_ALGORITHM &&
    (channels === 1 || channels === 2) &&
    isNumberWithin(duration, SHORTEST_SECONDS, LONGEST_SECONDS) &&
    isNumberWithin(samplePeak, 0, 64) &&
    (lufs === null || isNumberWithin(lufs, -100, 30)) &&
    (truePeakDb === null || isNumberWithin(truePeakDb, -200, 40))
  );
}

/** In decibels: towards -18 LUFS, but never over -2 dB of true peak. */
export function loudnessGain1950(measurement: LoudnessMeasurement1950 | null | undefined): number {
  if (measurement?.algorithm !== LOUDNESS_ALGORITHM || measurement.duration < SHORTEST_SECONDS) return 0;
  const { lufs, truePeakDb } = measurement;
  if (lufs === null || truePeakDb === null || !Number.isFinite(lufs) || !Number.isFinite(truePeakDb))
    return 0;
  return Math.max(-60, Math.min(18, -18 - lufs, -2 - truePeakDb));
}

interface LoudnessStore {
  /** Answers at once, from memory alone. */
  inMemory(key: string): LoudnessMeasurement1950 | null;
  readLoudnessMeasurement1950(key: string): Promise<LoudnessMeasurement1950 | null>;
  /** Settles when the write has ended, however it ended. */
  storeLoudnessMeasurement1950(key: string, measurement: LoudnessMeasurement1950): Promise<void>;
}

export function createLoudnessStore(): LoudnessStore {
  const memory = new Map<string, LoudnessMeasurement1950>();
  const database = createDatabase({ name: "kf-loudness1950", version: 1, store: "measurements" });
  /** Without a database the memory must do, as long as the page lives. */
  let isUsable: Promise<boolean> | undefined;
  const openLoudnessStore1950 = () => {
    isUsable ??= database.open().then(
      () => true,
      () => false,
    );
    return isUsable;
  };

  return {
    inMemory: (key) => memory.get(key) ?? null,
    async readLoudnessMeasurement1950(key) {
      const known = memory.get(key);
      if (known) return known;
      if (!(await openLoudnessStore1950())) return null;
      const stored = await database.read((store) => settled(store.get(key))).catch(() => undefined);
      return isValidLoudnessMeasurement1950(stored) ? stored : null;
    },
    async storeLoudnessMeasurement1950(key, measurement) {
      memory.set(key, measurement);
      if (memory.size > MOST_IN_MEMORY) memory.delete(memory.keys().next().value as string);
      if (!(await openLoudnessStore1950())) return;
      await database.write((store) => settled(store.put(measurement, key))).catch(() => undefined);
    },
  };
}
