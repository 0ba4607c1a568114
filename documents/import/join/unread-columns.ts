/** Names the columns of the program's own tables that nothing takes in: those that somebody has added or filled in vain. */
import { albumColumns, trackColumns } from "../../../texts/export-columns";
import { CSV_MARKER, RAW_TRACK, XLSX_MARKER } from "../../export/columns";
import {
  BOOK_ID,
  bookColumns,
  CASSETTE_ID,
  cassetteColumns,
  contentColumns,
} from "../../export/detail-sheets";
import type { WorkbookTable } from "../../sheets/workbook-table";
import {
  type ColumnMapping,
  defaultColumnMapping,
  isOwnTable,
  matchImportWord,
  normalizeHeaderText,
  parseKindName,
} from "../understand/fields";
import { isPlaceTitle, placeFields } from "../understand/table-line";
import { findFields } from "./detail-sheets";
import { nameAll } from "./unread-lines";

const WITHOUT_IDS =
  "Ohne die Spalte „Kennung“ gilt jedes Medium dieser Tabelle als neu. Lass sie stehen, wenn du eine exportierte Tabelle änderst.";

/** Somebody has taken out the column by which exported media are found again. */
export function adviceForIds({ headers }: WorkbookTable, { id }: ColumnMapping): string[] {
  const isExported = headers.includes(CSV_MARKER) || headers.includes(XLSX_MARKER);
  return isExported && id === undefined ? [WITHOUT_IDS] : [];
}

/** The sheets for books and for video cassettes that have lost the column with the ids, and what it is called. */
export function findSheetsWithoutIds(tables: readonly WorkbookTable[]): ReadonlyMap<WorkbookTable, string> {
  const isExported = tables.some(({ headers }) => headers.includes(XLSX_MARKER));
  const sheets = tables.filter(
    (table) => isExported && !isOwnTable(table.headers) && defaultColumnMapping(table).id === undefined,
  );
  return new Map(
    sheets.flatMap((table) => {
      const kind = parseKindName(table.name);
      return kind === "Buch" || kind === "VC" ? [[table, kind === "VC" ? CASSETTE_ID : BOOK_ID]] : [];
    }),
  );
}

/** Ends in the column, and the name of the sheet. */
const SHEET_WITHOUT_IDS = "Ohne diese Spalte wird von ihrem Blatt nichts übernommen: ";

export function nameSheetsWithoutIds(sheets: ReadonlyMap<WorkbookTable, string>): string[] {
  const names = [...sheets].map(([{ name }, column]) => `„${column}“ (${name})`);
  return names.length > 0 ? [SHEET_WITHOUT_IDS + names.join(", ")] : [];
}

export function nameUnreadColumns(
  tables: readonly WorkbookTable[],
  mappingOf: (table: WorkbookTable) => ColumnMapping = defaultColumnMapping,
): string[] {
  const unread = new Set(tables.flatMap((table) => findUnread(table, mappingOf(table))));
  return nameAll("Nicht übernommene Spalten: ", [...unread]);
}

/** The program works out what stands in these, from the number of the song or always the same. */
const workedOut = [trackColumns.get("trackDisc"), albumColumns.get("yearSource")]
  .flatMap((titles) => titles ?? [])
  .map(normalizeHeaderText);

function findUnread({ headers, rows }: WorkbookTable, mapping: ColumnMapping): string[] {
  const isOfDetails = headers.includes(BOOK_ID) || headers.includes(CASSETTE_ID);
  const details = [bookColumns, cassetteColumns, contentColumns].map((titles) => findFields(headers, titles));
  const isRead = (header: string, column: number) =>
    isOfDetails
      ? details.some((fields) => fields[column])
      : Object.values(mapping).includes(column) || placeFields.some((field) => isPlaceTitle(header, field));
  const isWorkedOut = (row: readonly string[], text: string) => {
    // Somebody may have given the song another number since.
    const written = /"position":"[^"]*/.exec(row[headers.indexOf(RAW_TRACK)] ?? "");
    const numbers: readonly string[] =
      `${row[mapping.trackPosition ?? -1]} ${written}`.match(/[1-9]\d*/g) ?? [];
    return numbers.includes(text) || matchImportWord(text, ["collection"]) !== undefined;
  };
  return headers.filter((header, column) => {
    if (header.trim() === "" || isOwnTable([header]) || isRead(header, column)) return false;
    const mayBeWorkedOut = workedOut.includes(normalizeHeaderText(header));
    return rows.some((row) => {
      const text = row[column]?.trim();
      return text && !(mayBeWorkedOut && isWorkedOut(row, text));
    });
  });
}
