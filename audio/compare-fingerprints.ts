/*
 * Decides whether two acoustic fingerprints belong to the same recording, by counting the bits in
 * which their values differ. Cheap refusals come first: unusable input, too few values, unlike
 * lengths, repetitive sound and unlike edges. What remains is compared at a few small shifts, and
 * the best of these gives the answer. A match needs a high share of equal bits overall, in every
 * short stretch and in each single value.
 */
import { type AcousticFingerprint1500, ALGORITHM, isPlausibleDuration, isValueList } from "./fingerprint";

/** Whether two fingerprints come from one recording. Every doubt means no. */
export interface AcousticComparison1500 {
  readonly match: boolean;
  /** The share of equal bits, 0 when it never came to a comparison of them. */
  readonly score: number;
  readonly reason:
    | "strong-acoustic-evidence"
    | "different_or_uncertain"
    | "incomplete"
    | "too_short"
    | "duration"
    | "not_distinctive"
    | "boundary_uncertain";
  /**
   * The largest mean share of differing bits in a short stretch, or 1 if no shift could be
   * compared. Missing after an early refusal.
   */
  readonly maxLocalDifference?: number;
  /**
   * How many values the second fingerprint has in front of the first one's start; negative if the
   * first has them.
   */
  readonly alignmentFrames?: number | null;
}

const VALUE_BITS = 32;
const MIN_VALUES = 120;
const MAX_LENGTH_DIFFERENCE = 4;
const MAX_SECONDS_DIFFERENCE = 0.75;
const EDGE_VALUES = 4;
/** The most bits in which two values of one recording differ. */
const MAX_VALUE_DIFFERENCE = 6;
/**
 * A share of bits: 0.08 × 32 × 8 edge values = 20.48, so at most 20 bits may differ in total.
 */
const MAX_EDGE_DIFFERENCE = 0.08;
const MAX_SHIFT = 2;
const MIN_OVERLAP = 0.98;
const MIN_SCORE = 0.96;
const LOCAL_VALUES = 8;
/**
 * A share of bits as well: 3.2 per value, or at most 25 in a full stretch of eight.
 */
const MAX_LOCAL_DIFFERENCE = 0.1;

export function compareAcoustic1500(
  a: AcousticFingerprint1500,
  b: AcousticFingerprint1500,
): AcousticComparison1500 {
  const refuse = (reason: AcousticComparison1500["reason"]) => ({ match: false, score: 0, reason });
  if (!isComparable(a) || !isComparable(b)) return refuse("incomplete");
  // Int32Array keeps the low 32 bits, so a value stored without sign and its signed form become
  // equal.
  const x = Int32Array.from(a.fingerprint);
  const y = Int32Array.from(b.fingerprint);
  if (Math.min(x.length, y.length) < MIN_VALUES) return refuse("too_short");
  const sameDuration =
    Math.abs(a.durationSec - b.durationSec) <= MAX_SECONDS_DIFFERENCE &&
    Math.abs(x.length - y.length) <= MAX_LENGTH_DIFFERENCE;
  if (!sameDuration) return refuse("duration");
  if (!isDistinctive(x) || !isDistinctive(y)) return refuse("not_distinctive");
  if (!haveSameEdges(x, y)) return refuse("boundary_uncertain");

  // May be undefined: with 120 and 124 values the overlap must reach 0.98 × 124 = 121.52, which no
  // shift can give. That counts as no match, with score 0.
  const best = bestAlignment(x, y);
  return {
    match: best?.passes ?? false,
    score: best?.score ?? 0,
    reason: best?.passes ? "strong-acoustic-evidence" : "different_or_uncertain",
    maxLocalDifference: best?.local ?? 1,
    alignmentFrames: best?.shift ?? null,
  };
}

function isComparable({
  algorithm,
  complete,
  coverageSec,
  durationSec,
  fingerprint,
}: AcousticFingerprint1500): boolean {
  return (
    algorithm === ALGORITHM &&
    complete === true &&
    isValueList(fingerprint) &&
    isPlausibleDuration(durationSec, fingerprint.length) &&
    Number.isFinite(coverageSec) &&
    Math.abs(coverageSec - durationSec) <= 0.01
  );
}

