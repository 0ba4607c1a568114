/**
 * The collection as devices hand it to each other: every field with the clock of its last change. A snapshot and its
 * records are never changed in place, so snapshots share the records that are equal in them.
 */

import { checkRecord } from "../records/collection-items";
import { derived } from "../records/derived";
import { markLocationConflicts } from "../records/location";
import type { MediaRecord } from "../records/record";
import { LONGEST_NAME } from "../records/validate";
import { exchangeFailure } from "../shared/exchange-failures";
import { canonicalJson, isPlainRecord } from "../shared/json";
import { utf8Length } from "../shared/utf8";
import { compareClocks, type VersionVector, validateClock } from "./sync-clocks";
import { hasSoundCarriedFields, holdsPrivateKey, isSyncedField, pickSyncedFields } from "./sync-fields";

export interface KlangfachSync {
  format: "KlangfachSync";
  schemaVersion: 1;
  product: "KF";
  /** By media id. Look ids up with `recordIn`: they come from outside. */
  records: Readonly<Record<string, SyncRecord>>;
}

export interface SyncRecord {
  /** What is left of a deleted medium, so that it stays deleted everywhere. It has no fields. */
  deleted: boolean;
  clock: VersionVector;
  fields: Readonly<Record<string, SyncFieldEntry>>;
}

export interface SyncFieldEntry {
  clock: VersionVector;
  /** The medium doesn't have this field (any more). */
  missing: boolean;
  value?: unknown;
}

export interface CollectionDifferences {
  added: MediaRecord[];
  edited: MediaRecord[];
  deleted: MediaRecord[];
}

export const LARGEST_SYNC_BYTES = 268_435_456;
export const MOST_SYNC_RECORDS = 100_000;
const refusedIds = ["__proto__", "constructor", "prototype"];

export function emptySyncSnapshot(): KlangfachSync {
  return snapshotOf({});
}

export function snapshotOf(records: KlangfachSync["records"]): KlangfachSync {
  return { format: "KlangfachSync", schemaVersion: 1, product: "KF", records };
}

/** A media id may be called like a member that every object has. */
export function recordIn({ records }: KlangfachSync, id: string): SyncRecord | undefined {
  return Object.hasOwn(records, id) ? records[id] : undefined;
}

export function liveFieldValues({ fields }: SyncRecord): Record<string, unknown> {
  const values: Record<string, unknown> = {};
  for (const [name, { missing, value }] of Object.entries(fields)) if (!missing) values[name] = value;
  return values;
}

/** The same object each time, so that an unchanged medium stays the same record. */
export const mediumOf = derived(
  (record: SyncRecord) =>
    ({ ...liveFieldValues(record), location_conflict: false }) as unknown as MediaRecord,
);

/** The record's part of the canonical text, which is made once for all snapshots that hold the record. */
export const recordText = derived((record: SyncRecord): string => canonicalJson(record));

/** What `canonicalJson` gives for the snapshot. */
export function snapshotText({ records }: KlangfachSync): string {
  const members = Object.keys(records)
    .sort()
    .map((id) => `${JSON.stringify(id)}:${recordText(records[id] as SyncRecord)}`);
  return `{"format":"KlangfachSync","product":"KF","records":{${members.join(",")}},"schemaVersion":1}`;
}

export function validateSyncSnapshot(value: unknown): KlangfachSync {
  if (
    !isPlainRecord(value) ||
    value.format !== "KlangfachSync" ||
    value.schemaVersion !== 1 ||
    value.product !== "KF" ||
    !hasOnly(value, ["format", "schemaVersion", "product", "records"]) ||
    !isPlainRecord(value.records)
  ) {
    throw exchangeFailure("other-collection", "Unsupported collection sync format");
  }
  const entries = Object.entries(value.records);
  if (entries.length > MOST_SYNC_RECORDS) {
    throw exchangeFailure("too-large", "Unsupported collection sync format");
  }
  let length = 0;
  for (const [id, record] of entries) {
    const fault = recordFault(id, record);
    if (fault !== "") throw exchangeFailure("damaged", fault);
    length += id.length + recordText(record as SyncRecord).length;
  }
  const snapshot = value as unknown as KlangfachSync;
  // Counting takes long, and no character of a text takes more than three bytes.
  if (length * 4 > LARGEST_SYNC_BYTES && utf8Length(snapshotText(snapshot)) > LARGEST_SYNC_BYTES) {
    throw exchangeFailure("too-large", "Sync snapshot too large");
  }
  return snapshot;
}

