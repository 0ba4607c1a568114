/** What somebody has changed in those cells of the program's tables that hold no more than words for people. */

import type { MediaRecord, MediaTrack, Packaging } from "../../../records/record";
import { packagingInfo } from "../../../records/statistics";
import { sameValue } from "../../../shared/json";
import { LANGUAGES } from "../../../shared/languages";
import { packagingWords } from "../../../texts/export-words";
import { keyedText } from "../../../texts/read";
import { packagingWord } from "../../export/cells";
import { bookColumns, cassetteColumns } from "../../export/detail-sheets";
import { CLEARED, type ImportCandidate, UNEVEN } from "../candidate";
import { namedColumns } from "../join/track-origins";
import { albumFields } from "../understand/album-cells";
import { type ImportField, importRecordDefaults } from "../understand/fields";
import { isRawField } from "../understand/raw-fields";
import type { TableLine } from "../understand/table-line";
import { bookParts, exportedCells } from "./exported-fields";

/** Whoever takes the id from a line has written another medium. */
const clearable = [...albumFields, "barcode" as const].filter((field) => field !== "id");

/** Most lines of a table have the same empty cells: they share one list. */
export function emptyCellReader(): (line: TableLine) => readonly ImportField[] {
  const lists = new Map<string, readonly ImportField[]>();
  return (line) => {
    const empty = clearable.filter(line.isEmpty);
    const key = empty.join();
    const known = lists.get(key) ?? empty;
    lists.set(key, known);
    return known;
  };
}

/** The words for the packaging that the program can't have worked out from what else the file says. */
export function writtenPackaging(candidate: ImportCandidate): readonly string[] {
  const { album, tracks = [], packagingWords: words = [], identifiersComplete } = candidate;
  if (words.length === 0 || !identifiersComplete) return [];
  const medium: MediaRecord = { ...importRecordDefaults(""), ...album, tracks: [...tracks] };
  return words.filter((word) => !isWorkedOut(medium, word));
}

/** Which packaging somebody has written in place of the word that the program had worked out. */
export function editedPackaging(
  { packagingWords: words = [] }: ImportCandidate,
  target: MediaRecord | undefined,
): Packaging | "unknown" | undefined {
  const edited = new Set(
    // What it was worked out from may be edited as well.
    words.map((word) =>
      target && isWorkedOut(target, word) ? (target.packaging ?? "auto") : readPackaging(word),
    ),
  );
  return edited.size > 1 ? "unknown" : [...edited][0];
}

function isWorkedOut(medium: MediaRecord, word: string): boolean {
  if (LANGUAGES.some((language) => packagingWord(medium, language) === word)) return true;
  // How many discs an album has stands in a cell of its own.
  return readPackaging(word) === "album" && packagingInfo(medium).kindLabel !== "Box";
}

function readPackaging(word: string): Packaging | "unknown" {
  const says = (key: string) =>
    LANGUAGES.some((language) => keyedText(packagingWords, language, key) === word);
  if (says("Box")) return "box";
  return ["Einzelalbum", "Doppelalbum", "Mehrfachalbum"].some(says) ? "album" : "unknown";
}

/** Whether the medium is still the one that the program wrote into the file, as far as one can tell. */
export function isOfToday(target: MediaRecord, candidate: ImportCandidate): boolean {
  return knowsRelease(target, candidate) && candidate.album.version === target.version;
}

/** Whether no release was compared since the file was written. */
function knowsRelease({ synced_at }: MediaRecord, { album, identifiersComplete }: ImportCandidate): boolean {
  return identifiersComplete && album.synced_at === synced_at;
}

/**
 * The messages for cells that are empty, where the medium has something to say. An old table just doesn't know it yet, if a
 * release was compared since.
 */
export function clearedCells(target: MediaRecord, candidate: ImportCandidate): string[] {
  const { emptied = [] } = candidate;
  if (emptied.length === 0 || !knowsRelease(target, candidate)) return [];
  return filledColumns(target, emptied).map((column) => CLEARED + column);
}

/** The same for a medium that isn't there any more: another line, or what is stored beside the cells, still says it. */
export function keptCells(record: MediaRecord, candidate: ImportCandidate): string[] {
  const { emptied = [], others = [], sourceRows } = candidate;
  const details: Readonly<Record<string, unknown>> = { ...record.video, ...record.book };
  const fieldOf = (column: string) => (column === "barcode" ? "identifiers" : column);
  const kept = emptied.filter(
    (column) =>
      // A new medium without a kind is asked for it.
      (column !== "kind" || candidate.album.kind) &&
      (record[fieldOf(column) as keyof MediaRecord] || details[bookParts.get(column) ?? column]),
  );
  if (kept.length === 0) return [];
  // Somebody may as well have written it into only one of several lines.
  const isUneven = (column: string) => {
    const field = fieldOf(column);
    const isPlace = field === "shelf" || field === "position";
    return (
      sourceRows.length > 1 &&
      !isPlace &&
      (!isRawField(field) || others.some((other) => Object.hasOwn(other, field)))
    );
  };
  return filledColumns(record, kept).map((column) => (isUneven(column) ? UNEVEN : CLEARED) + column);
}

/** Where the data sheet still knows them. */
export function keptSongCells(tracks: readonly MediaTrack[], { origins = [] }: ImportCandidate): string[] {
  return tracks.flatMap((track, index) =>
    (origins[index]?.emptied ?? []).flatMap((field) => (track[field] ? CLEARED + namedColumns[field] : [])),
  );
}

function filledColumns(medium: MediaRecord, columns: readonly string[]): string[] {
  const cells: Readonly<Record<string, unknown>> = exportedCells(medium);
  const details: Readonly<Record<string, unknown>> = { ...medium.video, ...medium.book };
  return columns.flatMap((column) => {
    if (Object.hasOwn(cells, column)) return cells[column] === "" ? [] : column;
    return details[column] ? (detailTitles[column] ?? []) : [];
  });
}

/** The column that shows a field. */
export const columnOf = (field: string) => (field === "identifiers" ? "barcode" : field);

/** The titles of the details of books and video cassettes, by which messages name them. */
export const detailTitles: Readonly<Record<string, string>> = { ...cassetteColumns, ...bookColumns };

/** Those that a table shows, and in which two books or cassettes differ. */
export function differingDetails(one: object = {}, other: object = {}): string[] {
  const [before, after] = [one, other] as Record<string, unknown>[];
  return Object.keys({ ...before, ...after }).filter(
    (detail) => Object.hasOwn(detailTitles, detail) && !sameValue(before?.[detail], after?.[detail]),
  );
}

/** The fields in which a file says otherwise than the medium, with the details of books and video cassettes one by one. */
export function differingColumns(target: MediaRecord, field: string, value: unknown): readonly string[] {
  if (field !== "book" && field !== "video") return [field];
  const details = differingDetails(target[field], value as object);
  return details.length > 0 ? details.flatMap((detail) => detailTitles[detail] ?? []) : [field];
}
