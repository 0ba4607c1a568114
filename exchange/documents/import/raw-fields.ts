/** Fields that the program's own files also hold as they are stored, and how each is read. */
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { parseImportNumber } from "./fields";
import { parseStrictJson } from "./strict-json";

type ReadRaw = (text: string, field: string) => unknown;

function readFlag(text: string): boolean {
  if (text !== "true" && text !== "false") throw new Error("Ungültiger Wahrheitswert");
  return text === "true";
}

const readJson: ReadRaw = (text) => parseStrictJson(text);
const readText: ReadRaw = (text) => text;

export const rawFields = {
  cover_back_source: readJson,
  book: readJson,
  video: readJson,
  cover_source: readJson,
  archive_source: readJson,
  formats: readJson,
  identifiers: readJson,
  credits: readJson,
  source_row: parseImportNumber,
  version: parseImportNumber,
  location_pending: readFlag,
  verified: readFlag,
  discogs_manual: readFlag,
  compilation: readFlag,
  cover_back: readText,
  record_format: readText,
  quality: readText,
  format: readText,
  source: readText,
  source_sheet: readText,
  cover: readText,
  discogs_notes: readText,
  synced_at: readText,
  year: readText,
  packaging: readText,
  discogs_match: readText,
} as const satisfies Partial<Record<keyof MediaRecord, ReadRaw>>;

export type RawField = keyof typeof rawFields;

export function isRawField(name: string): name is RawField {
  return Object.hasOwn(rawFields, name);
}

/** An empty cell means an empty text here, and elsewhere that nothing is known. */
export const emptyFields: ReadonlySet<string> = new Set<RawField>([
  "format",
  "source",
  "source_sheet",
  "year",
]);
