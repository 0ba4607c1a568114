import { CSV_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";

/** Excel fills no cell of a text table further than to about here. */
const FULL_CELL = 32_000;

/** Excel goes on in a new line where a text is too long for its cell: with the rest of it, and then with the next cells. */
export function joinSplitLines(table: WorkbookTable): WorkbookTable {
  const { headers } = table;
  const mark = headers.indexOf(CSV_MARKER);
  if (mark < 0) return table;
  const rows: string[][] = [];
  let isOpen = false;
  for (const row of table.rows) {
    const last = rows.at(-1);
    if (last && isOpen) {
      const end = last.findLastIndex((cell) => cell !== "");
      const whole = [...last.slice(0, end), `${last[end]}${row[0]}`, ...row.slice(1)];
      rows[rows.length - 1] = headers.map((_, column) => whole[column] ?? "");
    } else {
      rows.push([...row]);
    }
    const now = rows.at(-1) ?? [];
    const filled = row.findLast((cell) => cell !== "") ?? "";
    isOpen = now[mark] === "" && filled.length > FULL_CELL;
  }
  return { ...table, rows };
}
