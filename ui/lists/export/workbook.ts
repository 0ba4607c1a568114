/** The selection as a workbook: a list ready to print, tables to read, and all that brings the media back. */
import { drawSelection, type SelectionExportOptions } from "../../../documents/export/selection";
import { buildTables } from "../../../documents/export/workbook-tables";
import { writeWorkbook } from "../../../documents/sheets/write-workbook";
import type { MediaRecord } from "../../../records/record";
import { translateChain } from "../../../texts/translate";
import { buildPrintSheet1200 } from "./print-sheet";

export async function exportXlsx(
  records: readonly MediaRecord[],
  options: SelectionExportOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const selection = await drawSelection(records, options);
  const translateText = (german: string) => translateChain(selection.language, german);
  // First what tells whether all fits: laying the list out takes longest.
  const tables = await buildTables(selection, translateText);
  return writeWorkbook([await buildPrintSheet1200(selection, options, translateText), ...tables]);
}
