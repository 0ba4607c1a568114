/** Turns the lines of a table into media. */
import { errorMessage } from "../../../shared/errors";
import { isPlainRecord } from "../../../shared/json";
import type { MediaTrack } from "../../../ui/collection/rules/record";
import { isValidTrack } from "../../../ui/collection/rules/validate";
import type { ExportCell } from "../export/cells";
import {
  type AlbumField,
  CSV_MARKER,
  LIST_SEPARATOR,
  RAW_POSITION,
  RAW_PREFIX,
  RAW_SHELF,
  RAW_TRACK,
  RAW_TRACK_ARTIST,
  XLSX_MARKER,
} from "../export/columns";
import type { WorkbookTable } from "../sheets/workbook-table";
import type { ImportCandidate } from "./candidate";
import { editedTrackArtist, withShownAuthor, withShownBarcodes } from "./edited-cells";
import {
  type ColumnMapping,
  type ImportField,
  importFieldNames,
  importLimits,
  isImportField,
  matchImportWord,
  parseImportNumber,
  parseKindName,
  unguardCell,
} from "./fields";
import { emptyFields, isRawField, type RawField, rawFields } from "./raw-fields";
import { parseStrictJson } from "./strict-json";

export const INVALID_TRACKS = "Ungültige Inhaltsdaten";
export const TOO_MANY_TRACKS = "Import hat zu viele Titel";

/** A candidate while lines still join it. */
interface Draft extends ImportCandidate {
  album: Record<string, unknown>;
  tracks?: MediaTrack[];
  errors: string[];
  sourceRows: number[];
}

/** One line, with the meaning of its columns. */
interface Line {
  /** Absent for a field without a column. */
  value(field: ImportField): string | undefined;
  /** A cell by the exact title of its column. */
  cell(header: string): string | undefined;
  /** Written by the program itself. */
  isOwn: boolean;
}

/** The fields that describe a track, and the barcode, which becomes an identifier. */
const OTHERS: ReadonlySet<ImportField> = new Set([...importFieldNames.slice(-9), "barcode"] as const);
const albumFields = importFieldNames.filter((field) => !OTHERS.has(field));

/** `isCsv`: the table's lines may carry the mark of the program's own text files. */
export function tableCandidates(
  table: WorkbookTable,
  mapping: ColumnMapping,
  sheetName: string,
  isCsv: boolean,
): ImportCandidate[] {
  checkMapping(table, mapping);
  const rawColumns = findRawColumns(table.headers);
  const columns = new Map(table.headers.map((header, column) => [header, column] as const).reverse());
  const candidates: Draft[] = [];
  /** Those that further lines with the same id join. */
  const open = new Map<string, Draft>();
  let tracks = 0;
  for (const [index, row] of table.rows.entries()) {
    const line = readLine(row, columns, mapping, isCsv);
    const id = (line.value("id") ?? "").trim();
    const earlier = id === "" ? undefined : open.get(id);
    const { album, errors } = readAlbum(line.value);
    if (line.isOwn) readRaw(line, rawColumns, album, errors, earlier !== undefined);
    const track = readTrack(line, earlier?.album ?? album);
    if (track && !isValidTrack(track)) errors.push("Ungültige Liedangaben");
    if (track) tracks += 1;
    if (tracks > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);

    const number = index + 2;
    if (earlier && track) {
      // The complete identifiers stand in a medium's first line, the barcode in each.
      const isPartial = line.isOwn && line.cell("KF-identifiers") === "";
      if (differs(earlier.album, album, isPartial))
        errors.push("Widersprüchliche Zeilen derselben internen Kennung");
      earlier.tracks?.push(track as MediaTrack);
      earlier.sourceRows.push(number);
      for (const error of errors) if (!earlier.errors.includes(error)) earlier.errors.push(error);
      continue;
    }
    const candidate: Draft = {
      key: `${sheetName}:${number}`,
      album,
      present: Object.keys(album),
      ...(track && { tracks: [track as MediaTrack] }),
      errors: [...new Set(errors)],
      sourceRows: [number],
      identifiersComplete: line.isOwn && rawColumns.has("identifiers"),
    };
    candidates.push(candidate);
    if (track && id !== "") open.set(id, candidate);
  }
  return candidates;
}

function checkMapping({ headers }: WorkbookTable, mapping: ColumnMapping): void {
  const isValid = Object.entries(mapping).every(
    ([field, column]) =>
      isImportField(field) && Number.isInteger(column) && column >= 0 && column < headers.length,
  );
  if (!isValid) throw new Error("Ungültige Spaltenzuordnung");
}

function findRawColumns(headers: readonly string[]): ReadonlySet<RawField> {
  const columns = headers.filter(
    (header) => header.startsWith(RAW_PREFIX) && header !== RAW_SHELF && header !== RAW_POSITION,
  );
  return new Set(columns.map((header) => header.slice(RAW_PREFIX.length)).filter(isRawField));
}

