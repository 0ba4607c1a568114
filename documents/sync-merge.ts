/** Joins what two devices changed. What both changed without knowing of each other is a question for the user. */

import { checkRecord } from "../records/collection-items";
import type { MediaRecord } from "../records/record";
import { sameValue } from "../shared/json";
import { lineOf, UnsoundMediumError } from "./medium-line";
import {
  advanceLocalClock,
  compareClocks,
  countChange,
  mergeClocks,
  type VersionVector,
} from "./sync-clocks";
import {
  jsonSafeClone,
  stripPrivateKeys,
  syncedFields,
  syncedValue,
  validateSyncedKeys,
} from "./sync-fields";
import {
  type KlangfachSync,
  liveFieldValues,
  recordFault,
  recordIn,
  recordText,
  type SyncFieldEntry,
  type SyncRecord,
  snapshotOf,
  validateSyncSnapshot,
} from "./sync-snapshot";

export interface SyncConflict {
  /** Names the conflict in the choices. */
  key: string;
  /** Of the medium. */
  id: string;
  /** Empty when it is about the whole medium. */
  field: string;
  /** A value, or all fields of a medium; null when there is none. */
  local: unknown;
  remote: unknown;
  /** One side deleted the medium and the other changed it. */
  deletion: boolean;
}

/** By conflict key. */
export type SyncChoices = Readonly<Record<string, "local" | "remote">>;

interface MergeResult {
  snapshot: KlangfachSync;
  conflicts: SyncConflict[];
}

/** A snapshot and where it came from. */
export interface SyncSource {
  name: string;
  snapshot: KlangfachSync;
}

interface PublishedRecord {
  record: SyncRecord;
  /** The first source that held it. */
  source: string;
}

/** What other devices may already have of each medium, without what one of its own successors replaced. */
export type PublishedRecords = ReadonlyMap<string, readonly PublishedRecord[]>;

export function publishedRecords(sources: readonly SyncSource[]): PublishedRecords {
  const published = new Map<string, PublishedRecord[]>();
  for (const { name: source, snapshot } of sources) {
    for (const [id, record] of Object.entries(snapshot.records)) {
      const versions = published.get(id);
      if (!versions) published.set(id, [{ record, source }]);
      else if (versions.every((version) => !replaces(version.record, record))) {
        const left = versions.filter((version) => !replaces(record, version.record));
        published.set(id, [...left, { record, source }]);
      }
    }
  }
  return published;
}

/** Whether nothing is lost without the other: it is the same, or this one was made from it. */
export function replaces(record: SyncRecord, other: SyncRecord): boolean {
  if (record === other) return true;
  const order = compareClocks(record.clock, other.clock);
  return order === 1 || (order === 0 && recordText(record) === recordText(other));
}

/**
 * The base with what has changed here since, as changes of the given device. Where no base is left, give what is
 * published: a medium that is there already is no change.
 */
export function recordLocalChanges(
  base: KlangfachSync,
  items: readonly MediaRecord[],
  deviceId: string,
  published: PublishedRecords = new Map(),
): KlangfachSync {
  validateSyncSnapshot(base);
  const left = new Map<string, MediaRecord>();
  for (const item of items) {
    if (checkRecord(item) !== "" || left.has(item.id)) throw new Error("Invalid or duplicate media ID");
    validateSyncedKeys(item);
    left.set(item.id, item);
  }
  if (items.length > 0) advanceLocalClock({}, deviceId);

  function change(id: string, old: SyncRecord | undefined): SyncRecord | undefined {
    const item = left.get(id);
    left.delete(id);
    if (item ? old && holdsMedium(old, item) : !old || old.deleted) return old;
    if (!old && item) {
      const same = published.get(id)?.find(({ record }) => holdsMedium(record, item));
      if (same) return same.record;
    }
    const before = old?.clock ?? {};
    const clock = countChange(before, deviceId)(before);
    if (!item) return { deleted: true, clock, fields: {} };
    const record = { deleted: false, clock, fields: changeFields(old?.fields ?? {}, item, clock) };
    const fault = recordFault(id, record);
    if (fault !== "") throw new UnsoundMediumError(lineOf(item), fault);
    return record;
  }

  const records = Object.entries(base.records).map(([id, old]) => [id, change(id, old)] as const);
  for (const id of [...left.keys()].sort()) records.push([id, change(id, undefined)]);
  return validateSyncSnapshot(snapshotOf(Object.fromEntries(records) as KlangfachSync["records"]));
}

