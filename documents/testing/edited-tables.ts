/** Exported tables, and what somebody does with them before they are imported again. */

import type { MediaRecord } from "../../records/record";
import { joinText } from "../../shared/long-text";
import { translateChain } from "../../texts/translate";
import { exportCsv } from "../export/csv";
import { drawSelection } from "../export/selection";
import { buildTables } from "../export/workbook-tables";
import type { ImportSource1010 } from "../import/candidate";
import { type ImportDecision, type PlannedSource, planImport } from "../import/decide/plan";
import { workbookCandidates } from "../import/join/workbook-candidates";
import { parseCsv } from "../import/read/delimited-text";
import { readImportFile } from "../import/read-file";
import type { WorkbookTable } from "../sheets/workbook-table";

/** A line by the titles of its cells. */
export type Line = Record<string, string>;
export type Edit = (lines: Line[]) => void;

const readLines = ({ headers, rows }: WorkbookTable): Line[] =>
  rows.map((row) => Object.fromEntries(headers.map((header, column) => [header, row[column] ?? ""])));

/** Without empty lines, which no reader gives. */
const writeLines = (lines: readonly Line[], headers: readonly string[]) =>
  lines.map((line) => headers.map((header) => line[header] ?? "")).filter((row) => row.some(Boolean));

export async function editCsv(
  items: readonly MediaRecord[],
  includeTracks: boolean,
  change: Edit,
): Promise<ImportSource1010> {
  return readImportFile({ name: "a.csv", text: await editText(items, includeTracks, change) });
}

export async function editText(
  items: readonly MediaRecord[],
  includeTracks: boolean,
  change: Edit,
  { separator = ";", lineEnd = "\n" }: { separator?: string; lineEnd?: string } = {},
): Promise<string> {
  const table = parseCsv(joinText(await exportCsv(items, { includeTracks, lang: "de" })));
  const lines = readLines(table);
  change(lines);
  return asSaved([table.headers, ...writeLines(lines, table.headers)], separator, lineEnd);
}

/** The text table as spreadsheet programs write it, with quotes only where they have to be. */
export function asSaved(rows: readonly (readonly string[])[], separator = ";", lineEnd = "\n"): string {
  const quote = (cell: string) =>
    /["\r\n]/.test(cell) || cell.includes(separator) ? `"${cell.replaceAll('"', '""')}"` : cell;
  return rows.map((cells) => cells.map(quote).join(separator)).join(lineEnd);
}

export async function editWorkbook(...edits: Parameters<typeof editSheets>) {
  return workbookCandidates(await editSheets(...edits));
}

/** By the names of the sheets, which get these further columns in front of their own, and lose others. */
export async function editSheets(
  items: readonly MediaRecord[],
  edits: Readonly<Record<string, Edit>>,
  lang = "de",
  added: readonly string[] = [],
  removed: readonly string[] = [],
): Promise<WorkbookTable[]> {
  const translateText = (german: string) => translateChain(lang, german);
  const selection = await drawSelection(items, { includeTracks: true, lang });
  const sheets = await buildTables(selection, translateText);
  const tables = sheets.map(({ name, rows: [headers = [], ...rows] }): WorkbookTable => {
    const texts = rows.map((row) => Array.from(row, (cell) => String(cell ?? "")));
    return { name, headers: headers.map(String), rows: texts };
  });
  const open = new Map(tables.filter(({ name }) => edits[name]).map((table) => [table, readLines(table)]));
  for (const [{ name }, lines] of open) edits[name]?.(lines);
  return tables.map((table): WorkbookTable => {
    const lines = open.get(table);
    if (!lines) return table;
    const headers = [...added, ...table.headers].filter((header) => !removed.includes(header));
    return { name: table.name, headers, rows: writeLines(lines, headers) };
  });
}

/** The collection after somebody has taken everything over. */
export function takeOver(items: readonly MediaRecord[], source: PlannedSource): readonly MediaRecord[] {
  const undecided = planImport(items, source).rows.filter(({ resolved }) => !resolved);
  const decide = (action: ImportDecision["action"]) => ({ action });
  const plan = planImport(
    items,
    source,
    new Map(undecided.map((row) => [row.candidate.key, decide(row.targetId ? "update" : "add")])),
  );
  if (plan.unresolved > 0) throw new Error(plan.rows.flatMap(({ issues }) => issues).join("\n"));
  return plan.items;
}
