/** Joins the files that all devices have published with what changed on this one. */
import {
  choiceOf,
  decideConflicts,
  mergeSoundRecords,
  type PublishedRecords,
  type RecordMerge,
  replaces,
  type SyncChoices,
  type SyncConflict,
} from "./sync-merge";
import { type KlangfachSync, recordIn, type SyncRecord, snapshotOf } from "./sync-snapshot";

interface SyncInput {
  /** The versions of each medium in the files, from `publishedRecords`. */
  published: PublishedRecords;
  /** The collection with the changes of this device. */
  local: KlangfachSync;
  choices: SyncChoices;
  deviceId: string;
}

export interface CombinedSync {
  /** What the files hold together. */
  files: KlangfachSync;
  /** With the changes of this device; once every conflict has a choice, newer than all that it was made from. */
  snapshot: KlangfachSync;
  conflicts: SyncConflict[];
}

/**
 * Files are never removed, so two that didn't know each other stay side by side for ever. A version that a newer one
 * replaced takes no part, or its question would come back with every look. All decisions become changes of this device
 * at the end and not between the files, which would seem to know changes that only this device has.
 */
export function combineSyncFiles({ published, local, choices, deviceId }: SyncInput): CombinedSync {
  const conflicts: SyncConflict[] = [];
  const files = new Map<string, SyncRecord>();
  const merged = new Map(Object.entries(local.records));

  for (const id of [...published.keys()].sort()) {
    const versions = published.get(id) ?? [];
    const own = recordIn(local, id);
    const inFiles = joinVersions(id, versions, () => ({ choices, conflicts: [] }));
    if (inFiles) files.set(id, inFiles);
    const unknown = versions.filter(({ record }) => !own || !replaces(own, record));
    const news =
      unknown.length === versions.length && versions.length < 2
        ? inFiles
        : joinVersions(id, unknown, (source) => ({ choices, conflicts, prefix: `remote:${source}|` }));
    if (!news) continue;
    merged.set(id, own ? mergeSoundRecords(id, own, news, { choices, conflicts, prefix: "local|" }) : news);
  }

  const snapshot = snapshotOf(Object.fromEntries(merged));
  const isDecided = conflicts.every(({ key }) => choiceOf(choices, key));
  return {
    files: snapshotOf(Object.fromEntries(files)),
    snapshot: isDecided ? decideConflicts({ snapshot, conflicts }, choices, deviceId) : snapshot,
    conflicts,
  };
}

function joinVersions(
  id: string,
  versions: readonly { record: SyncRecord; source: string }[],
  mergeWith: (source: string) => RecordMerge,
): SyncRecord | undefined {
  let joined: SyncRecord | undefined;
  for (const { record, source } of versions) {
    joined = joined ? mergeSoundRecords(id, joined, record, mergeWith(source)) : record;
  }
  return joined;
}