function holdsMedium({ deleted, fields }: SyncRecord, item: MediaRecord): boolean {
  return !deleted && syncedFields.every((name) => holdsField(fields[name], syncedValue(item, name)));
}

function holdsField(entry: SyncFieldEntry | undefined, value: unknown): boolean {
  if (value === undefined || !entry || entry.missing) {
    return value === undefined && (!entry || entry.missing);
  }
  return sameValue(value, entry.value) || sameValue(portable(value), entry.value);
}

const portable = (value: unknown) => stripPrivateKeys(jsonSafeClone(value));

function changeFields(
  before: SyncRecord["fields"],
  item: MediaRecord,
  clock: VersionVector,
): SyncRecord["fields"] {
  const fields: Record<string, SyncFieldEntry> = { ...before };
  for (const name of syncedFields) {
    const value = syncedValue(item, name);
    if (holdsField(before[name], value)) continue;
    fields[name] =
      value === undefined ? { clock, missing: true } : { clock, missing: false, value: portable(value) };
  }
  return fields;
}

/** Without a choice, the local side of a conflict holds for the time being. */
export function mergeSyncSnapshots(
  local: KlangfachSync,
  remote: KlangfachSync,
  choices: SyncChoices = {},
): MergeResult {
  validateSyncSnapshot(local);
  validateSyncSnapshot(remote);
  const conflicts: SyncConflict[] = [];
  const merged = new Map(Object.entries(local.records));
  const ids = Object.keys(remote.records).sort();
  for (const id of ids) {
    const theirs = recordIn(remote, id) as SyncRecord;
    const ours = merged.get(id);
    merged.set(id, ours ? mergeRecords(id, ours, theirs, { choices, conflicts, refuseForks: true }) : theirs);
  }
  const snapshot = snapshotOf(Object.fromEntries(merged));
  return { snapshot: validateSyncSnapshot(snapshot), conflicts };
}

export interface RecordMerge {
  choices: SyncChoices;
  /** Takes the conflicts that are found. */
  conflicts: SyncConflict[];
  /** Before the keys of the conflicts. */
  prefix?: string;
  /** Fail when one number stands for two changes; else it is one more question for the user. */
  refuseForks?: boolean;
}

function mergeRecords(id: string, local: SyncRecord, remote: SyncRecord, merge: RecordMerge): SyncRecord {
  if (local === remote) return local;
  const order = compareClocks(local.clock, remote.clock);
  if (order === 1) return local;
  if (order === -1) return remote;
  if (order === 0) {
    if (recordText(local) === recordText(remote)) return local;
    if (merge.refuseForks) throw new Error("Same revision contains different data");
  }
  const clock = mergeClocks(local.clock, remote.clock);
  if (!local.deleted && !remote.deleted) {
    return { deleted: false, clock, fields: mergeFields(id, local.fields, remote.fields, merge) };
  }
  let taken = local;
  if (local.deleted !== remote.deleted) {
    const sides = { local: valuesOf(local), remote: valuesOf(remote) };
    if (ask(merge, { id, field: "", ...sides, deletion: true }) === "remote") taken = remote;
  }
  return { ...taken, clock };
}

/**
 * The fields of two sound media can join into one that no program takes, such as a tape without a place where one side
 * made a book a tape and the other emptied the book's shelf. Then the question is which of the two media it shall be.
 */
export function mergeSoundRecords(
  id: string,
  local: SyncRecord,
  remote: SyncRecord,
  merge: RecordMerge,
): SyncRecord {
  const merged = mergeRecords(id, local, remote, merge);
  if (recordFault(id, merged) === "") return merged;
  const sides = { local: valuesOf(local), remote: valuesOf(remote) };
  const taken = ask(merge, { id, field: "", ...sides, deletion: false }) === "remote" ? remote : local;
  return { ...taken, clock: merged.clock };
}

const valuesOf = (record: SyncRecord) => (record.deleted ? null : liveFieldValues(record));

