/** The lines of a table, with the meaning of their cells. */

import { bookShelfLabel } from "../../../records/location";
import type { BookDetails } from "../../../records/record";
import { LANGUAGES } from "../../../shared/languages";
import type { TextTable } from "../../../texts/define";
import { mediaTexts } from "../../../texts/media";
import { mediaModuleTexts } from "../../../texts/media-module";
import { translationIn } from "../../../texts/read";
import { padLocation } from "../../export/cells";
import { CSV_MARKER, RAW_POSITION, RAW_PREFIX, RAW_SHELF, XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import {
  type ColumnMapping,
  type ImportField,
  importHeaderMap,
  normalizeHeaderText,
  unguardCell,
} from "./fields";
import { couldBecome } from "./retyped-cells";
import { findTypedTimes } from "./retyped-times";

export interface TableLine {
  /** Absent for a field without a column. */
  value(field: ImportField): string | undefined;
  /** Whether a column for the field is there, and nothing stands in it. */
  isEmpty(field: ImportField): boolean;
  /** A cell by the exact title of its column. */
  cell(header: string): string | undefined;
  /** Written by the program itself, whatever other programs have saved it since. */
  isOwn: boolean;
  /** Somebody has given the medium another place. */
  isMoved: boolean;
  /** Programs may have taken its texts for numbers and dates. */
  isRetyped: boolean;
  /** A time as people typed it into this table. */
  typedTimes: string;
  /** Programs may have taken its playing times for times of the day. */
  hasRetypedTimes: boolean;
}

export function lineReader(
  table: WorkbookTable,
  mapping: ColumnMapping,
  { isText = false, isOwn = false }: { isText?: boolean; isOwn?: boolean },
): (row: readonly string[]) => TableLine {
  const columns = new Map(table.headers.map((header, column) => [header, column] as const).reverse());
  const hasMark = (row: readonly string[], marker: string) => row[columns.get(marker) ?? -1] === "1";
  const shownPlaces = {
    shelf: findShownPlace(table.headers, "shelf"),
    position: findShownPlace(table.headers, "position"),
  };
  const places = {
    shelf: placeReader(table, mapping, "shelf", isOwn),
    position: placeReader(table, mapping, "position", isOwn),
  };
  const typedTimes = findTypedTimes(table.rows.map((row) => row[mapping.duration ?? -1] ?? ""));
  const isRetyped = (isText || table.headers.includes(CSV_MARKER)) && !keepsTexts(table);
  return (row) => {
    const isGuarded = hasMark(row, CSV_MARKER);
    const at = (column: number | undefined) =>
      column === undefined ? undefined : unguardCell(row[column] ?? "", isGuarded);
    const cell = (header: string) => at(columns.get(header));
    const isMarked = isGuarded || hasMark(row, XLSX_MARKER);
    const isMoved = (field: PlaceField) => {
      const stored = cell(rawPlaces[field]);
      return Boolean(stored) && places[field](at) !== stored;
    };
    const isPlace = (field: ImportField): field is PlaceField => field === "shelf" || field === "position";
    const isPlaceEmpty = (field: PlaceField) =>
      shownPlaces[field] !== -1 && Boolean(cell(rawPlaces[field])) && at(shownPlaces[field]) === "";
    return {
      value: (field) => (isPlace(field) ? places[field](at) : at(mapping[field])),
      isEmpty: (field) => (isPlace(field) ? isPlaceEmpty(field) : at(mapping[field]) === ""),
      cell,
      isOwn: isMarked || isOwn,
      isMoved: isMarked && (isMoved("shelf") || isMoved("position")),
      isRetyped,
      typedTimes: typedTimes.like,
      hasRetypedTimes: isRetyped && (table.headers.includes(CSV_MARKER) || typedTimes.areRetyped),
    };
  };
}

/**
 * Whether one of the program's own text tables was only in the hands of those who leave texts alone. All others take the
 * zero from places such as "07", and write truth values in capitals or in their own language.
 */
function keepsTexts({ headers, rows }: WorkbookTable): boolean {
  if (!headers.includes(CSV_MARKER)) return false;
  const places = headers.flatMap((header, column) =>
    header !== RAW_SHELF &&
    header !== RAW_POSITION &&
    placeFields.some((field) => isPlaceTitle(header, field))
      ? column
      : [],
  );
  const verified = headers.indexOf(`${RAW_PREFIX}verified`);
  const isLeft = rows.every(
    (row) =>
      places.every((column) => !/^[1-9]$/.test(row[column] ?? "")) &&
      ["", "true", "false"].includes(row[verified] ?? ""),
  );
  return isLeft && rows.some((row) => places.some((column) => /^0\d$/.test(row[column] ?? "")));
}

const placeFields = ["shelf", "position"] as const;
type PlaceField = (typeof placeFields)[number];
type CellReader = (column: number | undefined) => string | undefined;

const rawPlaces: Readonly<Record<PlaceField, string>> = { shelf: RAW_SHELF, position: RAW_POSITION };

/** The column in which people see the place; -1 for none. */
function findShownPlace(headers: readonly string[], field: PlaceField): number {
  return headers.findIndex((header) => header !== rawPlaces[field] && isPlaceTitle(header, field));
}

/**
 * The program's own tables hold a place twice: as it is stored, and for people with two digits. Who adds a line or
 * changes a place does it where people look.
 */
function placeReader(
  { headers, rows }: WorkbookTable,
  mapping: ColumnMapping,
  field: PlaceField,
  isOwn: boolean,
): (at: CellReader) => string | undefined {
  const shownColumn = findShownPlace(headers, field);
  const column = mapping[field] ?? (isOwn && shownColumn !== -1 ? shownColumn : undefined);
  if (column === undefined || headers[column] !== rawPlaces[field] || shownColumn === -1)
    return (at) => at(column);
  const bookColumn = headers.indexOf("KF-book");
  let names: ReadonlyMap<string, string> | undefined;
  return (at) => {
    const stored = at(column) ?? "";
    const shown = at(shownColumn) ?? "";
    if (shown === "" || (stored !== "" && couldBecome(padLocation(stored), shown))) return stored;
    // A book may show its volume in the place of its number.
    const volume = field === "position" ? readVolume(at(bookColumn)) : "";
    if (volume !== "" && couldBecome(padLocation(volume), shown)) return stored;
    // Other lines tell how the place is stored that people see as "07".
    names ??= new Map(
      rows
        .map((row) => [padLocation(row[shownColumn] ?? ""), row[column] ?? ""] as const)
        .filter(([written, name]) => name !== "" && padLocation(name) === written),
    );
    return names.get(padLocation(shown)) ?? shown;
  };
}

function readVolume(book: string | undefined): string {
  try {
    return String((JSON.parse(book || "{}") as BookDetails).volume_label ?? "");
  } catch {
    return "";
  }
}

const titlesOf = (texts: TextTable, german: string) =>
  new Set(LANGUAGES.map((language) => normalizeHeaderText(translationIn(texts, language, german) ?? german)));

/** Lists of only CDs or books have titles of their own. */
const placeTitles: Readonly<Record<PlaceField, ReadonlySet<string>>> = {
  shelf: titlesOf(mediaModuleTexts, bookShelfLabel),
  position: titlesOf(mediaTexts, "Nummer"),
};

export function isPlaceTitle(header: string, field: PlaceField): boolean {
  const title = normalizeHeaderText(header);
  return importHeaderMap.get(title) === field || placeTitles[field].has(title);
}
