/** Fields that the program's own files also hold as they are stored, and how each is read. */
import type { MediaRecord } from "../../../records/record";
import { parseStrictJson } from "../read/strict-json";
import { parseImportNumber } from "./fields";
import { isCutOff, readTruth } from "./retyped-cells";

type ReadRaw = (text: string, field: string) => unknown;

function readFlag(text: string): boolean {
  const flag = readTruth(text);
  if (flag === undefined) throw new Error("Ungültiger Wahrheitswert");
  return flag;
}

const readJson: ReadRaw = (text) => parseStrictJson(text);
const readText: ReadRaw = (text) => text;

/** Half a picture is none. */
function readCover(text: string): string {
  if (isCutOff(text)) throw new Error("Ungültiges Cover");
  return text;
}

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
  cover_back: readCover,
  record_format: readText,
  quality: readText,
  format: readText,
  source: readText,
  source_sheet: readText,
  cover: readCover,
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
