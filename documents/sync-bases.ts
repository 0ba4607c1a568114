/**
 * A computer may share its collection in two places, a folder and a phone, and keeps for each what it last agreed on
 * there. It carries on in one what it learns in the other, so both know each change under the same name. Counted anew
 * at each crossing, a change would go round for ever among devices that share both, and replace newer ones.
 */
import { derived } from "../records/derived";
import type { VersionVector } from "./sync-clocks";
import { decideConflicts, mergeSoundRecords, type SyncConflict } from "./sync-merge";
import { type KlangfachSync, recordIn, type SyncRecord, snapshotOf } from "./sync-snapshot";

export type Place = "folder" | "phone";

/** What this computer knows of each medium where it looks now. */
export function knownIn(
  place: Place,
  bases: Readonly<Record<Place, KlangfachSync>>,
  deviceId: string,
): KlangfachSync {
  const base = bases[place];
  const elsewhere = bases[place === "folder" ? "phone" : "folder"];
  const conflicts: SyncConflict[] = [];
  const join = (id: string, record: SyncRecord) => {
    const known = recordIn(base, id);
    return known ? mergeSoundRecords(id, known, record, { choices: {}, conflicts }) : record;
  };
  const records = Object.entries(elsewhere.records).map(([id, record]) => [
    id,
    join(id, carry[place](record)),
  ]);
  const snapshot = snapshotOf({ ...base.records, ...Object.fromEntries(records) });
  // Only earlier versions kept the two apart. What holds is what the collection says, so no answer matters here.
  const choices = Object.fromEntries(conflicts.map(({ key }) => [key, "local" as const]));
  return decideConflicts({ snapshot, conflicts }, choices, deviceId);
}

const LASTING = /^([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})(?:-(folder|phone))?$/;

/**
 * Phones and earlier versions count under a lasting id, and the latter in the folder and with the phone apart: one
 * number stands for two changes. So outside of its place such an id is called after it.
 */
function nameIn(place: Place, device: string): string {
  const [, id, home] = LASTING.exec(device) ?? [];
  if (!id) return device;
  if (home) return home === place ? id : device;
  return `${id}-${place === "folder" ? "phone" : "folder"}`;
}

const carryTo = (place: Place) =>
  derived((record: SyncRecord): SyncRecord => {
    if (Object.keys(record.clock).every((device) => nameIn(place, device) === device)) return record;
    const clockOf = (clock: VersionVector) =>
      Object.fromEntries(Object.entries(clock).map(([device, count]) => [nameIn(place, device), count]));
    const fields = Object.entries(record.fields).map(([name, entry]) => [
      name,
      { ...entry, clock: clockOf(entry.clock) },
    ]);
    return { ...record, clock: clockOf(record.clock), fields: Object.fromEntries(fields) };
  });
const carry: Readonly<Record<Place, (record: SyncRecord) => SyncRecord>> = {
  folder: carryTo("folder"),
  phone: carryTo("phone"),
};
