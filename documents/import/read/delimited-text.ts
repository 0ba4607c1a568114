/** Reads a table from a text whose fields stand between tabs, semicolons or commas. */
import { lineFault } from "../../sheets/line-fault";
import type { WorkbookTable } from "../../sheets/workbook-table";
import { checkFileSize } from "./file-size";

const MOST_FIELDS = 128;
const LONGEST_FIELD = 4_000_000;
const MOST_LINES = 100_001;
const MOST_NAMED = 20;
/** Where a first line has as many of one as of the other, the first of them separates. */
const SEPARATORS = ["\t", ";", ","] as const;

interface ParseCsvOptions {
  /** Absent: found out from the first line. */
  separator?: string;
  /** Told how much of the text was read, from 0 to 1. */
  onProgress?(share: number): void;
}

export function parseCsv(given: string, { separator, onProgress }: ParseCsvOptions = {}): WorkbookTable {
  checkFileSize(given);
  const text = given.startsWith("\ufeff") ? given.slice(1) : given;
  if (text.includes("\0")) throw new Error("CSV enthält ungültige Zeichen");

  // Some programs begin with a line that names the separator.
  const [start = "", named] = /^sep=([\t;,|])(?:\r\n?|\n)/.exec(text) ?? [];
  const sign = named ?? separator ?? findSeparator(text.slice(start.length));
  let headers: string[] | undefined;
  const rows: string[][] = [];
  let isRewritten = false;
  /** Where lines begin that have more fields than there are headers. */
  const uneven: number[] = [];
  for (const { fields, isQuoted, begin, end } of readLines(text, sign, start.length)) {
    if (fields.every((field) => field === "")) continue;
    isRewritten ||= !isQuoted;
    if (!headers) {
      headers = fields.slice(0, MOST_FIELDS);
      continue;
    }
    if (rows.length === MOST_LINES - 1) throw new Error("CSV hat zu viele Zeilen");
    while (fields.length > headers.length && fields.at(-1) === "") fields.pop();
    if (fields.length > headers.length) uneven.push(begin);
    while (fields.length < headers.length) fields.push("");
    rows.push(fields);
    if (rows.length % 1000 === 0) onProgress?.(end / text.length);
  }
  if (!headers) throw new Error("CSV enthält keine Daten");
  // Who leaves out quotes does it in many lines, and should see them all at once.
  if (uneven.length > 0) throw faultAt(text, uneven, "CSV-Spaltenanzahl stimmt nicht");
  return { name: "CSV", headers, rows, isRewritten };
}

function faultAt(text: string, places: readonly number[], message: string): Error {
  const lineOf = (place: number) => text.slice(0, place).split(/\r\n?|\n/).length;
  return lineFault(message, places.slice(0, MOST_NAMED).map(lineOf), places.length > MOST_NAMED);
}

function findSeparator(text: string): string {
  const [line = ""] = /^(?:[^"\r\n]+|"[^"]*")*/.exec(text) ?? [];
  const counts = SEPARATORS.map((sign) => line.replace(/"[^"]*"/g, "").split(sign).length);
  return SEPARATORS[counts.indexOf(Math.max(...counts))] ?? SEPARATORS[0];
}

interface Line {
  fields: string[];
  /** Each field that has a text. */
  isQuoted: boolean;
  /** Where it stands in the text. */
  begin: number;
  end: number;
}

function* readLines(text: string, separator: string, start: number): Iterable<Line> {
  // In front of a quote many people write a blank, and joined files have their marks. One within a text belongs to it, as
  // in records of 12".
  const pattern = new RegExp(`[ \ufeff]*"([^"]*(?:""[^"]*)*)"|[^${separator}\\r\\n]*`, "y");
  let fields: string[] = [];
  let isQuoted = true;
  let begin = start;
  let index = start;
  // A separator at the very end is followed by one more, empty field.
  while (index < text.length || fields.length > 0) {
    pattern.lastIndex = index;
    const [written = "", quoted] = pattern.exec(text) ?? [];
    index += written.length;
    if (quoted === undefined && /^[ \ufeff]*"/.test(written)) {
      throw faultAt(text, [begin], "CSV-Anführungszeichen sind nicht geschlossen");
    }
    const field = quoted?.replaceAll('""', '"') ?? written;
    if (quoted === undefined && field !== "") isQuoted = false;
    if (field.length > LONGEST_FIELD) throw new Error("CSV-Feld ist zu lang");
    fields.push(field);
    // Who colours a line has an empty field in each column that the program has.
    if (field !== "" && fields.length > MOST_FIELDS) throw new Error("CSV hat zu viele Spalten");

    const sign = text[index];
    if (sign === separator) {
      index += 1;
    } else if (sign === undefined || sign === "\r" || sign === "\n") {
      index += sign === "\r" && text[index + 1] === "\n" ? 2 : 1;
      yield { fields, isQuoted, begin, end: index };
      fields = [];
      isQuoted = true;
      begin = index;
    } else {
      throw faultAt(text, [index], "CSV-Anführungszeichen sind ungültig");
    }
  }
}
