/** Writes a plain table: headers that stay in view, and a filter over them. */
import { xlsxLimits } from "./limits";
import { PROGRAM_LABEL, type SheetCell, type WorkbookSheet } from "./workbook-sheet";
import { columnLetters, element, escapeCellText, escapeXlsxText, MAIN } from "./xml-text";

/** Places in the list of cell formats. */
export const CELL_STYLES = { number: 0, header: 1, text: 2, shelf: 3 } as const;

export function checkTableSheet({ name, rows }: WorkbookSheet): void {
  const hasName = name.length >= 1 && name.length <= 31 && !/[\\/*?:[\]]/.test(name);
  if (!hasName || rows.length > xlsxLimits.rows) throw new Error("Ungültiges Arbeitsblatt");
  const cells = rows.reduce((sum, { length }) => sum + length, 0);
  if (columnCount(rows) > xlsxLimits.columns || cells > xlsxLimits.cells) {
    throw new Error("Tabelle ist zu groß");
  }
}

export function* tableWorksheet(sheet: WorkbookSheet): Iterable<string> {
  const { rows, widths = [], filter = true, landscape = true } = sheet;
  const columns = columnCount(rows);
  const range = rangeOf(rows);
  const pane = element("pane", { ySplit: 1, topLeftCell: "A2", activePane: "bottomLeft", state: "frozen" });
  yield `<worksheet xmlns="${MAIN}">`;
  yield element("sheetPr", {}, element("pageSetUpPr", { fitToPage: 1, autoPageBreaks: 0 }));
  yield element("dimension", { ref: range });
  yield element("sheetViews", {}, element("sheetView", { workbookViewId: 0 }, pane));
  yield element("sheetFormatPr", { defaultRowHeight: 18 });
  yield columnWidths(columns, (column) => widths[column] ?? (column < 2 ? 14 : 28));
  yield "<sheetData>";
  const letters = Array.from({ length: columns }, (_, column) => columnLetters(column));
  for (const [index, row] of rows.entries()) {
    const isHeader = index === 0;
    const cells = row.map((cell, column) =>
      cell === undefined || cell === "" ? "" : cellXml(cell, `${letters[column]}${index + 1}`, isHeader),
    );
    yield `<row r="${index + 1}"${isHeader ? ' ht="34" customHeight="1"' : ""}>${cells.join("")}</row>`;
  }
  yield "</sheetData>";
  if (filter) yield element("autoFilter", { ref: range });
  yield element("printOptions", { horizontalCentered: 1 });
  yield element("pageMargins", { left: 0.25, right: 0.25, top: 0.5, bottom: 0.5, header: 0.2, footer: 0.2 });
  const orientation = landscape ? "landscape" : "portrait";
  yield element("pageSetup", { paperSize: 9, orientation, fitToWidth: 1, fitToHeight: 0 });
  const footer = escapeXlsxText(`&L${PROGRAM_LABEL}&R&P / &N`);
  yield element("headerFooter", {}, element("oddFooter", {}, footer));
  yield "</worksheet>";
}

/** A number or a text in its place. */
export function cellXml(
  cell: SheetCell,
  place: string,
  isHeader: boolean,
  textStyle: number = CELL_STYLES.text,
): string {
  if (typeof cell === "number") {
    if (!Number.isFinite(cell)) throw new Error("Ungültige Zahl");
    return `<c r="${place}" s="${isHeader ? CELL_STYLES.header : CELL_STYLES.number}"><v>${cell}</v></c>`;
  }
  const text = cell ?? "";
  if (text.length > xlsxLimits.cellCharacters) {
    throw new Error("Ein Excel-Feld ist länger als 32767 Zeichen");
  }
  const style = isHeader ? CELL_STYLES.header : textStyle;
  return `<c r="${place}" t="inlineStr" s="${style}"><is><t xml:space="preserve">${escapeCellText(text)}</t></is></c>`;
}

export function columnWidths(columns: number, widthOf: (column: number) => number): string {
  const entries = Array.from({ length: columns }, (_, column) =>
    element("col", { min: column + 1, max: column + 1, width: widthOf(column), customWidth: 1 }),
  );
  return element("cols", {}, entries.join(""));
}

export function columnCount(rows: WorkbookSheet["rows"]): number {
  return rows.reduce((most, { length }) => Math.max(most, length), 1);
}

export function rangeOf(rows: WorkbookSheet["rows"]): string {
  return `A1:${columnLetters(columnCount(rows) - 1)}${Math.max(1, rows.length)}`;
}
