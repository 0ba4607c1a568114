/** Which media and songs an export writes. All formats draw them in the same way. */
import { CULTURES, type Language } from "../../../shared/languages";
import { listRows } from "../../../ui/collection/rules/list-rows";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import type { ListRow } from "../../../ui/collection/rules/rows";
import type { SearchFilters } from "../../../ui/collection/rules/search-filters";
import {
  normalizeSort,
  type SortCriterion,
  sortRecords,
  usesTrackSort,
} from "../../../ui/collection/rules/sort";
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

export function drawSelection(
  records: readonly MediaRecord[],
  { filters, includeTracks, lang, ...options }: SelectionExportOptions,
): Selection {
  const language = exportLanguage(lang);
  const locale = CULTURES[language];
  const sort = normalizeSort(options.sort ?? filters?.sort);
  const withTracks = includeTracks || usesTrackSort(sort);
  const rows = listRows(records, { sort, locale, includeTracks: withTracks, ...(filters && { filters }) });
  const chosen = [...new Set(rows.map(({ album }) => album))];
  return { language, sort, withTracks, rows, records: sortRecords(chosen, sort, locale) };
}
