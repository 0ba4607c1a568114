/*
 * Checks values of unknown shape before they count as records, and says in German what is wrong
 * with them. A record passes through all its checks instead of stopping at the first failure, so
 * every check has to cope with wrong types in any field. Covers and their sources follow the same
 * rules in records and in tracks. The small helpers at the end decide what "optional" means:
 * absent is fine, but null passes only for numbers and where a check names it.
 */
import { isNumberWithin, isOptionalText, isSha256Hex, isText, isWholeNumber } from "../shared/checks";
import { isPlainRecord } from "../shared/json";
import { isConditionGrade } from "./condition";
import { isExtendedKind, isMediaKind } from "./kinds";
import type { CoverSource, MediaTrack, ReleaseCredit, ReleaseFormat, ReleaseIdentifier } from "./record";

export const LONGEST_NAME = 1000;
/**
 * The limit itself is still allowed: 12,000 characters pass and 12,001 don't.
 */
export const LONGEST_TEXT = 12_000;
/**
 * Holds for every list that goes through `isListOf`, whatever its entries are.
 */
export const LONGEST_LIST = 20_000;
/** In characters of its data address. */
export const LONGEST_COVER = 1_500_000;
/**
 * Only for `rows_json` of an archive source; its other texts keep to the shorter limits.
 */
const LONGEST_ARCHIVE_ROWS = 2_000_000;

/** The messages of everything that is wrong with a record, each once; none for a valid one. Never throws. */
export function validateMediaRecord(value: unknown): string[] {
  // Has to come first, because the checks below read fields, which would throw on null or
  // undefined.
  if (!isPlainRecord(value)) return ["Ungültiger Eintrag"];
  // A set keeps the order in which messages were first added and drops repeated ones.
  const messages = new Set<string>();
  const check = (valid: boolean, message: string) => {
    if (!valid) messages.add(message);
  };

  check(isOptionalBoolean(value.location_pending), "Ungültige Standortangabe");
  check(value.quality === undefined || isConditionGrade(value.quality), "Ungültige Qualitätsstufe");
  check(isMediaKind(value.kind), "Medium fehlt");
  check(isFilled(value.id), "Kennung fehlt");
  // An unknown kind is treated like one that isn't extended, so a record with a wrong kind is also
  // told about its missing artist and place.
  if (!isMediaKind(value.kind) || !isExtendedKind(value.kind)) {
    check(isFilled(value.artist), "Interpret fehlt");
    // Only a real true lifts the need for a place. A value such as 1 doesn't, and has already
    // given its own message above.
    check(value.location_pending === true || isFilled(value.shelf), "Fach-Nr. fehlt");
    check(value.location_pending === true || isFilled(value.position), "Medien-Nr. fehlt");
  }
  // These fields have to be there as texts even for extended kinds, though they may be empty.
  check(
    NAMES.every((key) => isText(value[key], LONGEST_NAME)),
    "Ungültiger Eintrag",
  );
  check(isText(value.notes, LONGEST_TEXT), "Ungültiger Eintrag");
  // Null stands for an unknown number, but the field can't be left out: undefined gives the
  // message, as do 1000 and 1.5.
  check(value.discs === null || isWholeNumber(value.discs, 0, 999), "Medienanzahl ungültig");
  check(value.availability === "available" || value.availability === "missing", "Verfügbarkeit ungültig");
  check(
    typeof value.verified === "boolean" &&
      typeof value.location_conflict === "boolean" &&
      isWholeNumber(value.source_row, 0),
    "Ungültiger Eintrag",
  );
  check(isListOf(value.tracks, isValidTrack), "Liedliste ungültig");
  // Without a list there are no ids to compare, so null gives only the message about the list and
  // not a second one about duplicates.
  check(!Array.isArray(value.tracks) || haveDistinctIds(value.tracks), "Doppelte Liedkennung");
  check([value.genres, value.styles, value.labels].every(isOptionalTextList), "Ungültiger Eintrag");
  check(areOptionalTexts(value, TEXTS), "Ungültiger Eintrag");
  check(
    value.discogs_id === undefined || value.discogs_id === null || isWholeNumber(value.discogs_id, 1),
    "Ungültige Discogs-Nummer",
  );
  // Null is refused here, while the number above may be null.
  check(isOptionalOneOf(value.discogs_match, ["reference", "confirmed"]), "Ungültige Discogs-Zuordnung");
  check(
    isOptionalBoolean(value.discogs_manual) && isOptionalBoolean(value.compilation),
    "Ungültiger Eintrag",
  );
  check(isOptionalListOf(value.formats, isValidReleaseFormat), "Ungültige Formatangaben");
  check(isOptionalListOf(value.identifiers, isValidReleaseIdentifier), "Ungültige Kennungen");
  check(isOptionalListOf(value.credits, isValidReleaseCredit), "Ungültige Mitwirkendenangaben");
  check(isOptionalOneOf(value.packaging, ["auto", "album", "box"]), "Ungültige Verpackungsart");
  // The ends are the slowest and the fastest of `tapeSpeeds`, but a value needn't be one of the
  // listed speeds.
  check(
    isOptionalNumber(value.tape_speed, 4.75, 38.1),
    "Bandgeschwindigkeit muss zwischen 4,75 und 38,1 cm/s liegen",
  );
  for (const message of validateRecordExtras(value)) messages.add(message);
  return [...messages];
}

