/** What of a medium goes to other devices, and what stays here. */

import type { MediaRecord } from "../records/record";
import { LONGEST_NAME, LONGEST_TEXT } from "../records/validate";
import { isText, isWholeNumber } from "../shared/checks";
import { isPlainRecord } from "../shared/json";
import { lineOf, UnsoundMediumError } from "./medium-line";

export const syncedFields = [
  "cover_back",
  "cover_back_source",
  "record_format",
  "location_pending",
  "book",
  "video",
  "cover_source",
  "archive_source",
  "quality",
  "id",
  "kind",
  "artist",
  "title",
  "shelf",
  "position",
  "year",
  "format",
  "discs",
  "availability",
  "verified",
  "notes",
  "source",
  "source_sheet",
  "source_row",
  "discogs_id",
  "cover",
  "tracks",
  "discogs_year",
  "discogs_country",
  "genres",
  "styles",
  "labels",
  "discogs_match",
  "discogs_manual",
  "music_year",
  "formats",
  "released",
  "identifiers",
  "credits",
  "discogs_notes",
  "tape_speed",
  "packaging",
  "compilation",
  "series",
  "version",
  "synced_at",
  "demoDataset",
  "demoVersion",
  "discogs_export",
  "discogs_match_method",
  "match_warning",
] as const satisfies readonly (keyof MediaRecord)[];

export type SyncedField = (typeof syncedFields)[number];

/** What each device works out from its own collection. A new field of a medium stands here or above. */
const ownFields: ReadonlySet<string> = new Set(
  Object.keys({ location_conflict: true } satisfies Record<Exclude<keyof MediaRecord, SyncedField>, true>),
);

/** The program only carries these. Nothing else checks them, and other devices refuse what isn't so. */
const carriedFields: Partial<Record<SyncedField, (value: unknown) => boolean>> = {
  version: (value) => isWholeNumber(value, 0),
  demoDataset: (value) => isText(value, 256),
  demoVersion: (value) => isWholeNumber(value, 1),
  discogs_export: (value) =>
    isPlainRecord(value) &&
    Object.keys(value).length <= 200 &&
    Object.values(value).every((text) => isText(text, LONGEST_TEXT)),
  discogs_match_method: (value) => isText(value, LONGEST_NAME),
  match_warning: (value) => isText(value, LONGEST_TEXT),
};

/** What others may learn of the field; nothing when they would refuse the whole medium for it. */
export function syncedValue(medium: MediaRecord, name: SyncedField): unknown {
  const value = medium[name];
  return value === undefined || carriedFields[name]?.(value) === false ? undefined : value;
}

export function hasSoundCarriedFields(medium: MediaRecord): boolean {
  return syncedFields.every((name) => medium[name] === undefined || syncedValue(medium, name) !== undefined);
}

const fieldNames: ReadonlySet<string> = new Set(syncedFields);
export const isSyncedField = (name: string) => fieldNames.has(name);

const PRIVATE_KEY =
  /password|credential|^(?:native|draft)|^(?:passwd|authorization|devicePrefs|(?:access|refresh)[_-]?token)$/i;

const knownKeys = new Map<string, boolean>();
const MOST_KNOWN_KEYS = 1000;

/** The same few keys stand in all records. */
function isPrivateKey(key: string): boolean {
  let isPrivate = knownKeys.get(key);
  if (isPrivate === undefined) {
    isPrivate = PRIVATE_KEY.test(key);
    if (knownKeys.size < MOST_KNOWN_KEYS) knownKeys.set(key, isPrivate);
  }
  return isPrivate;
}

export function holdsPrivateKey(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false;
  if (Array.isArray(value)) return value.some(holdsPrivateKey);
  return Object.entries(value).some(([key, member]) => isPrivateKey(key) || holdsPrivateKey(member));
}

/** A copy without the members that never leave this device, at any depth. */
export function stripPrivateKeys<Value>(value: Value): Value;
export function stripPrivateKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map((item: unknown) => stripPrivateKeys(item));
  if (!isPlainRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([key]) => !isPrivateKey(key))
      .map(([key, member]) => [key, stripPrivateKeys(member)]),
  );
}

/** A copy as plain data: what JSON can't write is null in a list and left out of an object. */
export function jsonSafeClone<Value>(value: Value): Value;
export function jsonSafeClone(value: unknown): unknown {
  return copyPlain(value, new Set());
}

function copyPlain(value: unknown, around: Set<object>): unknown {
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  if (typeof value !== "object" || value === null) return value;
  if (around.has(value)) throw new Error("Converting circular structure to JSON");
  around.add(value);
  const copy = Array.isArray(value)
    ? Array.from(value, (item: unknown) => copyPlain(item, around) ?? null)
    : Object.fromEntries(
        Object.entries(value)
          .filter(([, member]) => member !== undefined)
          .map(([key, member]) => [key, copyPlain(member, around)]),
      );
  around.delete(value);
  return copy;
}

/** A newer version may have stored more than this one knows. */
export function validateSyncedKeys(record: MediaRecord): void {
  const unknown = Object.keys(record).find(
    (key) => !fieldNames.has(key) && !ownFields.has(key) && !isPrivateKey(key),
  );
  if (unknown !== undefined) {
    throw new UnsoundMediumError(lineOf(record), `Unsupported media metadata: ${unknown}`);
  }
}

export function pickSyncedFields(record: MediaRecord): Partial<MediaRecord> {
  validateSyncedKeys(record);
  return Object.fromEntries(
    syncedFields
      .filter((name) => record[name] !== undefined)
      .map((name) => [name, stripPrivateKeys(jsonSafeClone(record[name]))]),
  );
}

/** A medium as it may stand in a file that others read. */
export function portableMediaRecord(record: MediaRecord): MediaRecord {
  return { ...pickSyncedFields(record), location_conflict: record.location_conflict } as MediaRecord;
}
