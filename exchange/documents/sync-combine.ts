/** Joins the files that all devices have published with what changed on this one. */
import { CodedError } from "../../shared/errors";
import { leavesRoom, MOST_FROM_FOLDER, MOST_FROM_PHONE, WORN } from "./sync-clocks";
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
import {
  type KlangfachSync,
  MOST_SYNC_RECORDS,
  recordIn,
  type SyncRecord,
  snapshotOf,
} from "./sync-snapshot";

export interface SyncInput {
  /** The versions of each medium in the files, from `publishedRecords`. */
  published: PublishedRecords;
  /** The collection with the changes of this device. */
  local: KlangfachSync;
  choices: SyncChoices;
  deviceId: string;
  /** What comes from there is limited so that all computers can go on with it. */
  isFromPhone?: boolean;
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
export function combineSyncFiles({
  published,
  local,
  choices,
  deviceId,
  isFromPhone = false,
}: SyncInput): CombinedSync {
  const mostDevices = isFromPhone ? MOST_FROM_PHONE : MOST_FROM_FOLDER;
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
    const result = own ? mergeSoundRecords(id, own, news, { choices, conflicts, prefix: "local|" }) : news;
    if (!leavesRoom(result.clock, mostDevices, own?.clock))
      throw new CodedError(WORN, "Invalid causal revision");
    merged.set(id, result);
  }

  // Deletions stay for ever, and a list that is full of them takes no new medium.
  const deletions = deletionsIn(merged.values());
  if (isFromPhone && deletions > MOST_DELETIONS && deletions > deletionsIn(Object.values(local.records))) {
    throw new CodedError(WORN, "Invalid causal revision");
  }
  const snapshot = snapshotOf(Object.fromEntries(merged));
  const isDecided = conflicts.every(({ key }) => choiceOf(choices, key));
  return {
    files: snapshotOf(Object.fromEntries(files)),
    snapshot: isDecided ? decideConflicts({ snapshot, conflicts }, choices, deviceId) : snapshot,
    conflicts,
  };
}

const MOST_DELETIONS = MOST_SYNC_RECORDS / 2;
const deletionsIn = (records: Iterable<SyncRecord>) => [...records].filter(({ deleted }) => deleted).length;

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
