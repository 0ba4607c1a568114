/**
 * A computer may share its collection in two places, a folder and a phone, and keeps for each what it last agreed on
 * there. It carries on in one what it learns in the other, so both know each change under the same number. Counted anew
 * at each crossing, a change would go round for ever among devices that share both, and replace newer ones.
 */
import { decideConflicts, mergeSoundRecords, type SyncConflict } from "./sync-merge";
import { type KlangfachSync, recordIn, type SyncRecord, snapshotOf } from "./sync-snapshot";

/**
 * What this computer knows of each medium, from the place that it looks at now and from another. Only earlier versions
 * counted the two apart. What holds then is what the collection says, so no answer matters here.
 */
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
