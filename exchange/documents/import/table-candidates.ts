/** Turns the lines of a table into media. */
import { errorMessage } from "../../../shared/errors";
import type { MediaTrack, ReleaseIdentifier } from "../../../ui/collection/rules/record";
import { tapeSpeeds } from "../../../ui/collection/rules/tape-speeds";
import { isValidTrack } from "../../../ui/collection/rules/validate";
import { type ExportCell, joinBarcodes } from "../export/cells";
import { type AlbumField, LIST_SEPARATOR, RAW_TRACK } from "../export/columns";
import type { WorkbookTable } from "../sheets/workbook-table";
import { type AlbumFields, CONTRARY_LINES, type ImportCandidate } from "./candidate";
import {
  type ColumnMapping,
  type ImportField,
  importFieldNames,
  importLimits,
  isImportField,
  matchImportWord,
  parseImportNumber,
  parseKindName,
} from "./fields";
import { findRawColumns, noArchive, readArchive } from "./line-archive";
import { readTrack } from "./line-track";
import { couldBecome, isCutOff, type SameText, sameTextIn } from "./retyped-cells";
import { sameJson } from "./same-json";
import { lineReader, type TableLine } from "./table-line";

export const TOO_MANY_TRACKS = "Import hat zu viele Titel";

/** A candidate while lines still join it. */
interface Draft extends ImportCandidate {
  album: Record<string, unknown>;
  present: readonly string[];
  tracks?: MediaTrack[];
  errors: string[];
  sourceRows: number[];
  identifiersComplete: boolean;
  others?: AlbumFields[];
  isCutOff?: boolean;
}

/** The fields that describe a track, and the barcode, which becomes an identifier. */
const OTHERS: ReadonlySet<ImportField> = new Set([...importFieldNames.slice(-9), "barcode"] as const);
const albumFields = importFieldNames.filter((field) => !OTHERS.has(field));

/** `isText`: the table comes from a text file, whose cells programs may have retyped. */
export function tableCandidates(
  table: WorkbookTable,
  mapping: ColumnMapping,
  sheetName: string,
  isText: boolean,
): ImportCandidate[] {
  checkMapping(table, mapping);
  const readLine = lineReader(table, mapping, isText);
  const rawColumns = findRawColumns(table.headers);
  const candidates: Draft[] = [];
  /** Those that further lines with the same id join. */
  const open = new Map<string, Draft>();
  /** Those of which nobody has counted the discs. */
  const uncounted: Draft[] = [];
  let tracks = 0;
  for (const [index, row] of table.rows.entries()) {
    const line = readLine(row);
    const id = (line.value("id") ?? "").trim();
    const earlier = id === "" ? undefined : open.get(id);
    const { album, errors } = readAlbum(line.value);
    const archive = line.isOwn ? readArchive(line, rawColumns, album, errors) : noArchive;
    const track = readTrack(line, earlier?.album ?? album);
    if (track && !isValidTrack(track)) errors.push("Ungültige Liedangaben");
    if (track) tracks += 1;
    if (tracks > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);

    const candidate: Draft = {
      key: `${sheetName}:${index + 2}`,
      album,
      present: Object.keys(album),
      ...(track && { tracks: [track as MediaTrack] }),
      errors: [...new Set(errors)],
      sourceRows: [index + 2],
      identifiersComplete: archive.hasIdentifiers,
      ...(line.isRetyped && { isRetyped: true }),
      ...((archive.isCutOff || isCutOff(line.cell(RAW_TRACK) ?? "")) && { isCutOff: true }),
    };
    if (earlier && track) {
      join(earlier, candidate, line.isOwn);
      continue;
    }
    if (line.isOwn && line.value("discs") === "") uncounted.push(candidate);
    candidates.push(candidate);
    if (track && id !== "") open.set(id, candidate);
  }
  // This says nothing about a medium that is there.
  for (const { album } of uncounted) album.discs ??= null;
  return candidates;
}

/** Adds a further line of a medium. */
function join(medium: Draft, line: Draft, isOwn: boolean): void {
  // The program repeats a medium in each of its lines, what is stored of it in only one; people edit and sort them.
  const [whole, part] = line.identifiersComplete ? [line.album, medium.album] : [medium.album, line.album];
  const contrary = Object.entries(part).filter(
    ([field, value]) =>
      Object.hasOwn(whole, field) && !isSameCell(field, whole[field], value, sameTextIn(line)),
  );
  if (isOwn) {
    medium.album = { ...part, ...whole };
    medium.present = [...new Set([...medium.present, ...line.present])];
    medium.identifiersComplete ||= line.identifiersComplete;
    if (contrary.length > 0) {
      medium.others ??= [];
      medium.others.push(Object.fromEntries(contrary));
    }
  } else if (contrary.length > 0) {
    line.errors.push(CONTRARY_LINES);
  }
  medium.tracks?.push(...(line.tracks ?? []));
  medium.sourceRows.push(...line.sourceRows);
  medium.errors = [...new Set([...medium.errors, ...line.errors])];
  if (line.isCutOff) medium.isCutOff = true;
}

/** Only the barcodes among a medium's identifiers are shown in each line. */
function isSameCell(field: string, whole: unknown, part: unknown, isSame: SameText): boolean {
  if (field !== "identifiers") return sameJson(whole, part);
  return isSame(joinBarcodes(whole as ReleaseIdentifier[]), joinBarcodes(part as ReleaseIdentifier[]));
}

function checkMapping({ headers }: WorkbookTable, mapping: ColumnMapping): void {
  const isValid = Object.entries(mapping).every(
    ([field, column]) =>
      isImportField(field) && Number.isInteger(column) && column >= 0 && column < headers.length,
  );
  if (!isValid) throw new Error("Ungültige Spaltenzuordnung");
}

/** What the album cells of an exported table say about a medium. */
export function readAlbumCells(
  cells: Readonly<Record<AlbumField, ExportCell>>,
): Readonly<Record<string, unknown>> {
  return readAlbum((field) => (field in cells ? String(cells[field as AlbumField]) : undefined)).album;
}

function readAlbum(textOf: TableLine["value"]): { album: Record<string, unknown>; errors: string[] } {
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
      // In some countries 19.05 is a day in May.
      return tapeSpeeds.find((speed) => couldBecome(String(speed), text)) ?? parseImportNumber(text, field);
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
