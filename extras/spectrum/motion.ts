/** How the bars move: quiet music fills the display too, and the eye can follow what the ear hears. */
import { limited, RANGE_DB } from "./bands";

/** After a longer pause the display goes on as if only so much time had passed. */
const LONGEST_STEP_MS = 250;
const FIRST_STEP_MS = 20;
const SILENCE_MS = 250;

/** Raises or lowers all bands together, so that the loudest one stands near the top. */
export interface SpectrumAutoGain1605 {
  apply(levels: readonly number[], now: number): number[];
  reset(): void;
}

const GAIN = {
  /** Where the loudest band is to stand, below full height. */
  target: RANGE_DB * 0.16,
  lowest: -24,
  highest: 72,
  /** Decibels that the remembered loudness loses in a millisecond. */
  forgetting: 0.018,
  louderMs: 55,
  quieterMs: 600,
  highestLevel: 0.98,
};

export function createSpectrumAutoGain(): SpectrumAutoGain1605 {
  let gain = 0;
  let reference = Number.NEGATIVE_INFINITY;
  let before: number | undefined;
  let silence = 0;
  let isSet = false;

  function forget(): void {
    gain = 0;
    reference = Number.NEGATIVE_INFINITY;
    isSet = false;
  }

  return {
    apply(given, now) {
      const levels = given.map(limited);
      const step = before === undefined ? FIRST_STEP_MS : stepBetween(before, now);
      before = now;
      const loudest = Math.max(...levels);
      if (loudest === 0) {
        silence += step;
        if (silence >= SILENCE_MS) forget();
        return levels;
      }
      silence = 0;
      const decibels = (loudest - 1) * RANGE_DB;
      reference = isSet ? Math.max(decibels, reference - step * GAIN.forgetting) : decibels;
      const target = Math.max(GAIN.lowest, Math.min(GAIN.highest, -GAIN.target - reference));
      gain = isSet ? approach(gain, target, step, target < gain ? GAIN.louderMs : GAIN.quieterMs) : target;
      isSet = true;
      gain = Math.min(gain, (GAIN.highestLevel - loudest) * RANGE_DB);
      return levels.map((level) => (level === 0 ? 0 : limited(level + gain / RANGE_DB)));
    },
    reset() {
      forget();
      before = undefined;
      silence = 0;
    },
  };
}

/** Lets bars rise at once and sink slowly, and leaves a mark where each was highest. */
export interface SpectrumBandEnvelope1605 {
  apply(levels: readonly number[], now: number): { bands: number[]; peaks: number[] };
  /** How slowly the bars follow: 1 as a rule, less for a livelier picture. */
  setReaction(factor: number): void;
  reset(): void;
}

const RISE_MS = 10;
const SINK_MS = 70;
const HOLD_MS = 150;
/** Heights that a mark falls in a second. */
const PEAK_FALL = 1.8;
const NOTHING = 0.0001;

interface Bar {
  level: number;
  peak: number;
  heldUntil: number;
}

export function createSpectrumBandEnvelope(): SpectrumBandEnvelope1605 {
  let bars: Bar[] = [];
  let before = 0;
  let reaction = 1;

  function move(bar: Bar, target: number, now: number, step: number): void {
    const time = Math.max(1, (target > bar.level ? RISE_MS : SINK_MS) * reaction);
    bar.level = visible(approach(bar.level, target, step, time));
    const highest = Math.max(target, bar.level);
    if (highest >= bar.peak - 0.00001) {
      bar.peak = highest;
      bar.heldUntil = now + HOLD_MS;
    } else if (now > bar.heldUntil) {
      const fall = (PEAK_FALL * Math.min(step, now - bar.heldUntil)) / 1000;
      bar.peak = Math.max(bar.level, bar.peak - fall);
    }
    bar.peak = visible(bar.peak);
  }

  return {
    apply(levels, time) {
      const now = Number.isFinite(time) ? time : 0;
      const targets = levels.map(limited);
      if (bars.length === targets.length) {
        const step = stepBetween(before, now);
        for (const [index, bar] of bars.entries()) move(bar, targets[index] ?? 0, now, step);
      } else {
        bars = targets.map((level) => ({ level, peak: level, heldUntil: now + HOLD_MS }));
      }
      before = now;
      return { bands: bars.map(({ level }) => level), peaks: bars.map(({ peak }) => peak) };
    },
    setReaction(factor) {
      reaction = factor;
    },
    reset() {
      bars = [];
    },
  };
}

const stepBetween = (before: number, now: number) => Math.max(0, Math.min(LONGEST_STEP_MS, now - before));
const approach = (value: number, target: number, step: number, time: number) =>
  value + (target - value) * (1 - Math.exp(-step / time));
const visible = (value: number) => (value < NOTHING ? 0 : value);
