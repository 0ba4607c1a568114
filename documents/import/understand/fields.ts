/** What the import understands: names of columns, words and numbers in all languages. */

import { createRecord, type MediaRecord } from "../../../records/record";
import { albumColumns, trackColumns } from "../../../texts/export-columns";
import { exportWords, packagingWords } from "../../../texts/export-words";
import {
  type AlbumField,
  albumFieldIds,
  RAW_POSITION,
  RAW_SHELF,
  type TrackField,
  trackFieldIds,
} from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import { familiarColumns, headingKey } from "./headings";

export { parseKindName } from "./kind-words";

/** Each column of an exported table but the two that are worked out. */
export type ImportField = Exclude<AlbumField | TrackField, "yearSource" | "trackDisc">;

/** In the order in which a person maps them to columns: first what most lists have. */
export const importFieldNames: readonly ImportField[] = [
  ...new Set(["quality", "id", "kind", "artist", "title", ...albumFieldIds, ...trackFieldIds] as const),
].filter((field) => field !== "yearSource" && field !== "trackDisc");

/** They describe a song, and say nothing of a medium that has none. */
export const songFields: ReadonlySet<ImportField> = new Set(importFieldNames.slice(-9));

export function isImportField(name: string): name is ImportField {
  return (importFieldNames as readonly string[]).includes(name);
}

/** The column of a table, from 0, that fills a field; others aren't read. */
export type ColumnMapping = Partial<Record<ImportField, number>>;

/** The same for all ways to write a title. */
export function normalizeHeaderText(text: string): string {
  return text
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[\p{P}\p{Z}\s]/gu, "");
}

/** What people call columns in lists of their own. */
const aliases: Partial<Record<ImportField, readonly string[]>> = {
  kind: ["Format"],
  artist: ["Interpret", "Artist"],
  title: ["Titel", "Title"],
  shelf: ["Regalfach", "Fach", "Fachnummer", RAW_SHELF],
  position: ["Platz", "Platznummer", "Mediennummer", "Laufnummer", RAW_POSITION],
  barcode: ["EAN", "Barcode"],
  trackPosition: ["Track"],
};

const exportTitles = new Map([...albumColumns, ...trackColumns]);

/** The field that a column of this normalised title fills. */
export const importHeaderMap: ReadonlyMap<string, ImportField> = new Map(
  importFieldNames.flatMap((field) =>
    [field, ...(aliases[field] ?? []), ...(exportTitles.get(field) ?? [])].map(
      (title) => [normalizeHeaderText(title), field] as const,
    ),
  ),
);

/** The same titles as people write them who leave out the accents. */
const plainTitles: ReadonlyMap<string, ImportField> = new Map(
  [...importHeaderMap].map(([title, field]) => [headingKey(title), field]),
);

export function defaultColumnMapping({ headers }: Pick<WorkbookTable, "headers">): ColumnMapping {
  const mapping: ColumnMapping = {};
  for (const [column, header] of headers.entries()) {
    const field = plainTitles.get(headingKey(header));
    if (field) mapping[field] ??= column;
  }
  // The program's own files hold places twice, and only here as they are stored.
  if (headers.includes(RAW_SHELF)) mapping.shelf = headers.indexOf(RAW_SHELF);
  if (headers.includes(RAW_POSITION)) mapping.position = headers.indexOf(RAW_POSITION);
  return isOwnTable(headers) ? mapping : familiarColumns(headers, mapping);
}

/** Whether the program itself wrote the table: some of its columns are for nobody else. */
export function isOwnTable(headers: readonly string[]): boolean {
  return headers.some((header) => /^KF[- ]|^Klangfach(?:CSV|XLSX)1$/.test(header));
}

/** By the coded value: itself and its words in every language, all normalised. */
const wordsOf: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  [...exportWords, ...packagingWords].map(([value, words]) => [
    value,
    new Set([value, ...words].map(normalizeHeaderText)),
  ]),
);

/** The first of the values that the text is a word for. */
export function matchImportWord<Value extends string>(
  text: string,
  values: readonly Value[],
): Value | undefined {
  const word = normalizeHeaderText(text);
  return values.find((value) => wordsOf.get(value)?.has(word));
}

export function parseImportNumber(text: string, field: string): number {
  const number = text.trim().replace(",", ".");
  if (!/^[+-]?(?:\d+\.?\d*|\.\d+)$/.test(number) || !Number.isFinite(Number(number))) {
    throw new Error(`Ungültige Zahl: ${field}`);
  }
  return Number(number);
}

/** Takes away the apostrophe that the export put in front of what looks like a formula. */
export function unguardCell(text: string, isOwn: boolean): string {
  return isOwn && /^'(?:'|[\s\0-\x1f]*[=+@-])/.test(text) ? text.slice(1) : text;
}

/** Unlike a medium that somebody enters by hand, nobody has looked at it yet, nor graded it. */
export function importRecordDefaults(id: string): MediaRecord {
  const { quality, ...record } = createRecord();
  return { ...record, id, verified: false, source: "Import" };
}

/** The same for two media that claim one place. */
export function importLocationKey({
  kind,
  shelf,
  position,
}: Pick<MediaRecord, "kind" | "shelf" | "position">): string {
  const bare = (text: string) => text.trim().replace(/^0+(?=\d)/, "");
  return `${kind}|${bare(shelf)}|${bare(position)}`;
}

export const importLimits = {
  /** In the file, and in the collection. */
  media: 100_000,
  tracks: 250_000,
} as const;
