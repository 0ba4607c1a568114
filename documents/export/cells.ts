/** What stands in the cells of an exported medium: words for people, and raw values for the way back. */
import { normalizeCondition } from "../../records/condition";
import {
  discNumberOfTrack,
  displayTitle,
  fourDigitYear,
  musicYear,
  recordArtist,
  seriesName,
  trackArtist,
} from "../../records/display";
import { kindLabel } from "../../records/kinds";
import type { MediaRecord, MediaTrack, ReleaseIdentifier } from "../../records/record";
import { isSuspectedBox, packagingInfo } from "../../records/statistics";
import { exportWords, packagingWords } from "../../texts/export-words";
import { keyedText } from "../../texts/read";
import { type AlbumField, LIST_SEPARATOR, type TrackField } from "./columns";

export type ExportCell = string | number;

/** An entry that no cell of a spreadsheet can hold. */
export const LONGEST_CELL = 32_767;

/** One cell for each album column, in their order. */
export function exportRecordCells(record: MediaRecord, language: string): Record<AlbumField, ExportCell> {
  const word = (key: string | undefined) => (key ? keyedText(exportWords, language, key) : "");
  return {
    shelf: record.shelf,
    position: record.position,
    kind: kindLabel(record),
    artist: recordArtist(record),
    title: displayTitle(record),
    year: record.year,
    discs: packagingInfo(record).count ?? "",
    id: record.id,
    music_year: musicYear(record),
    discogs_year: fourDigitYear(record.discogs_year),
    released: record.released ?? "",
    genres: joinList(record.genres),
    styles: joinList(record.styles),
    labels: joinList(record.labels),
    discogs_country: record.discogs_country ?? "",
    barcode: joinBarcodes(record.identifiers),
    discogs_id: record.discogs_id ?? "",
    discogs_match: word(record.discogs_match),
    availability: word(record.availability),
    notes: record.notes,
    series: seriesName(record),
    packaging: packagingWord(record, language),
    tape_speed: record.kind === "TB" ? (record.tape_speed ?? "") : "",
    yearSource: record.year.trim() === "" ? "" : keyedText(packagingWords, language, "collection"),
    quality: normalizeCondition(record.quality),
  };
}

/** One cell for each track column, in their order. */
export function exportTrackCells(record: MediaRecord, track: MediaTrack): Record<TrackField, string> {
  return {
    trackPosition: track.position,
    trackDisc: discNumberOfTrack(record, track),
    trackTitle: track.title,
    trackArtist: trackArtist(record, track),
    duration: track.duration,
    group: track.group ?? "",
    side: track.side ?? "",
    counter: track.counter ?? "",
    trackYear: track.year ?? "",
    trackId: track.id ?? "",
  };
}

function joinList(entries: readonly string[] | undefined): string {
  return entries?.join(LIST_SEPARATOR) ?? "";
}

/** Whether an identifier is the number under the bars of a package. */
export function isBarcode({ type }: { type: string }): boolean {
  return /barcode|ean|upc/i.test(type);
}

export function joinBarcodes(identifiers: readonly ReleaseIdentifier[] = []): string {
  const codes = identifiers.filter(isBarcode).map(({ value }) => value);
  return joinList(codes.filter((code) => code !== ""));
}

export function packagingWord(record: MediaRecord, language: string): string {
  return keyedText(
    packagingWords,
    language,
    isSuspectedBox(record) ? "suspected" : packagingInfo(record).kindLabel,
  );
}

/** Numbers of one digit get a second one, so that spreadsheets sort them as texts; "0" stays. */
export function padLocation(value: string): string {
  const digits = value.trim();
  if (!/^\d+$/.test(digits)) return value;
  const number = digits.replace(/^0+(?=\d)/, "");
  return number === "0" ? number : number.padStart(2, "0");
}

/** Fields that are also written as they are stored. */
export const archiveColumns = [
  "cover_back",
  "cover_back_source",
  "record_format",
  "book",
  "video",
  "cover_source",
  "archive_source",
  "location_pending",
  "quality",
  "format",
  "source",
  "source_sheet",
  "source_row",
  "verified",
  "version",
  "cover",
  "discogs_manual",
  "discogs_notes",
  "synced_at",
  "compilation",
  "formats",
  "identifiers",
  "credits",
] as const satisfies readonly (keyof MediaRecord)[];

/** What a release says at length: some name hundreds of people. */
export const releaseLists = ["formats", "identifiers", "credits"] as const satisfies readonly ArchiveField[];

type ArchiveField = (typeof archiveColumns)[number];

const longFields: ReadonlySet<ArchiveField> = new Set(["cover", "cover_back", ...releaseLists]);

/** In a workbook long covers and lists are left to its data sheet. */
export function archiveCells(record: MediaRecord, forWorkbook: boolean): string[] {
  return archiveColumns.map((field) => {
    const text = rawText(record[field]);
    return forWorkbook && longFields.has(field) && text.length > LONGEST_CELL ? "" : text;
  });
}

export function rawText(value: unknown): string {
  if (value === undefined || value === null) return "";
  return typeof value === "object" ? JSON.stringify(value) : String(value);
}