/** What is wrong with the record; empty for a valid one. */
export function recordFault(id: string, record: unknown): string {
  if (id === "" || id.length > LONGEST_NAME || refusedIds.includes(id) || !isPlainRecord(record)) {
    return "Invalid media identity";
  }
  const fault = contentFault(record);
  if (fault !== "" || record.deleted) return fault;
  return mediumOf(record as unknown as SyncRecord).id === id ? "" : "Invalid album in sync snapshot";
}

/** Looked at once: most records are the same in one snapshot after the other. */
const contentFault = derived((record: Record<string, unknown>): string => {
  try {
    validateContent(record);
    return "";
  } catch (error) {
    return (error as Error).message;
  }
});

function validateContent(record: Record<string, unknown>): void {
  const { deleted, clock, fields } = record;
  if (
    typeof deleted !== "boolean" ||
    !isPlainRecord(fields) ||
    !hasOnly(record, ["deleted", "clock", "fields"])
  ) {
    throw new Error("Invalid media identity");
  }
  validateClock(clock);
  const entries = Object.entries(fields);
  if (deleted) {
    if (entries.length > 0) throw new Error("Invalid tombstone");
    return;
  }
  for (const [name, entry] of entries) validateField(name, entry, clock);
  const medium = mediumOf(record as unknown as SyncRecord);
  if (checkRecord(medium) !== "" || !hasSoundCarriedFields(medium)) {
    throw new Error("Invalid album in sync snapshot");
  }
}

function validateField(name: string, entry: unknown, recordClock: VersionVector): void {
  if (
    !isSyncedField(name) ||
    !isPlainRecord(entry) ||
    typeof entry.missing !== "boolean" ||
    !hasOnly(entry, ["clock", "missing", "value"]) ||
    (!entry.missing && entry.value === undefined)
  ) {
    throw new Error("Invalid business field");
  }
  if (holdsPrivateKey(entry.value)) throw new Error("Private local state in snapshot");
  validateClock(entry.clock);
  if (![0, 1].includes(compareClocks(recordClock, entry.clock))) throw new Error("Invalid field causality");
}

function hasOnly(value: object, names: readonly string[]): boolean {
  return Object.keys(value).every((name) => names.includes(name));
}

export function snapshotItems(snapshot: KlangfachSync): MediaRecord[] {
  const { records } = validateSyncSnapshot(snapshot);
  return markLocationConflicts(
    Object.values(records)
      .filter(({ deleted }) => !deleted)
      .map(mediumOf),
  );
}

const syncedText = derived((record: MediaRecord) => canonicalJson(pickSyncedFields(record)));

/** What differs for other devices. */
export function diffCollections(
  before: readonly MediaRecord[],
  after: readonly MediaRecord[],
): CollectionDifferences {
  return compareCollections(before, after, syncedText);
}

/** `diffCollections` of what two snapshots hold. They share most records, which aren't looked at. */
export function diffSnapshots(before: KlangfachSync, after: KlangfachSync): CollectionDifferences {
  const liveIn = (snapshot: KlangfachSync, id: string) => {
    const record = recordIn(snapshot, id);
    return record?.deleted === false ? [mediumOf(record)] : [];
  };
  const ids = new Set([...Object.keys(before.records), ...Object.keys(after.records)]);
  const changed = [...ids].filter((id) => recordIn(before, id) !== recordIn(after, id));
  return diffCollections(
    changed.flatMap((id) => liveIn(before, id)),
    changed.flatMap((id) => liveIn(after, id)),
  );
}

/** All that differs. */
export function restoreDiff(
  before: readonly MediaRecord[],
  after: readonly MediaRecord[],
): CollectionDifferences {
  return compareCollections(before, after, canonicalJson);
}

function compareCollections(
  before: readonly MediaRecord[],
  after: readonly MediaRecord[],
  textOf: (record: MediaRecord) => string,
): CollectionDifferences {
  const earlier = new Map(before.map((record) => [record.id, record]));
  const later = new Set(after.map(({ id }) => id));
  return {
    added: after.filter(({ id }) => !earlier.has(id)),
    edited: after.filter((record) => {
      const old = earlier.get(record.id);
      return old !== undefined && old !== record && textOf(old) !== textOf(record);
    }),
    deleted: before.filter(({ id }) => !later.has(id)),
  };
}
