/**
 * A computer may share its collection in two places, a folder and a phone, and keeps for each what it last agreed on
 * there. It carries on in one what it learns in the other, so both know each change under the same number. Counted anew
 * at each crossing, a change would go round for ever among devices that share both, and replace newer ones.
 */
import { derived } from "../../ui/collection/rules/derived";
import type { VersionVector } from "./sync-clocks";
import { decideConflicts, mergeSoundRecords, type SyncConflict } from "./sync-merge";
import { type KlangfachSync, recordIn, type SyncRecord, snapshotOf } from "./sync-snapshot";

/**
 * What this computer knows of each medium, from the place that it looks at now and from another. Only earlier versions
 * counted the two apart. What holds then is what the collection says, so no answer matters here.
 */
/**
 * Earlier versions count under a lasting id, in the folder and with the phone apart: one number stands for two changes.
 * So such an id has another name in the other place.
 */
const LASTING = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
const crossing = (own: string, other: string) => {
  const nameOf = (device: string) =>
    LASTING.test(device) ? device + own : device.endsWith(other) ? device.slice(0, -other.length) : device;
  const clockOf = (clock: VersionVector) =>
    Object.fromEntries(Object.entries(clock).map(([device, count]) => [nameOf(device), count]));
  return derived((record: SyncRecord): SyncRecord => {
    if (Object.keys(record.clock).every((device) => nameOf(device) === device)) return record;
    const fields = Object.entries(record.fields).map(([name, entry]) => [
      name,
      { ...entry, clock: clockOf(entry.clock) },
    ]);
    return { ...record, clock: clockOf(record.clock), fields: Object.fromEntries(fields) };
  });
};
const toPhone = crossing("-folder", "-phone");
const toFolder = crossing("-phone", "-folder");

/** What is known from one place, as the other one counts it. */
export function crossOver({ records }: KlangfachSync, isToPhone: boolean): KlangfachSync {
  const cross = isToPhone ? toPhone : toFolder;
  return snapshotOf(Object.fromEntries(Object.entries(records).map(([id, record]) => [id, cross(record)])));
}

export function joinBases(base: KlangfachSync, other: KlangfachSync, deviceId: string): KlangfachSync {
  const conflicts: SyncConflict[] = [];
  const join = (id: string, record: SyncRecord) => {
    const known = recordIn(base, id);
    return known ? mergeSoundRecords(id, known, record, { choices: {}, conflicts }) : record;
  };
  const records = Object.entries(other.records).map(([id, record]) => [id, join(id, record)] as const);
  const snapshot = snapshotOf({ ...base.records, ...Object.fromEntries(records) });
  const choices = Object.fromEntries(conflicts.map(({ key }) => [key, "local" as const]));
  return decideConflicts({ snapshot, conflicts }, choices, deviceId);
}
