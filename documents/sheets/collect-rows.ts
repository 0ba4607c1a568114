import { forEachInSlices } from "../../shared/slices";
import { xlsxLimits } from "./limits";
import { cellXml } from "./table-worksheet";
import type { SheetRow } from "./workbook-sheet";
import { TOO_LARGE } from "./write-zip";

/** What a text cell takes besides its text. */
const CELL_MARKUP = cellXml("", "A1", false).length;

/** Makes the rows of a table while the page goes on, and stops when they can't fit, long before they are written. */
export async function collectRows(rows: Iterable<SheetRow>): Promise<SheetRow[]> {
  const collected: SheetRow[] = [];
  let leastBytes = 0;
  await forEachInSlices(rows, (row) => {
    for (const cell of row) {
      if (typeof cell === "string" && cell !== "") leastBytes += cell.length + CELL_MARKUP;
    }
    if (leastBytes > xlsxLimits.entryBytes) throw new Error(TOO_LARGE);
    collected.push(row);
  });
  return collected;
}
