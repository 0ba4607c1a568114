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

function edit(
  { headers, rows, name }: WorkbookTable,
  change: Edit,
  removed: readonly string[] = [],
): WorkbookTable {
  const lines = rows.map((row) =>
    Object.fromEntries(headers.map((header, column) => [header, row[column] ?? ""])),
  );
  change(lines);
  const kept = headers.filter((header) => !removed.includes(header));
  return { name, headers: kept, rows: lines.map((line) => kept.map((header) => line[header] ?? "")) };
}

export async function editCsv(
  items: readonly MediaRecord[],
  includeTracks: boolean,
  change: Edit,
  { separator = ";", lineEnd = "\n" }: { separator?: string; lineEnd?: string } = {},
): Promise<ImportSource1010> {
  const table = parseCsv(joinText(await exportCsv(items, { includeTracks, lang: "de" })));
  const { headers, rows } = edit(table, change);
  const text = [headers, ...rows]
    .map((cells) => cells.map((cell) => `"${cell.replaceAll('"', '""')}"`).join(separator))
    .join(lineEnd);
  return readImportFile({ name: "a.csv", text });
}

/** By the names of the sheets, which get these further columns in front of their own, and lose others. */
export async function editWorkbook(
  items: readonly MediaRecord[],
  edits: Readonly<Record<string, Edit>>,
  lang = "de",
  added: readonly string[] = [],
  removed: readonly string[] = [],
) {
  const translateText = (german: string) => translateChain(lang, german);
  const selection = await drawSelection(items, { includeTracks: true, lang });
  const sheets = await buildTables(selection, translateText);
  const tables = sheets.map(({ name, rows }): WorkbookTable => {
    const [headers = [], ...lines] = rows.map((row) => Array.from(row, (cell) => String(cell ?? "")));
    const change = edits[name];
    if (!change) return { name, headers, rows: lines };
    const wider = lines.map((line) => [...added.map(() => ""), ...line]);
    return edit({ name, headers: [...added, ...headers], rows: wider }, change, removed);
  });
  return workbookCandidates(tables);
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
