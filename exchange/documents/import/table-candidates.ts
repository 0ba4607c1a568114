/** Turns the lines of a table into media. */
import type { MediaTrack, ReleaseIdentifier } from "../../../ui/collection/rules/record";
import { isValidTrack } from "../../../ui/collection/rules/validate";
import { joinBarcodes } from "../export/cells";
import { RAW_TRACK } from "../export/columns";
import type { WorkbookTable } from "../sheets/workbook-table";
import { readAlbum } from "./album-cells";
import { type AlbumFields, CONTRARY_LINES, type ImportCandidate } from "./candidate";
import { type ColumnMapping, importLimits, isImportField, isOwnTable } from "./fields";
import { readForeignAlbum } from "./foreign-cells";
import { findRawColumns, noArchive, readArchive } from "./line-archive";
import { readTrack } from "./line-track";
import { isCutOff, type SameText, sameTextIn } from "./retyped-cells";
import { sameJson } from "./same-json";
import { lineReader } from "./table-line";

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
  const isForeign = !isOwnTable(table.headers);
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
    const { album, errors, unread } = isForeign ? readForeignAlbum(line.value) : readAlbum(line.value);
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
      ...(isForeign && { isForeign }),
      ...(unread.length > 0 && { unread }),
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