const NAMES = [
  "id",
  "artist",
  "title",
  "shelf",
  "position",
  "year",
  "format",
  "source",
  "source_sheet",
] as const;
/**
 * May be absent, but not null.
 */
const TEXTS = [
  "discogs_year",
  "discogs_country",
  "music_year",
  "released",
  "discogs_notes",
  "series",
  "synced_at",
] as const;

/** The part of `validateMediaRecord` that looks at covers, books, videos, archive proofs and record formats. */
export function validateRecordExtras(record: Record<string, unknown>): string[] {
  const messages: string[] = [];
  // The cover has to be there, as an empty text if there is none. A wrong back cover or source
  // gives the same message as a wrong front cover.
  if (!isValidCoverImage(record.cover) || !areValidOptionalCovers(record)) messages.push("Ungültiges Cover");
  if (record.book !== undefined && !isValidBook(record.book)) messages.push("Ungültige Buchangaben");
  if (record.video !== undefined && !isValidVideo(record.video)) messages.push("Ungültige Videoangaben");
  if (record.archive_source !== undefined && !isValidArchiveSource(record.archive_source)) {
    messages.push("Ungültiger Herkunftsbeleg");
  }
  if (!isOptionalOneOf(record.record_format, ["lp", "single", "maxi", "ep", "other"])) {
    messages.push("Ungültiges Plattenformat");
  }
  return messages;
}

/**
 * Needs title, position and duration, while an id may be absent or empty.
 */
export function isValidTrack(value: unknown): value is MediaTrack {
  return (
    isPlainRecord(value) &&
    isText(value.title, LONGEST_TEXT) &&
    isText(value.position, LONGEST_NAME) &&
    isText(value.duration, LONGEST_NAME) &&
    areOptionalTexts(value, ["artist", "group", "year", "id", "side", "counter"]) &&
    isValidTrackExtras(value)
  );
}

/** The part of `isValidTrack` that looks at video contents, covers and outside sources. */
export function isValidTrackExtras(value: Record<string, unknown>): boolean {
  return (
    areOptionalTexts(value, ["lead_actor", "counter_end", "notes", "genre", "source_id"]) &&
    isOptionalOneOf(value.video_kind, ["film", "clip", "collection", "other"]) &&
    isOptionalBoolean(value.digital_marked) &&
    (value.cover === undefined || isValidCoverImage(value.cover)) &&
    areValidOptionalCovers(value)
  );
}

