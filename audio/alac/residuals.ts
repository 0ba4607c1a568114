import { type PacketBits, readBits } from "./packet-bits";

/** How the code of the residuals follows their size. */
interface ResidualRules {
  readonly initialHistory: number;
  readonly historyMultiplier: number;
  /** The most bits that a value keeps beside its prefix. */
  readonly riceLimit: number;
}

const HISTORY_SHIFT = 9;
const MOST_HISTORY = 0xffff;
/** Below this mean size, the next number counts values of zero. */
const SILENCE_HISTORY = 128;
const RUN_BITS = 16;
const LONGEST_PREFIX = 8;

/**
 * Reads the differences between a channel and its prediction. Each is stored in as many bits as the mean size of those
 * before it suggests. Broken data gives wrong values, but never more than the target holds.
 */
export function readResiduals(
  bits: PacketBits,
  target: Int32Array,
  valueBits: number,
  { initialHistory, historyMultiplier, riceLimit }: ResidualRules,
): void {
  let history = initialHistory;
  let afterRun = 0;
  for (let index = 0; index < target.length; index++) {
    const riceBits = Math.min(31 - Math.clz32((history >>> HISTORY_SHIFT) + 3), riceLimit);
    const value = readRice(bits, riceBits, valueBits) + afterRun;
    target[index] = (value >>> 1) ^ -(value & 1);
    afterRun = 0;
    history =
      value > MOST_HISTORY
        ? MOST_HISTORY
        : history +
          Math.imul(value, historyMultiplier) -
          (Math.imul(history, historyMultiplier) >>> HISTORY_SHIFT);
    if (history < SILENCE_HISTORY && index + 1 < target.length) {
      const runBits = Math.min(Math.clz32(history) - 24 + ((history + 16) >> 6), riceLimit);
      const run = readRice(bits, runBits, RUN_BITS);
      target.fill(0, index + 1, index + 1 + run);
      index += run;
      // A value right after a run can't be zero, so the code leaves that one out.
      if (run < 0xffff) afterRun = 1;
      history = 0;
    }
  }
}

/** One number: a prefix of ones, then its last bits; or, after too long a prefix, the plain number. */
function readRice(bits: PacketBits, riceBits: number, plainBits: number): number {
  const { view, position } = bits;
  const window = view.getUint32(position >>> 3) << (position & 7);
  const prefix = Math.clz32(~window);
  if (prefix > LONGEST_PREFIX) {
    bits.position = position + LONGEST_PREFIX + 1;
    return readBits(bits, plainBits);
  }
  const end = position + prefix + 1;
  const rest = (window << (prefix + 1)) >>> (32 - riceBits);
  const base = (prefix << riceBits) - prefix;
  if (rest > 1) {
    bits.position = end + riceBits;
    return base + rest - 1;
  }
  // The two smallest endings share their first bits, and one bit less tells them.
  bits.position = end + riceBits - 1;
  return base;
}
