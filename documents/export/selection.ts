/** Which media and songs an export writes. All formats draw them in the same way. */

import { listRowsInSteps } from "../../records/list-rows";
import type { MediaRecord } from "../../records/record";
import { albumRow, type ListRow, trackRows } from "../../records/rows";
import type { SearchFilters } from "../../records/search-filters";
import { normalizeSort, type SortCriterion, sortRecords, usesTrackSort } from "../../records/sort";
import { CULTURES, type Language } from "../../shared/languages";
import { answerOthers, forEachInSlices, takeInSlices } from "../../shared/slices";
import { exportLanguage } from "./columns";

export interface SelectionExportOptions {
  includeTracks: boolean;
  /** The search that found the media; it also chooses among their songs. */
  filters?: SearchFilters;
  /** The interface's. */
  lang: string;
  /** Absent: that of the filters. */
  sort?: readonly SortCriterion[];
  /** As it is stored; only the sheet for printing needs it. */
  printTemplate?: unknown;
}

export interface Selection {
  language: Language;
  sort: SortCriterion[];
  /** One row for each song instead of each medium. */
  withTracks: boolean;
  rows: readonly ListRow[];
  /** The media of the rows, each once and in their own order. */
  records: readonly MediaRecord[];
}

/** `records`: those that the filters choose from. */
export async function drawSelection(
  records: readonly MediaRecord[],
  { filters, includeTracks, lang, ...options }: SelectionExportOptions,
): Promise<Selection> {
  const language = exportLanguage(lang);
  const locale = CULTURES[language];
  const sort = normalizeSort(options.sort ?? filters?.sort);
  const withTracks = includeTracks || usesTrackSort(sort);
  // The long part of drawing the rows; what was worked out for a record stays.
  await forEachInSlices(records, (record) => {
    albumRow(record).lines;
    if (withTracks) trackRows(record);
  });
  const rows = await takeInSlices(
    listRowsInSteps(records, { sort, locale, includeTracks: withTracks, ...(filters && { filters }) }),
  );
  await answerOthers();
  const chosen = new Set<MediaRecord>();
  for (const { album } of rows) chosen.add(album);
  const sorted = sortRecords(records, sort, locale).filter((record) => chosen.has(record));
  return { language, sort, withTracks, rows, records: sorted };
}