function mergeFields(
  id: string,
  local: SyncRecord["fields"],
  remote: SyncRecord["fields"],
  merge: RecordMerge,
): SyncRecord["fields"] {
  const fields: Record<string, SyncFieldEntry> = { ...local };
  for (const name of Object.keys(remote).sort()) {
    const theirs = remote[name] as SyncFieldEntry;
    const ours = fields[name];
    fields[name] = ours ? mergeEntries(id, name, ours, theirs, merge) : theirs;
  }
  return fields;
}

function mergeEntries(
  id: string,
  field: string,
  local: SyncFieldEntry,
  remote: SyncFieldEntry,
  merge: RecordMerge,
): SyncFieldEntry {
  const order = compareClocks(local.clock, remote.clock);
  const isSame = local.missing === remote.missing && sameValue(local.value ?? null, remote.value ?? null);
  if (order === 0 && isSame) return local;
  if (order === 0 && merge.refuseForks) throw new Error("Same field revision contains different data");
  let taken = order === -1 ? remote : local;
  if (!isSame && (order === 2 || order === 0)) {
    const sides = { local: valueIn(local), remote: valueIn(remote) };
    if (ask(merge, { id, field, ...sides, deletion: false }) === "remote") taken = remote;
  }
  return { ...taken, clock: mergeClocks(local.clock, remote.clock) };
}

const valueIn = ({ missing, value }: SyncFieldEntry) => (missing ? null : value);

function ask(
  { choices, conflicts, prefix = "" }: RecordMerge,
  conflict: Omit<SyncConflict, "key">,
): "local" | "remote" | undefined {
  const medium = encodeURIComponent(conflict.id.toWellFormed());
  const key = `${prefix}${medium}${conflict.deletion ? "" : `#${conflict.field}`}`;
  conflicts.push({ key, ...conflict });
  return choiceOf(choices, key);
}

export function choiceOf(choices: SyncChoices, key: string): "local" | "remote" | undefined {
  return Object.hasOwn(choices, key) ? choices[key] : undefined;
}

/** Each decision becomes a change of this device that is newer than both sides, so nobody is asked again. */
export function resolveSyncConflicts(
  local: KlangfachSync,
  remote: KlangfachSync,
  choices: SyncChoices,
  deviceId: string,
): KlangfachSync {
  return decideConflicts(mergeSyncSnapshots(local, remote, choices), choices, deviceId);
}

export function mergeAndResolve(
  local: KlangfachSync,
  remote: KlangfachSync,
  choices: SyncChoices,
  deviceId: string,
): MergeResult {
  const merged = mergeSyncSnapshots(local, remote, choices);
  const isDecided = merged.conflicts.every(({ key }) => choiceOf(choices, key));
  return isDecided ? { ...merged, snapshot: decideConflicts(merged, choices, deviceId) } : merged;
}

/** In place of a field: every one of them was decided. */
const WHOLE = "*";

export function decideConflicts(
  { snapshot, conflicts }: MergeResult,
  choices: SyncChoices,
  deviceId: string,
): KlangfachSync {
  if (conflicts.length === 0) return snapshot;
  const fields = new Map<string, Set<string>>();
  for (const { key, id, field } of conflicts) {
    if (!["local", "remote"].includes(choiceOf(choices, key) ?? "")) {
      throw new Error("Choose every conflict before applying");
    }
    fields.set(id, (fields.get(id) ?? new Set()).add(field || WHOLE));
  }
  const records = Object.entries(snapshot.records).map(([id, record]) => {
    const decided = fields.get(id);
    return [id, decided ? decideRecord(record, decided, deviceId) : record];
  });
  return validateSyncSnapshot(snapshotOf(Object.fromEntries(records)));
}

function decideRecord(record: SyncRecord, decided: ReadonlySet<string>, deviceId: string): SyncRecord {
  const count = countChange(record.clock, deviceId);
  const clockOf = (name: string, clock: VersionVector) => {
    // Newer than all that anybody knew of the field before, or the same changes joined in another order would differ.
    if (decided.has(WHOLE)) return count(record.clock);
    return decided.has(name) ? count(clock) : clock;
  };
  const fields = Object.fromEntries(
    Object.entries(record.fields).map(([name, entry]) => [
      name,
      { ...entry, clock: clockOf(name, entry.clock) },
    ]),
  );
  const clocks = Object.values(fields).map(({ clock }) => clock);
  return { ...record, clock: count(clocks.reduce(mergeClocks, record.clock)), fields };
}
