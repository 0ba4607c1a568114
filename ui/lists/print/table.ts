/** The tables of a printed list, and the HTML of their rows. */
import { kindLabel } from "../../../records/kinds";
import { bookShelfLabel } from "../../../records/location";
import type { PrintColumn } from "../../../records/settings/print-template";
import type { Steps } from "../../../shared/steps";
import { CELL_EDGES, printColumnPercentages1200, ruleOf } from "./columns";
import { linesHtml, pageSize, pointsToPixels, printText1200, type TableShape, toPixels } from "./print-text";
import type { PrintRow1200 } from "./rows";

/** The lines of each cell of a row. */
type RowLines = readonly (readonly string[])[];

/** One of the tables that the pages of a list can have. */
export interface PrintTable {
  columns: readonly PrintColumn[];
  headings: readonly string[];
  /** In percent of the page. */
  widths: readonly number[];
  breakRow(row: PrintRow1200): RowLines;
}

export interface PrintTables {
  /** All that a page can show. */
  all: readonly PrintTable[];
  /** The one for a page of these kinds. */
  forKinds(shown: readonly string[]): PrintTable;
  /** How many lines a row of this list takes at most, wherever it stands. */
  countLines(row: PrintRow1200): number;
}

/** What a table may list: CDs and books have longer numbers than the others, and books other headings. */
const TABLES = ["mixed", "numbered", "books"] as const;

/** The place in `TABLES` of the table for rows of these kinds. */
function tableOf(kinds: readonly string[]): number {
  const isEvery = (...allowed: string[]) => kinds.length > 0 && kinds.every((kind) => allowed.includes(kind));
  if (isEvery(kindLabel("Buch"))) return TABLES.indexOf("books");
  return TABLES.indexOf(isEvery(kindLabel("CD"), kindLabel("Buch")) ? "numbered" : "mixed");
}

/**
 * The tables of a list. A page of only CDs or books has another one than the list that it is from, so a row may stand
 * in several.
 */
export function* createTables(
  { kinds, shelves }: { kinds: readonly string[]; shelves: readonly string[] },
  template: Omit<TableShape, "positionWide1200">,
  translate: (german: string) => string,
): Steps<PrintTables> {
  const first = tableOf(kinds);
  const last = Math.max(first, ...kinds.map((kind) => tableOf([kind])));
  const tables: PrintTable[] = [];
  for (const name of TABLES.slice(0, last + 1)) {
    const shape: TableShape = { ...template, positionWide1200: name !== "mixed" };
    const headings = template.columns.map((column) =>
      translate(column === "shelf" && name === "books" ? bookShelfLabel : ruleOf(column, shape).heading),
    );
    const widths = printColumnPercentages1200(shape, headings, kinds, shelves);
    tables.push({ columns: template.columns, headings, widths, breakRow: createRowBreaker(shape, widths) });
    yield;
  }
  return {
    all: tables.slice(first),
    forKinds: (shown) => tables[tableOf(shown)] as PrintTable,
    countLines(row) {
      const own = tables.slice(first, tableOf([row.kind]) + 1);
      return Math.max(...own.flatMap(({ breakRow }) => breakRow(row).map(({ length }) => length)));
    },
  };
}

/** Names come back often, so what was broken once is kept. */
function createRowBreaker(shape: TableShape, widths: readonly number[]): PrintTable["breakRow"] {
  const measure = printText1200.browserMeasure(`${pointsToPixels(shape.fontSize)}px Arial`);
  const cells = shape.columns.map((field, index) => {
    const millimetres = (pageSize(shape).width * (widths[index] ?? 0)) / 100 - CELL_EDGES;
    return { field, width: Math.max(1, toPixels(millimetres) - 0.35), known: new Map<string, string[]>() };
  });
  return (row) =>
    cells.map(({ field, width, known }) => {
      const text = row[field];
      let lines = known.get(text);
      if (lines === undefined) {
        lines = printText1200.wrap(text, width, { measure, field });
        known.set(text, lines);
      }
      return lines;
    });
}

export function printTableHtml1200({ headings, widths }: PrintTable, rows: readonly string[]): string {
  const columns = widths.map((width) => `<col style="width:${width}%">`);
  const cells = headings.map((heading) => `<th scope="col">${escapePrintHtml(heading)}</th>`);
  return (
    `<table class="kfpr-table"><colgroup>${columns.join("")}</colgroup>` +
    `<thead><tr>${cells.join("")}</tr></thead><tbody>${rows.join("")}</tbody></table>`
  );
}

export function printRowHtml1200(lines: RowLines): string {
  return `<tr>${lines.map((cell) => `<td>${linesHtml(cell, escapePrintHtml)}</td>`).join("")}</tr>`;
}

export function shelfRowHtml(heading: string, { columns }: PrintTable): string {
  return `<tr class="kfpr-fach1200"><td colspan="${columns.length}">${escapePrintHtml(heading)}</td></tr>`;
}

const ENTITIES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

export function escapePrintHtml(value: unknown): string {
  return String(value ?? "").replace(/[&<>"']/g, (letter) => ENTITIES[letter] ?? letter);
}
