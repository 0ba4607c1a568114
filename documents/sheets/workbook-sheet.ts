import { cutText } from "../../shared/cut-text";

/** A sheet of a workbook before it is written. */

/** An absent or empty text leaves the cell empty. */
export type SheetCell = string | number | undefined;

export type SheetRow = readonly SheetCell[];

export interface WorkbookSheet {
  /** At most 31 characters; no other sheet has it. */
  name: string;
  /** The first one holds the headers. */
  rows: readonly SheetRow[];
  hidden?: boolean;
  /** False: no filter over the headers, and they aren't repeated on each printed page. */
  filter?: boolean;
  /** False: printed upright. */
  landscape?: boolean;
  /** In characters. */
  widths?: readonly number[];
  /** The first and the last column that are printed, from 0. */
  printColumns?: readonly [number, number];
  /** Only for the sheet that is laid out like the printed list. */
  professional1200?: PrintLayout;
}

export interface PrintLayout {
  /** In percent. */
  scale: number;
  /** In points. */
  rowHeights: readonly number[];
  /** Rows that head a shelf. */
  groupRows: readonly number[];
  /** Rows that begin a page. */
  breakRows: readonly number[];
  /** How many rows stand on each page again. */
  repeatRows: number;
  /** In the codes that spreadsheets use. */
  header: string;
  footer: string;
  logos: readonly HeaderLogo[];
}

export interface HeaderLogo {
  /** Left, centre or right of the header. */
  slot: "LH" | "CH" | "RH";
  /** A data address. */
  data: string;
  /** In points. */
  width: number;
  height: number;
}

/** Stands at the foot of each sheet. */
export const PROGRAM_LABEL = "DIZ Pro 1.5.0.1";

/** Names of sheets can't hold these, nor be longer. */
export function sheetName(text: string): string {
  return cutText(text.replace(/[\\/*?:[\]]/g, "-"), 31);
}
