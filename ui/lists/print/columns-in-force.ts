/** Which columns a list has besides those that the person chose. */
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import {
  type PrintColumn,
  type PrintTemplate1200,
  printColumns1200,
  trackColumns1200,
} from "../../../records/settings/print-template";
import { trackSortKeys, usesTrackSort } from "../../../records/sort";

/** A list that is sorted by songs says which ones, and by what it sorts them. */
export function forcedColumns({ sort }: Pick<PrintTemplate1200, "sort">): PrintColumn[] {
  if (!usesTrackSort(sort)) return [];
  const sorted = sort
    .map(({ key }) => key)
    .filter((key) => (trackSortKeys as readonly string[]).includes(key));
  return ["song", "trackPosition", ...sorted];
}

export function isMixed(records: readonly MediaRecord[]): boolean {
  return records.some((record) => kindLabel(record) !== kindLabel(records[0] as MediaRecord));
}

/** In their fixed order; those of songs only where songs are printed. */
export function columnsInForce(template: PrintTemplate1200, withTracks: boolean): PrintColumn[] {
  const forced = forcedColumns(template);
  return printColumns1200.filter(
    (column) =>
      (template.columns.includes(column) || forced.includes(column)) &&
      (withTracks || !trackColumns1200.includes(column)),
  );
}
