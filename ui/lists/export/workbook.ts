/** The selection as a workbook: a list ready to print, tables to read, and all that brings the media back. */
import { drawSelection, type SelectionExportOptions } from "../../../exchange/documents/export/selection";
import { buildTables } from "../../../exchange/documents/export/workbook-tables";
import { checkSheets, writeWorkbook } from "../../../exchange/documents/sheets/write-workbook";
import type { MediaRecord } from "../../collection/rules/record";
import { translateChain } from "../../texts/translate";
import { buildPrintSheet1200 } from "./print-sheet";

export async function exportXlsx(
  records: readonly MediaRecord[],
  options: SelectionExportOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const selection = drawSelection(records, options);
  const translateText = (german: string) => translateChain(selection.language, german);
  const tables = await buildTables(selection, translateText);
  // Laying the list out takes longest.
  checkSheets(tables);
  return writeWorkbook([await buildPrintSheet1200(selection.records, options, translateText), ...tables]);
}
