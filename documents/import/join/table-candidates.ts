/** Turns the lines of a table into media: first it finds those that belong together, then it reads what they say. */
import { CSV_MARKER, RAW_POSITION, RAW_SHELF, RAW_TRACK, XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { ImportCandidate } from "../candidate";
import { type ColumnMapping, importLimits, isImportField, isOwnTable } from "../understand/fields";
import { archiveOf, findRawFields } from "../understand/stored-fields";
import { lineReader } from "../understand/table-line";
import { type JoinedLines, joinLines, type Line, placeOf } from "./join-lines";
import { readMedium, type TableContext } from "./read-medium";

export function tableCandidates(
  table: WorkbookTable,
  mapping: ColumnMapping,
  sheetName: string,
): ImportCandidate[] {
  const { media, context } = joinTable(table, mapping, sheetName);
  return withEdits(media.map((medium) => readMedium(medium, context)));
}

interface JoinedTable {
  media: readonly JoinedLines[];
  context: TableContext;
}

export function joinTable(table: WorkbookTable, mapping: ColumnMapping, sheetName: string): JoinedTable {
  checkMapping(table, mapping);
  const { headers } = table;
  const { lines, texts } = readLines(table, mapping);
  if (lines.filter(({ hasSong }) => hasSong).length > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);
  const isOfProgram = headers.includes(CSV_MARKER) || headers.includes(XLSX_MARKER);
  const context: TableContext = {
    sheetName,
    texts,
    rawFields: findRawFields(headers),
    isForeign: !isOwnTable(headers),
    hasStoredSongs: headers.includes(CSV_MARKER) && headers.includes(RAW_TRACK),
  };
  return { media: joinLines(lines, isOfProgram), context };
}

/** Who has edited one medium goes on with a list of his own, and means no more than his edits. */
export function withEdits(media: ImportCandidate[]): ImportCandidate[] {
  return media.some(({ isOfEditedFile }) => isOfEditedFile)
    ? media.map((medium) => ({ ...medium, isOfEditedFile: true }))
    : media;
}

export const TOO_MANY_TRACKS = "Import hat zu viele Titel";

export function readLines(table: WorkbookTable, mapping: ColumnMapping, isOwn?: boolean) {
  const { texts, readLine } = lineReader(table, mapping, isOwn);
  const rawFields = findRawFields(table.headers);
  const lines = table.rows.map((row, index): Line => {
    const cells = readLine(row);
    const { value, cell, isOwn } = cells;
    const rawSong = (isOwn && cell(RAW_TRACK)) || "";
    return {
      row: index + 2,
      texts: row,
      cells,
      id: (value("id") ?? "").trim(),
      place: placeOf({ shelf: value("shelf"), position: value("position") }),
      title: value("title") ?? "",
      home: placeOf({ shelf: cell(RAW_SHELF), position: cell(RAW_POSITION) }),
      archive: archiveOf(cells, rawFields),
      rawSong,
      // Whoever empties the title in a line of the program still means its song.
      hasSong: Boolean(rawSong || value("trackTitle") || (isOwn && value("trackPosition"))),
    };
  });
  return { lines, texts };
}

function checkMapping({ headers }: WorkbookTable, mapping: ColumnMapping): void {
  const isValid = Object.entries(mapping).every(
    ([field, column]) =>
      isImportField(field) && Number.isInteger(column) && column >= 0 && column < headers.length,
  );
  if (!isValid) throw new Error("Ungültige Spaltenzuordnung");
}
