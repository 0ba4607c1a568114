/**
 * Clocks that tell which of two changes knew the other. Each device counts its own changes; a clock names the last one
 * of every device that its state has seen.
 */
import { isWholeNumber } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";

/** By device id. What it doesn't name counts as 0. */
export type VersionVector = Readonly<Record<string, number>>;

/** 0: the same; 1: the first is newer; -1: the second is; 2: neither knew the other. */
export type ClockOrder = 0 | 1 | -1 | 2;

const MOST_DEVICES = 256;
/** A clock with more from a phone would leave no room for the next changes of others. */
export const MOST_FROM_PHONE = 128;
/** Each computer may add an id to what a phone brought, and the others have to take what it publishes. */
export const MOST_FROM_FOLDER = 240;
/** From here on a clock doesn't grow with each exchange any more. */
const LONG_CLOCK = 112;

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
 * An id for the changes of one merge alone. The data of a computer may go back to an older state at any time, by a backup
 * or by hand. Under a lasting id it would then use its numbers again, for other changes than those that others know.
 */
export function changeIdFor(deviceId: string): string {
  return `${deviceId.slice(-12)}-${crypto.randomUUID().slice(-12)}`;
}

/** All ids from `changeIdFor` of one computer begin with this. */
const computerOf = (changeId: string) => changeId.slice(0, changeId.lastIndexOf("-") + 1);

/** Whether the clock names a change of this computer that it has forgotten itself. */
export function knowsForgotten(clock: VersionVector, own: VersionVector, changeId: string): boolean {
  return Object.keys(clock).some(
    (device) => device.startsWith(computerOf(changeId)) && counterOf(clock, device) > counterOf(own, device),
  );
}

/** Who counts the next change: this device, unless its number can't be raised or an earlier id of its can count on. */
export function deviceThatCounts(clock: VersionVector, deviceId: string): string {
  const canCount = (device: string) => counterOf(clock, device) < Number.MAX_SAFE_INTEGER;
  const devices = Object.keys(clock);
  if (devices.length >= LONG_CLOCK && !Object.hasOwn(clock, deviceId)) {
    const earlier = devices.filter((device) => device.startsWith(computerOf(deviceId)) && canCount(device));
    // Any of them, so that two states that went apart hardly meet in one number.
    const chosen = earlier[Math.floor(Math.random() * earlier.length)];
    if (chosen !== undefined) return chosen;
  }
  return canCount(deviceId) ? deviceId : changeIdFor(deviceId);
}

/** The code for changes that leave others no room. */
export const WORN = "worn";

/** Whether others can add their next changes, at least as well as before. */
export function leavesRoom(clock: VersionVector, most: number, before: VersionVector = {}): boolean {
  const devices = Object.keys(clock).length;
  return devices <= most || devices <= Object.keys(before).length + 1;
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
