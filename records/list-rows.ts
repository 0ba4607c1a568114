import { type Steps, takeAllSteps } from "../shared/steps";
import { linesMatch } from "./names";
import type { MediaRecord } from "./record";
import { orderByRelevance } from "./relevance";
import { albumRow, albumRows, type ListRow, trackRows } from "./rows";
import { type FirstRows, findRecords, searchFirstRows, searchRows } from "./search";
import { type FieldQueries, foldFieldQueries, type SearchFilters, trackMatches } from "./search-filters";
import { fieldLines } from "./search-texts";
import {
  normalizeSort,
  type SortCriterion,
  sortRecordsInSteps,
  sortRowsInSteps,
  usesTrackSort,
} from "./sort";

interface ListOptions {
  sort?: readonly SortCriterion[];
  locale?: string;
  /** One row for each track. A sort by a track key does so in any case. */
  includeTracks?: boolean;
  filters?: SearchFilters;
}

/** The rows of a list of media: for the screen, for print and for exports. */
export function listRows(records: readonly MediaRecord[], options?: ListOptions): readonly ListRow[] {
  return takeAllSteps(listRowsInSteps(records, options));
}

const RECORDS_OF_STEP = 50;

/** A large collection has hundreds of thousands of tracks. */
export function* listRowsInSteps(
  records: readonly MediaRecord[],
  options: ListOptions = {},
): Steps<readonly ListRow[]> {
  const { filters, includeTracks = false } = options;
  const sort = normalizeSort(options.sort ?? filters?.sort);
  const locale = options.locale ?? filters?.locale ?? "de-DE";
  const search = filters && { ...filters, sort, locale };
  const query = filters?.query ?? "";
  const byTrack = usesTrackSort(sort);
  const sorted = yield* sortRecordsInSteps(records, sort, locale);
  if (!byTrack && !includeTracks) {
    return search ? searchRows(records, query, search) : albumRows(sorted);
  }

  const found = search ? findRecords(records, query, search) : sorted;
  yield;
  const fields = foldFieldQueries(filters ?? {});
  const rows: ListRow[] = [];
  for (const [index, record] of found.entries()) {
    rows.push(...rowsOf(record, fields));
    if (index % RECORDS_OF_STEP === 0) yield;
  }
  const ordered = byTrack ? yield* sortRowsInSteps(rows, sort, locale) : rows;
  return orderByRelevance(ordered, filters ?? {}, sort, locale);
}

/** What a search lists first, and how many rows there are: known sooner than all rows in their order. */
export function firstListRows(
  records: readonly MediaRecord[],
  filters: SearchFilters,
  first: number,
): FirstRows {
  const { query = "", locale = "de-DE" } = filters;
  const sort = normalizeSort(filters.sort);
  if (!usesTrackSort(sort)) return searchFirstRows(records, query, { ...filters, sort, locale }, first);
  const rows = listRows(records, { filters });
  return { rows, count: rows.length };
}

/** All tracks of a record, or only those that the search is about. */
function rowsOf(record: MediaRecord, fields: FieldQueries): readonly ListRow[] {
  const rows = trackRows(record);
  const lines = fieldLines(record);
  const byArtist = !fields.artist || linesMatch([lines.artist], fields.artist);
  if (fields.track || !byArtist) {
    return rows.filter((_, index) => lines.tracks[index] && trackMatches(lines.tracks[index], fields));
  }
  return rows.length > 0 ? rows : [albumRow(record)];
}
