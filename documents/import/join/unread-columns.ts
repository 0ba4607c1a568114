/** Names the columns of the program's own tables that nothing takes in: those that somebody has added or filled in vain. */
import { LANGUAGES } from "../../../shared/languages";
import { albumColumns, trackColumns } from "../../../texts/export-columns";
import { packagingWords } from "../../../texts/export-words";
import { keyedText } from "../../../texts/read";
import { translateChain } from "../../../texts/translate";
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
  normalizeHeaderText,
} from "../understand/fields";
import { isPlaceTitle } from "../understand/table-line";

const WITHOUT_IDS =
  "Ohne die Spalte „Kennung“ gilt jedes Medium dieser Tabelle als neu. Lass sie stehen, wenn du eine exportierte Tabelle änderst.";

/** Somebody has taken out the column by which exported media are found again. */
export function adviceForIds({ headers }: WorkbookTable, { id }: ColumnMapping): string[] {
  const isExported = headers.includes(CSV_MARKER) || headers.includes(XLSX_MARKER);
  return isExported && id === undefined ? [WITHOUT_IDS] : [];
}

/** The sheets for books and for video cassettes that have lost the column with the ids, and what it is called. */
export function findSheetsWithoutIds(tables: readonly WorkbookTable[]): ReadonlyMap<WorkbookTable, string> {
  const found = new Map<WorkbookTable, string>();
  if (!tables.some(({ headers }) => headers.includes(XLSX_MARKER))) return found;
  for (const table of tables) {
    const { headers } = table;
    const hasIds = [BOOK_ID, CASSETTE_ID, XLSX_MARKER].some((header) => headers.includes(header));
    if (hasIds || defaultColumnMapping(table).id !== undefined) continue;
    const written = headers.map(normalizeHeaderText);
    for (const [column, titles] of Object.entries(titlesOfSheets())) {
      const own = written.filter((title) => titles.has(title));
      if (own.length > headers.length / 2) found.set(table, column);
    }
  }
  return found;
}

/** Ends in the column, and the name of the sheet. */
const SHEET_WITHOUT_IDS = "Ohne diese Spalte wird von ihrem Blatt nichts übernommen: ";

export function nameSheetsWithoutIds(sheets: ReadonlyMap<WorkbookTable, string>): string[] {
  const names = [...sheets].map(([{ name }, column]) => `„${column}“ (${name})`);
  return names.length > 0 ? [SHEET_WITHOUT_IDS + names.join(", ")] : [];
}

const COLUMNS_UNREAD = "Nicht übernommene Spalten: ";

const inAllLanguages = (textIn: (language: string) => string) =>
  new Set(LANGUAGES.map((language) => normalizeHeaderText(textIn(language))));

const discTitles = inAllLanguages((language) => keyedText(trackColumns, language, "trackDisc"));
const sourceTitles = inAllLanguages((language) => keyedText(albumColumns, language, "yearSource"));
const sourceWords = inAllLanguages((language) => keyedText(packagingWords, language, "collection"));

export function nameUnreadColumns(
  tables: readonly WorkbookTable[],
  mappingOf: (table: WorkbookTable) => ColumnMapping = defaultColumnMapping,
): string[] {
  const unread = new Set(tables.flatMap((table) => findUnread(table, mappingOf(table))));
  return unread.size > 0 ? [COLUMNS_UNREAD + [...unread].map((header) => `„${header}“`).join(", ")] : [];
}

function findUnread({ headers, rows }: WorkbookTable, mapping: ColumnMapping): string[] {
  const isOfDetails = headers.includes(BOOK_ID) || headers.includes(CASSETTE_ID);
  const used = new Set(isOfDetails ? [] : Object.values(mapping));
  const isRead = (header: string, column: number) =>
    used.has(column) ||
    isOwnTable([header]) ||
    (isOfDetails ? isDetailTitle(header) : isPlaceTitle(header, "shelf") || isPlaceTitle(header, "position"));
  return headers.filter((header, column) => {
    if (header.trim() === "" || isRead(header, column)) return false;
    const title = normalizeHeaderText(header);
    if (sourceTitles.has(title)) {
      return rows.some((row) => row[column] && !sourceWords.has(normalizeHeaderText(row[column])));
    }
    // It is worked out from the number of the song, which somebody may have changed since.
    const isWorkedOut = (row: readonly string[]) =>
      [
        row[mapping.trackPosition ?? -1],
        /"position":"([^"]*)/.exec(row[headers.indexOf(RAW_TRACK)] ?? "")?.[1],
      ]
        .flatMap((position) => position?.match(/\d+/g) ?? [])
        .some((number) => Number(number) === Number(row[column]));
    return rows.some((row) => row[column]?.trim() && !(discTitles.has(title) && isWorkedOut(row)));
  });
}

const isDetailTitle = (header: string) =>
  Object.values(titlesOfSheets()).some((titles) => titles.has(normalizeHeaderText(header)));

let detailTitles: Readonly<Record<string, ReadonlySet<string>>> | undefined;

/** The columns of the sheets for books and for video cassettes, by the first one of each, in all languages. */
function titlesOfSheets() {
  const read = (...columns: Readonly<Record<string, string>>[]) =>
    new Set(
      columns
        .flatMap((titles) => Object.values(titles))
        .flatMap((title) => [...inAllLanguages((language) => translateChain(language, title))]),
    );
  detailTitles ??= { [BOOK_ID]: read(bookColumns), [CASSETTE_ID]: read(cassetteColumns, contentColumns) };
  return detailTitles;
}
