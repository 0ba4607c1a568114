/**
 * What comes from outside leaves room for what the computers do next. A clock holds 256 names, a collection 100,000 media
 * with the deleted ones, a file 256 MiB. Whatever filled one of them unseen would end the sync with the next edit.
 */

import { derived } from "../records/derived";
import { exchangeFailure } from "../shared/exchange-failures";
import type { Place } from "./sync-bases";
import { counterOf, LONG_CLOCK, type VersionVector } from "./sync-clocks";
import {
  type KlangfachSync,
  recordIn,
  recordText,
  type SyncFieldEntry,
  type SyncRecord,
} from "./sync-snapshot";

/** A phone may bring `most`, or a little more than there was up to `end`. What is here already never keeps it out. */
interface Room {
  most: number;
  more: number;
  end: number;
}

/** In one clock. Beside it another computer may have filled its own up to `LONG_CLOCK`, and each may add a name. */
const NAMES: Room = { most: 128, more: 1, end: 128 + LONG_CLOCK };
/** Of media that weren't here. They stay for ever. */
const DELETIONS: Room = { most: 50_000, more: 1000, end: 90_000 };
/** Characters that no page shows. */
const HIDDEN: Room = { most: 16_000_000, more: 1_000_000, end: 64_000_000 };

const fits = (now: number, before: number, { most, more, end }: Room) =>
  now <= most || now <= before || now <= Math.min(before + more, end);

const namesIn = (clock: VersionVector = {}) => Object.keys(clock).length;

/** The device whose number it is could count no further change of the medium. */
const isSpent = (clock: VersionVector, before: VersionVector) =>
  Object.entries(clock).some(
    ([device, count]) => count > Number.MAX_SAFE_INTEGER / 2 && count > counterOf(before, device),
  );

/** Fails when a merge leaves the computers no room for their next changes. */
export function checkRoom(place: Place, before: KlangfachSync, after: KlangfachSync): void {
  const isFull = ([id, { clock }]: [string, SyncRecord]) => {
    const names = namesIn(clock);
    if (place === "folder") return names > NAMES.end;
    const known = recordIn(before, id)?.clock;
    return !fits(names, namesIn(known), NAMES) || (known !== undefined && isSpent(clock, known));
  };
  const grows = (count: (record: SyncRecord, id: string) => number, room: Room) => {
    const [now = 0, then = 0] = [after, before].map(({ records }) =>
      Object.entries(records).reduce((sum, [id, record]) => sum + count(record, id), 0),
    );
    return !fits(now, then, room);
  };
  const strayDeletion = ({ deleted }: SyncRecord, id: string) =>
    deleted && recordIn(before, id)?.deleted !== false ? 1 : 0;
  if (
    Object.entries(after.records).some(isFull) ||
    (place === "phone" && (grows(strayDeletion, DELETIONS) || grows(hiddenIn, HIDDEN)))
  ) {
    throw exchangeFailure("worn", "Invalid causal revision");
  }
}

/** Names of changes that a medium has after years; more than these count. */
const USUAL_LENGTH = 8000;

/** The length of clocks, and of values that the medium lost. */
const hiddenIn = derived((record: SyncRecord): number => {
  if (recordText(record).length <= USUAL_LENGTH) return 0;
  const lengthOf = ({ clock, missing, value }: SyncFieldEntry) =>
    JSON.stringify(clock).length + (missing && value !== undefined ? JSON.stringify(value).length : 0);
  const length = Object.values(record.fields).reduce(
    (sum, entry) => sum + lengthOf(entry),
    JSON.stringify(record.clock).length,
  );
  return Math.max(0, length - USUAL_LENGTH);
});
