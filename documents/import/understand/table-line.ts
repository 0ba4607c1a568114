/** The lines of a table, with the meaning of their cells. */

import { padLocation } from "../../export/cells";
import { CSV_MARKER, RAW_POSITION, RAW_SHELF, XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import { type ColumnMapping, defaultColumnMapping, type ImportField, unguardCell } from "./fields";
import { couldBecome } from "./retyped-cells";
import { findTypedTimes, SHORT_TIME } from "./retyped-times";

export interface TableLine {
  /** Absent for a field without a column. */
  value(field: ImportField): string | undefined;
  /** Whether a column for the field is there, and nothing stands in it. */
  isEmpty(field: ImportField): boolean;
  /** A cell by the exact title of its column. */
  cell(header: string): string | undefined;
  /** Written by the program itself, whatever other programs have saved it since. */
  isOwn: boolean;
}

/** What all lines of a table have in common. */
export interface TableTexts {
  /** Programs may have taken its texts for numbers and dates. */
  isRetyped: boolean;
  /** A time as people typed it into this table. */
  typedTimes: string;
}

/** `isOwn`: the program wrote the table, though no cell of it says so. */
export function lineReader(table: WorkbookTable, mapping: ColumnMapping, isOwn = false) {
  const { headers, rows } = table;
  const columns = new Map(headers.map((header, column) => [header, column] as const).reverse());
  const hasMark = (row: readonly string[], marker: string) => row[columns.get(marker) ?? -1] === "1";
  const places = new Map<ImportField, PlaceReader>(
    placeFields.map((field) => [field, placeReader(table, mapping, field)]),
  );
  const texts: TableTexts = {
    isRetyped: table.isRewritten ?? headers.includes(CSV_MARKER),
    // The program itself writes minutes and seconds.
    typedTimes: headers.includes(CSV_MARKER)
      ? SHORT_TIME
      : findTypedTimes(rows.map((row) => row[mapping.duration ?? -1] ?? "")),
  };
  const readLine = (row: readonly string[]): TableLine => {
    const isGuarded = hasMark(row, CSV_MARKER);
    const at = (column: number | undefined) =>
      column === undefined ? undefined : unguardCell(row[column] ?? "", isGuarded);
    return {
      value(field) {
        const place = places.get(field);
        return place ? place.read(at) : at(mapping[field]);
      },
      isEmpty: (field) => at(places.get(field)?.shownColumn ?? mapping[field]) === "",
      cell: (header) => at(columns.get(header)),
      isOwn: isGuarded || hasMark(row, XLSX_MARKER) || isOwn,
    };
  };
  return { texts, readLine };
}

export const placeFields = ["shelf", "position"] as const;
export type PlaceField = (typeof placeFields)[number];

const rawPlaces: Readonly<Record<PlaceField, string>> = { shelf: RAW_SHELF, position: RAW_POSITION };

type CellReader = (column: number | undefined) => string | undefined;

interface PlaceReader {
  shownColumn: number | undefined;
  read(at: CellReader): string | undefined;
}

/**
 * The program's own tables hold a place twice: as it is stored, and for people with two digits. Who adds a line or
 * changes a place does it where people look.
 */
function placeReader(
  { headers, rows }: WorkbookTable,
  mapping: ColumnMapping,
  field: PlaceField,
): PlaceReader {
  const raw = headers.indexOf(rawPlaces[field]);
  const shown = headers.findIndex((header, column) => column !== raw && isPlaceTitle(header, field));
  const column = mapping[field];
  if (column !== raw || shown === -1) return { shownColumn: column, read: (at) => at(column) };
  const book = headers.indexOf("KF-book");
  let names: ReadonlyMap<string, string> | undefined;
  function read(at: CellReader): string {
    const [stored = "", text = ""] = [at(raw), at(shown)];
    // A book may show its volume in the place of its number.
    const volume = field === "position" && /"volume_label":"([^"]+)/.exec(at(book) ?? "")?.[1];
    const isLeft = [stored, volume].some((place) => place && couldBecome(padLocation(place), text));
    if (text === "" || isLeft) return stored;
    // Other lines tell how the place is stored that people see as "07".
    names ??= new Map(rows.map((row) => [padLocation(row[raw] ?? ""), row[raw] ?? ""]));
    return names.get(padLocation(text)) || text;
  }
  return { shownColumn: shown, read };
}

/** Lists of only CDs or books have titles of their own for it. */
export function isPlaceTitle(header: string, field: PlaceField): boolean {
  return defaultColumnMapping({ headers: [header] })[field] !== undefined;
}