function readLine(
  row: readonly string[],
  columns: ReadonlyMap<string, number>,
  mapping: ColumnMapping,
  isCsv: boolean,
): Line {
  const isMarked = isCsv && row[columns.get(CSV_MARKER) ?? -1] === "1";
  const at = (column: number | undefined) =>
    column === undefined ? undefined : unguardCell(row[column] ?? "", isMarked);
  return {
    value: (field) => at(mapping[field]),
    cell: (header) => at(columns.get(header)),
    isOwn: isMarked || columns.has(XLSX_MARKER),
  };
}

/** What the album cells of an exported table say about a medium. */
export function readAlbumCells(
  cells: Readonly<Record<AlbumField, ExportCell>>,
): Readonly<Record<string, unknown>> {
  return readAlbum((field) => (field in cells ? String(cells[field as AlbumField]) : undefined)).album;
}

function readAlbum(textOf: Line["value"]): { album: Record<string, unknown>; errors: string[] } {
  const album: Record<string, unknown> = {};
  const errors: string[] = [];
  for (const field of albumFields) {
    const text = textOf(field);
    if (!text) continue;
    try {
      const value = readField(field, text);
      if (value !== undefined) album[field] = value;
    } catch (error) {
      errors.push(errorMessage(error));
    }
  }
  const barcodes = textOf("barcode");
  if (barcodes) album.identifiers = splitList(barcodes).map((value) => ({ type: "Barcode", value }));
  return { album, errors };
}

function splitList(text: string): string[] {
  return text.split(LIST_SEPARATOR).filter((entry) => entry !== "");
}

/** What a cell says about the medium; nothing for a word that is only meant for people. */
function readField(field: ImportField, text: string): unknown {
  switch (field) {
    case "kind":
      return found(parseKindName(text), "Unbekannte Medienart");
    case "discs":
    case "discogs_id": {
      const number = parseImportNumber(text, field);
      if (!Number.isSafeInteger(number)) throw new Error("Ungültige Ganzzahl");
      return number;
    }
    case "tape_speed":
      return parseImportNumber(text, field);
    case "genres":
    case "styles":
    case "labels":
      return splitList(text);
    case "availability":
      return found(matchImportWord(text, ["available", "missing"]), "Ungültige Verfügbarkeit");
    case "discogs_match":
      return found(matchImportWord(text, ["reference", "confirmed"]), "Ungültige Discogs-Zuordnung");
    case "packaging":
      return ["auto", "album", "box"].includes(text) ? text : undefined;
    default:
      return text;
  }
}

function found<Value>(value: Value | undefined, message: string): Value {
  if (value === undefined) throw new Error(message);
  return value;
}

/** Adds what is stored beside the cells that are shown. */
function readRaw(
  line: Line,
  fields: ReadonlySet<RawField>,
  album: Record<string, unknown>,
  errors: string[],
  isFurther: boolean,
): void {
  for (const field of fields) {
    const text = line.cell(RAW_PREFIX + field) ?? "";
    if (text === "" && (isFurther || !emptyFields.has(field))) continue;
    const isShown = Object.hasOwn(album, field);
    if (isShown && field !== "identifiers") continue;
    try {
      const stored = rawFields[field](text, field);
      album[field] = isShown ? withShownBarcodes(stored, album[field]) : stored;
    } catch (error) {
      errors.push(errorMessage(error));
    }
  }
  if (album.book) album.book = withShownAuthor(album);
}

/** The track of the line, if it has one; not yet checked. */
function readTrack(line: Line, album: Record<string, unknown>): object | undefined {
  const title = line.value("trackTitle") ?? "";
  const raw = line.isOwn ? line.cell(RAW_TRACK) : undefined;
  if (title === "" && !raw) return undefined;
  const base = raw ? parseStrictJson(raw) : {};
  if (!isPlainRecord(base)) throw new Error(INVALID_TRACKS);
  const shownArtist = line.value("trackArtist");
  const storedArtist = line.isOwn ? line.cell(RAW_TRACK_ARTIST) : undefined;
  const optional = {
    artist:
      storedArtist === undefined ? shownArtist : editedTrackArtist(album, base, storedArtist, shownArtist),
    group: line.value("group"),
    side: line.value("side"),
    counter: line.value("counter"),
    year: line.value("trackYear"),
    id: line.value("trackId"),
  };
  return {
    ...base,
    title,
    position: line.value("trackPosition") ?? "",
    duration: line.value("duration") ?? "",
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value)),
  };
}

function differs(
  first: Record<string, unknown>,
  further: Record<string, unknown>,
  isPartial: boolean,
): boolean {
  return Object.entries(further).some(
    ([field, value]) =>
      Object.hasOwn(first, field) &&
      !(isPartial && field === "identifiers") &&
      JSON.stringify(first[field]) !== JSON.stringify(value),
  );
}