/** The number of bits in which two values differ. */
function bitDifference(a: number | undefined, b: number | undefined): number {
  let bits = (a ?? 0) ^ (b ?? 0);
  // Adds neighbouring bits in parallel: first in pairs, then in fours, then in bytes. For 1011 the
  // pairs hold 1 and 2, and the next step makes 3. The final multiplication gathers the four byte
  // sums in the top byte.
  bits -= (bits >>> 1) & 0x55555555;
  bits = (bits & 0x33333333) + ((bits >>> 2) & 0x33333333);
  return Math.imul((bits + (bits >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24;
}

/** A loop matches every other copy of itself, so it proves nothing. */
function isDistinctive(values: Int32Array): boolean {
  if (new Set(values).size < values.length / 4) return false;
  // At most a third of the length, so at least two thirds of the values have a partner to compare:
  // 120 values are tried up to a lag of 40.
  const longestLag = Math.min(128, Math.floor(values.length / 3));
  for (let lag = 8; lag <= longestLag; lag++) {
    if (repeatsAfter(values, lag)) return false;
  }
  return true;
}

function repeatsAfter(values: Int32Array, lag: number): boolean {
  // Long fingerprints are sampled: 2,000 pairs give a step of 3, so 667 are compared.
  const step = Math.max(1, Math.floor((values.length - lag) / 512));
  let samples = 0;
  let difference = 0;
  let nearlyEqual = 0;
  for (let index = lag; index < values.length; index += step) {
    const bits = bitDifference(values[index], values[index - lag]);
    samples++;
    difference += bits;
    if (bits <= 2) nearlyEqual++;
  }
  // Both must hold: a mean of at most 0.8 bits per pair, and four fifths of the pairs within 2
  // bits. A few very different pairs can thus prevent the verdict of a loop.
  return difference <= 0.025 * VALUE_BITS * samples && nearlyEqual >= 0.8 * samples;
}

/** Another intro or ending means another version. */
function haveSameEdges(x: Int32Array, y: Int32Array): boolean {
  const differences: number[] = [];
  for (let index = 0; index < EDGE_VALUES; index++) {
    differences.push(bitDifference(x[index], y[index]));
    // Counted from each one's own end, so a small difference in length doesn't matter here. No
    // shift is tried at the edges.
    differences.push(bitDifference(x[x.length - 1 - index], y[y.length - 1 - index]));
  }
  const sum = differences.reduce((total, difference) => total + difference, 0);
  return (
    Math.max(...differences) <= MAX_VALUE_DIFFERENCE &&
    sum <= MAX_EDGE_DIFFERENCE * VALUE_BITS * differences.length
  );
}

interface Alignment {
  readonly shift: number;
  readonly score: number;
  readonly local: number;
  readonly passes: boolean;
}

function bestAlignment(x: Int32Array, y: Int32Array): Alignment | undefined {
  let best: Alignment | undefined;
  for (let shift = -MAX_SHIFT; shift <= MAX_SHIFT; shift++) {
    // A negative shift drops values from the front of x, a positive one from the front of y.
    const shiftedX = x.subarray(Math.max(0, -shift));
    const shiftedY = y.subarray(Math.max(0, shift));
    const overlap = Math.min(shiftedX.length, shiftedY.length);
    if (overlap < MIN_OVERLAP * Math.max(x.length, y.length)) continue;
    const alignment = { shift, ...compareAligned(shiftedX, shiftedY, overlap) };
    // An alignment that passes beats one that doesn't, whatever their scores. On a tie the earlier
    // shift stays.
    const isBetter =
      !best || (alignment.passes === best.passes ? alignment.score > best.score : alignment.passes);
    if (isBetter) best = alignment;
  }
  return best;
}

function compareAligned(x: Int32Array, y: Int32Array, overlap: number): Omit<Alignment, "shift"> {
  const differences = new Uint8Array(overlap);
  let sum = 0;
  let single = 0;
  for (let index = 0; index < overlap; index++) {
    const bits = bitDifference(x[index], y[index]);
    differences[index] = bits;
    sum += bits;
    single = Math.max(single, bits);
  }
  // For example, 128 differing bits over 200 values are 128 / 6,400 = 0.02, a score of 0.98.
  const score = 1 - sum / (VALUE_BITS * overlap);
  const local = largestLocalMean(differences) / VALUE_BITS;
  const passes = score >= MIN_SCORE && local <= MAX_LOCAL_DIFFERENCE && single <= MAX_VALUE_DIFFERENCE;
  return { score, local, passes };
}

/** A few other seconds, such as a bleeped word, vanish in the mean of the whole but not in that of their moment. */
function largestLocalMean(differences: Uint8Array): number {
  let largest = 0;
  let sum = 0;
  // From the end, where the first windows are shorter.
  for (let start = differences.length - 1; start >= 0; start--) {
    // Keeps a running sum: the value at the start enters, and the one eight places later leaves.
    // Past the end there is nothing to take away, so with 100 values index 99 leaves first, when
    // the start reaches 91.
    sum += (differences[start] ?? 0) - (differences[start + LOCAL_VALUES] ?? 0);
    // Divides by the real length of the window, so the last value alone is a window of one and may
    // differ in at most 3 bits.
    largest = Math.max(largest, sum / Math.min(LOCAL_VALUES, differences.length - start));
  }
  return largest;
}