/** Empty, an https address, or a JPEG, PNG or WebP picture as a base64 data address. */
export function isValidCoverImage(value: unknown): value is string {
  if (!isText(value, LONGEST_COVER)) return false;
  if (value === "" || /^https:\/\//i.test(value)) return true;
  // The lookahead asks for a character after the comma without taking it into the prefix, so the
  // slice below starts exactly at the picture's data.
  const prefix = /^data:image\/(?:jpeg|png|webp);base64,(?=.)/.exec(value)?.[0];
  return prefix !== undefined && !/[^A-Za-z0-9+/=]/.test(value.slice(prefix.length));
}

/**
 * Accepts undefined, so an optional field can be passed in as it is. `release_id` has to be a
 * text: the number 5 is refused.
 */
export function isValidCoverSource(value: unknown): value is CoverSource | undefined {
  return (
    value === undefined ||
    (isPlainRecord(value) &&
      isText(value.provider, LONGEST_TEXT) &&
      isText(value.url, LONGEST_TEXT) &&
      areOptionalTexts(value, ["title", "retrieved_at", "release_id"]))
  );
}

/**
 * A quantity may be a text or a finite number: 2 passes, NaN doesn't.
 */
export function isValidReleaseFormat(value: unknown): value is ReleaseFormat {
  return (
    isPlainRecord(value) &&
    isText(value.name, LONGEST_NAME) &&
    (value.qty === undefined || typeof value.qty === "string" || Number.isFinite(value.qty)) &&
    isOptionalTextList(value.descriptions) &&
    isOptionalText(value.text, LONGEST_TEXT)
  );
}

export function isValidReleaseIdentifier(value: unknown): value is ReleaseIdentifier {
  return (
    isPlainRecord(value) &&
    typeof value.type === "string" &&
    typeof value.value === "string" &&
    isOptionalText(value.description, LONGEST_TEXT)
  );
}

/**
 * The two addresses may be null, unlike the other optional texts, and are therefore checked apart
 * from them.
 */
export function isValidReleaseCredit(value: unknown): value is ReleaseCredit {
  return (
    isPlainRecord(value) &&
    typeof value.name === "string" &&
    areOptionalTexts(value, ["role", "tracks", "anv", "join"]) &&
    [value.resource_url, value.thumbnail_url].every(
      (url) => url === null || isOptionalText(url, LONGEST_TEXT),
    )
  );
}

/**
 * Leaves out the front cover, which a record must have and a track may lack; the callers check it
 * themselves.
 */
function areValidOptionalCovers(value: Record<string, unknown>): boolean {
  return (
    (value.cover_back === undefined || isValidCoverImage(value.cover_back)) &&
    isValidCoverSource(value.cover_source) &&
    isValidCoverSource(value.cover_back_source)
  );
}

function isValidBook(value: unknown): boolean {
  return (
    isPlainRecord(value) &&
    areOptionalTexts(value, BOOK_TEXTS) &&
    isOptionalNumber(value.volume_sort, 0, 1_000_000) &&
    isOptionalOneOf(value.volume_type, ["main", "special", "supplement"])
  );
}

const BOOK_TEXTS = [
  "author",
  "editor",
  "publisher",
  "edition",
  "binding",
  "volume_label",
  "category",
  "condition",
  "isbn",
  "original_title",
] as const;

function isValidVideo(value: unknown): boolean {
  return (
    isPlainRecord(value) &&
    areOptionalTexts(value, ["tape_type", "recording_mode", "origin"]) &&
    isOptionalNumber(value.duration_minutes, 0, 10_000) &&
    isOptionalOneOf(value.contents_state, ["detailed", "not_itemized", "partial"]) &&
    isOptionalOneOf(value.counter_semantics, ["unknown", "counter", "time"]) &&
    isOptionalBoolean(value.assignment_open)
  );
}

/**
 * File, hash, table and ids are all required, though the texts may be empty. The hash has to be in
 * lower case: 32 times "0f" passes, 32 times "0F" doesn't.
 */
function isValidArchiveSource(value: unknown): boolean {
  return (
    isPlainRecord(value) &&
    isText(value.file, LONGEST_TEXT) &&
    isSha256Hex(value.sha256) &&
    isText(value.table, LONGEST_TEXT) &&
    isListOf(value.ids, (id) => isText(id, LONGEST_NAME)) &&
    isOptionalText(value.rows_json, LONGEST_ARCHIVE_ROWS)
  );
}

/**
 * Runs even if some tracks are invalid, so it skips what isn't an object. Empty ids don't count:
 * null, "a", "" and "a" leave two ids but only one distinct, so the answer is false.
 */
function haveDistinctIds(tracks: readonly unknown[]): boolean {
  const ids = tracks.flatMap((track) => (isPlainRecord(track) && track.id ? [track.id] : []));
  return new Set(ids).size === ids.length;
}

/**
 * Spaces alone don't fill a field.
 */
function isFilled(value: unknown): boolean {
  return typeof value === "string" && value.trim() !== "";
}

export function areOptionalTexts(value: Record<string, unknown>, keys: readonly string[]): boolean {
  return keys.every((key) => isOptionalText(value[key], LONGEST_TEXT));
}

export function isOptionalTextList(value: unknown): boolean {
  return isOptionalListOf(value, (text) => isText(text, LONGEST_TEXT));
}

export function isOptionalListOf(value: unknown, isValid: (entry: unknown) => boolean): boolean {
  return value === undefined || isListOf(value, isValid);
}

/**
 * The length is compared first, so the entries of a list that is too long aren't looked at. An
 * empty list passes.
 */
export function isListOf(value: unknown, isValid: (entry: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length <= LONGEST_LIST && value.every(isValid);
}

/**
 * Unlike the other optional checks, this one takes null as absent too.
 */
function isOptionalNumber(value: unknown, least: number, most: number): boolean {
  return value === undefined || value === null || isNumberWithin(value, least, most);
}

/**
 * Compares exactly: "LP" isn't "lp", and null fails unless it is among the choices.
 */
function isOptionalOneOf(value: unknown, choices: readonly unknown[]): boolean {
  return value === undefined || choices.includes(value);
}

function isOptionalBoolean(value: unknown): boolean {
  return value === undefined || typeof value === "boolean";
}
