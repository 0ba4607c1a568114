/** Names what somebody has emptied: an import takes nothing away. */
import type { MediaRecord } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { albumFieldIds } from "../../export/columns";
import { bookColumns, cassetteColumns } from "../../export/detail-sheets";
import { CLEARED, type ImportCandidate } from "../candidate";
import { exportedCells } from "./exported-fields";

/** Those of the columns in which a table shows something of the medium. */
export function filledCells(medium: MediaRecord, columns: readonly string[]): string[] {
  if (columns.length === 0) return [];
  const cells: Readonly<Record<string, unknown>> = exportedCells(medium);
  const details: Readonly<Record<string, unknown>> = { ...medium.video, ...medium.book };
  return columns.filter((column) =>
    Object.hasOwn(cells, column) ? cells[column] !== "" : Boolean(details[column]),
  );
}

/** The messages for cells that are empty, where the medium has something to say. */
export function clearedCells(medium: MediaRecord, { emptied = [] }: ImportCandidate): string[] {
  const titleOf = (column: string) =>
    (albumFieldIds as readonly string[]).includes(column) ? column : (detailTitles[column] ?? column);
  return filledCells(medium, emptied).map((column) => CLEARED + titleOf(column));
}

/** The column that shows a field. */
export const columnOf = (field: string) => (field === "identifiers" ? "barcode" : field);

/** The titles of the details of books and video cassettes, by which messages name them. */
export const detailTitles: Readonly<Record<string, string>> = { ...cassetteColumns, ...bookColumns };

/** Those that a table shows, and in which two books or cassettes differ. */
export function differingDetails(one: object = {}, other: object = {}): string[] {
  const [before, after] = [one, other] as Record<string, unknown>[];
  return Object.keys({ ...before, ...after }).filter(
    (detail) => Object.hasOwn(detailTitles, detail) && !sameValue(before?.[detail], after?.[detail]),
  );
}

/** The fields in which a file says otherwise than the medium, with the details of books and video cassettes one by one. */
export function differingColumns(target: MediaRecord, field: string, value: unknown): readonly string[] {
  if (field !== "book" && field !== "video") return [field];
  const details = differingDetails(target[field], value as object);
  return details.length > 0 ? details.flatMap((detail) => detailTitles[detail] ?? []) : [field];
}
