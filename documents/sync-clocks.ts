/**
 * Clocks that tell which of two versions knew the other: a version names all changes that it was made from. What keeps
 * an edit from vanishing, or a question from coming back for ever:
 *
 * - Each merge counts under a name of its own (`changeIdFor`): older data that were put back would else count on from
 *   numbers that stand for other changes elsewhere.
 * - A long clock takes no further names (`countChange`): with the 257th, nobody could read the medium any more.
 * - What is learnt in one place keeps its names in the other (`knownIn`): counted anew by each computer, a change would
 *   go round and replace newer ones.
 * - Only lasting ids of phones and earlier versions are called after their place there: they count each place apart, so
 *   one number stands for two changes.
 * - Nothing from outside fills a clock, a file or the list of media (`checkRoom`): the next edit would end every sync.
 */
import { isWholeNumber } from "../shared/checks";
import { isPlainRecord } from "../shared/json";

/** By device id. What it doesn't name counts as 0. */
export type VersionVector = Readonly<Record<string, number>>;

/** 0: the same; 1: the first is newer; -1: the second is; 2: neither knew the other. */
type ClockOrder = 0 | 1 | -1 | 2;

const MOST_DEVICES = 256;

const isDeviceId = (value: string) => /^[A-Za-z0-9-]{8,128}$/.test(value);

/** The clock comes from outside, so its device may be called like a member that every object has. */
export function counterOf(clock: VersionVector, deviceId: string): number {
  return Object.hasOwn(clock, deviceId) ? (clock[deviceId] ?? 0) : 0;
}

export function compareClocks(a: VersionVector, b: VersionVector): ClockOrder {
  if (a === b) return 0;
  const isAhead = Object.keys(a).some((device) => counterOf(a, device) > counterOf(b, device));
  const isBehind = Object.keys(b).some((device) => counterOf(b, device) > counterOf(a, device));
  if (isAhead) return isBehind ? 2 : 1;
  return isBehind ? -1 : 0;
}

export function mergeClocks(a: VersionVector, b: VersionVector): VersionVector {
  const devices = [...new Set([...Object.keys(a), ...Object.keys(b)])].sort();
  return Object.fromEntries(
    devices.map((device) => [device, Math.max(counterOf(a, device), counterOf(b, device))]),
  );
}

export function advanceLocalClock(clock: VersionVector, deviceId: string): VersionVector {
  if (!isDeviceId(deviceId)) throw new Error("Invalid local device ID");
  const next = counterOf(clock, deviceId) + 1;
  if (!Number.isSafeInteger(next)) throw new Error("Revision overflow");
  return Object.fromEntries([...Object.entries(clock), [deviceId, next]]);
}

/**
 * A name for the changes of one merge alone. The data of a computer may go back to an older state at any time, by a
 * backup or by hand. Under a lasting id it would then use its numbers again, for other changes than those that others
 * know, and the older ones would vanish.
 */
export function changeIdFor(deviceId: string): string {
  return `${deviceId.slice(-12)}-${crypto.randomUUID().slice(-12)}`;
}

/** From here on a clock has enough names of this computer, and no change adds one. */
export const LONG_CLOCK = 112;
/** As a power of two. Numbers may rise so for 100,000 changes. */
const LARGEST_STEP = 40;

/**
 * Counts the next change of a medium on each clock that it is given: under the change's own name, or in a long clock
 * under all earlier ones of this computer. They go up by steps of any size, so that of two states that went apart each
 * is ahead somewhere, and neither seems to know the other.
 */
export function countChange(known: VersionVector, changeId: string): (clock: VersionVector) => VersionVector {
  const devices = Object.keys(known);
  const ofComputer = changeId.slice(0, changeId.lastIndexOf("-") + 1);
  const mayRise = (device: string) => counterOf(known, device) < Number.MAX_SAFE_INTEGER / 2;
  const earlier =
    devices.length < LONG_CLOCK || Object.hasOwn(known, changeId)
      ? []
      : devices.filter((device) => device.startsWith(ofComputer) && mayRise(device));
  if (earlier.length === 0) return (clock) => advanceLocalClock(clock, changeId);
  const steps = earlier.map((device) => [device, Math.floor(2 ** (Math.random() * LARGEST_STEP))] as const);
  return (clock) => ({
    ...clock,
    ...Object.fromEntries(steps.map(([device, step]) => [device, counterOf(clock, device) + step])),
  });
}

export function validateClock(value: unknown): asserts value is VersionVector {
  const entries = isPlainRecord(value) ? Object.entries(value) : undefined;
  if (
    !entries ||
    entries.length > MOST_DEVICES ||
    !entries.every(([device, counter]) => isDeviceId(device) && isWholeNumber(counter, 1))
  ) {
    throw new Error("Invalid causal revision");
  }
}
