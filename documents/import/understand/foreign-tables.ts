import { kindLabel } from "../../../records/kinds";
import { LIST_SEPARATOR } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import { defaultColumnMapping, isOwnTable, parseKindName } from "./fields";
import { findCatalogueNumbers } from "./headings";

/** Above its headings a table may have a name, a date and some empty space. */
const MOST_LINES_ABOVE = 10;

/** The tables of a file as they are meant. Those that the program wrote mostly are so already. */
export function asMeant(given: readonly WorkbookTable[], fileName = ""): readonly WorkbookTable[] {
  const tables = given.map(withoutFurtherHeadings);
  if (tables.some(({ headers }) => isOwnTable(headers))) return tables;
  const nameOfAll = tables.length === 1 ? fileName.replace(/\.[^.]*$/, "") : "";
  return tables.map((table) => {
    const headed = withFoundHeadings({ ...table, rows: table.rows.map((row) => row.map(bareText)) });
    return withLabelNumbers(withKindOfName(headed, nameOfAll));
  });
}

/** Some programs write numbers as formulas, so that spreadsheets leave them alone. */
const bareText = (text: string) => text.replace(/^="(.*)"$/s, "$1").trim();

interface SheetsByUse {
  lists: readonly WorkbookTable[];
  /** The songs of media on the other sheets. */
  songs: readonly WorkbookTable[];
  /** Only a person can tell what these are for. */
  others: readonly WorkbookTable[];
}

/** Of a workbook that somebody else has made. */
export function sortSheets(tables: readonly WorkbookTable[]): SheetsByUse {
  const certain = tables.filter(listsMedia);
  const lists = certain.length > 0 ? certain : tables.filter(hasTitles).slice(0, 1);
  const songs = certain.length > 0 ? tables.filter(isOfSongs) : [];
  const others = tables.filter((table) => !lists.includes(table) && !songs.includes(table));
  return { lists, songs, others };
}

type Headed = Pick<WorkbookTable, "headers">;

const hasTitles = (table: Headed) => defaultColumnMapping(table).title !== undefined;

export function listsMedia(table: Headed): boolean {
  const { kind, artist } = defaultColumnMapping(table);
  return hasTitles(table) && (artist !== undefined || kind !== undefined) && !isOfSongs(table);
}

function isOfSongs(table: Headed): boolean {
  const { kind, id, trackTitle } = defaultColumnMapping(table);
  return kind === undefined && id !== undefined && trackTitle !== undefined;
}

/** Who puts several tables together has their headings among the lines. A single word may as well be a title. */
function withoutFurtherHeadings({ headers, rows, ...table }: WorkbookTable): WorkbookTable {
  const isHeading = (row: readonly string[]) =>
    headers.length > 1 && headers.every((header, column) => row[column] === header);
  return { ...table, headers, rows: rows.filter((row) => !isHeading(row)) };
}

const countKnown = (headers: string[]) => Object.keys(defaultColumnMapping({ headers })).length;

function withFoundHeadings(table: WorkbookTable): WorkbookTable {
  const { headers, rows } = table;
  if (countKnown(headers) > 0) return table;
  const place = rows.slice(0, MOST_LINES_ABOVE).findIndex((row) => countKnown(row) > 1);
  const found = rows[place];
  // Who writes no headings begins with a medium.
  if (!found) return { ...table, rows: [headers, ...rows] };
  // Lines are only as long as the first one, which may be a single cell.
  const filled = rows.slice(place + 1).map((row) => [...row, ...found.slice(row.length).map(() => "")]);
  return { ...table, headers: [...found], rows: filled };
}

/** Many people have one sheet or file for their CDs and one for their LPs, and no column that says so. */
function withKindOfName(table: WorkbookTable, fileName: string): WorkbookTable {
  const { name, headers, rows } = table;
  const { title, kind: column = -1 } = defaultColumnMapping(table);
  const kind = parseKindName(name) ?? parseKindName(fileName);
  if (!kind || title === undefined || rows.some((row) => parseKindName(row[column] ?? ""))) return table;
  const named = [...headers, "Medium"];
  // What is called "Type" may as well say of what type a novel is; "Format" does say the kind.
  if (defaultColumnMapping({ headers: named }).kind !== headers.length) return table;
  // Some people write notes beside the last heading.
  const rowOf = (row: readonly string[]) => [...row.slice(0, headers.length), kindLabel(kind)];
  return { ...table, headers: named, rows: rows.map(rowOf) };
}

/** A medium has each label together with its number, most lists have two columns for them. */
function withLabelNumbers(table: WorkbookTable): WorkbookTable {
  const { headers, rows } = table;
  const { labels } = defaultColumnMapping(table);
  const numbers = findCatalogueNumbers(headers);
  if (labels === undefined || numbers < 0) return table;
  return {
    ...table,
    headers: headers.with(numbers, ""),
    rows: rows.map((row) => row.with(labels, joinLabels(row[labels], row[numbers])).with(numbers, "")),
  };
}

/** Where there are as many numbers as labels, they belong together in their order. */
function joinLabels(label = "", number = ""): string {
  const [names, numbers] = [label.split(", "), number.split(", ")];
  const pairs =
    names.length === numbers.length ? names.map((name, index) => [name, numbers[index]]) : [[label, number]];
  // Discogs writes "none" where a record has no number.
  return pairs.map((pair) => pair.filter((text) => text && text !== "none").join(" · ")).join(LIST_SEPARATOR);
}
