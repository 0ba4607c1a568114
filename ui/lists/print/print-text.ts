/** Lines of printed lists, broken before the renderer sees them, so that measured and printed heights agree. */
import type { PrintTemplate1200 } from "../../../records/settings/print-template";
import { browserMeasure, fallbackMeasure } from "./measure";
import { normal, wrap } from "./wrap";

/** What the widths of a table depend on. */
export interface TableShape extends Pick<PrintTemplate1200, "columns" | "fontSize" | "orientation"> {
  /** The table lists only CDs and books, whose numbers are longer. */
  positionWide1200?: boolean;
}

type Escape = (value: unknown) => string;

const PIXELS_PER_MILLIMETRE = 96 / 25.4;
const PIXELS_PER_POINT = 96 / 72;

export const toPixels = (millimetres: number) => millimetres * PIXELS_PER_MILLIMETRE;
export const pointsToPixels = (points: number) => points * PIXELS_PER_POINT;

/** The printed area of an A4 sheet in millimetres. */
export function pageSize({ orientation }: Pick<PrintTemplate1200, "orientation">) {
  return orientation === "landscape" ? { width: 273, height: 186 } : { width: 186, height: 273 };
}

/** Lines that the renderer can't break again. */
export function linesHtml(lines: readonly string[], escapeHtml: Escape): string {
  return lines.map((line) => `<span style="white-space:nowrap">${escapeHtml(line)}</span>`).join("<br>");
}

function html(value: unknown, width: number, font: string, field: string, escapeHtml: Escape): string {
  return linesHtml(wrap(value, width, { font, field }), escapeHtml);
}

const EXPORT_FONT = "14.6667px Calibri";
/** The columns of a printed worksheet whose texts may be long, by their place. */
const EXPORT_FIELDS: Readonly<Record<number, string>> = { 3: "artist", 4: "title" };

/** Breaks the long texts of a worksheet's row; the widths are in a worksheet's units, about one letter each. */
function exportRow<Cell>(cells: readonly Cell[], widths: readonly number[]): (Cell | string)[] {
  const measure = browserMeasure(EXPORT_FONT);
  return cells.map((cell, index) => {
    const field = EXPORT_FIELDS[index];
    if (field === undefined || cell === undefined || cell === null || typeof cell === "number") return cell;
    const width = Math.max(8, ((widths[index] ?? 0) - 1) * 7);
    return wrap(cell, width, { measure, field }).join("\n");
  });
}

/** Gives the position column of a wide table room for its heading, and takes it from all others. */
function numberWidths(widths: readonly number[], table: TableShape): readonly number[] {
  const position = table.columns.indexOf("position");
  const current = widths[position];
  if (!table.positionWide1200 || current === undefined) return widths;
  const heading = browserMeasure(`bold ${pointsToPixels(table.fontSize)}px Arial`)("Nummer") + 3;
  const least = (heading / toPixels(pageSize(table).width)) * 100;
  if (current >= least) return widths;
  const share = (100 - least) / (100 - current);
  return widths.map((width, index) => (index === position ? least : width * share));
}

export const printText1200 = {
  normal,
  wrap,
  html,
  exportRow,
  numberWidths,
  fallbackMeasure,
  browserMeasure,
};
