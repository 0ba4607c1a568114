/** What the criteria of the collection page find, and in which order it shows. */

import { derived } from "../../../records/derived";
import { mediaKinds, normalizeVisibleKinds } from "../../../records/kinds";
import { firstListRows, listRows } from "../../../records/list-rows";
import type { MediaRecord } from "../../../records/record";
import type { ListRow } from "../../../records/rows";
import type { FirstRows } from "../../../records/search";
import type { SearchFilters } from "../../../records/search-filters";
import type { AppPreferences } from "../../../records/settings/preferences";
import { CULTURES } from "../../../shared/languages";
import { displaySort } from "./display-sort";
import type { SearchCriteria } from "./search-criteria";

const listsOfKinds = derived((_items: readonly MediaRecord[]) => new Map<string, readonly MediaRecord[]>());

/** The media of the kinds that the interface shows; the same list as long as neither changes. */
export function findVisibleItems(
  items: readonly MediaRecord[],
  { visibleKinds }: Pick<AppPreferences, "visibleKinds">,
): readonly MediaRecord[] {
  const kinds = normalizeVisibleKinds(visibleKinds);
  const lists = listsOfKinds(items);
  const name = kinds.join();
  let visible = lists.get(name);
  if (visible === undefined) {
    visible = items.filter(({ kind }) => kinds.includes(kind));
    lists.set(name, visible);
  }
  return visible;
}

/** Those of all other kinds. */
export function findHiddenItems(
  items: readonly MediaRecord[],
  { visibleKinds }: Pick<AppPreferences, "visibleKinds">,
): readonly MediaRecord[] {
  const visible = normalizeVisibleKinds(visibleKinds);
  const hidden = mediaKinds.filter((kind) => !visible.includes(kind));
  return hidden.length > 0 ? findVisibleItems(items, { visibleKinds: hidden }) : [];
}

export function searchFilters(
  criteria: SearchCriteria,
  preferences: Pick<AppPreferences, "lang" | "printTemplate">,
): SearchFilters {
  const { matchMode, yearFrom, yearTo, ...others } = criteria;
  return {
    ...others,
    yearFrom: typedYear(yearFrom),
    yearTo: typedYear(yearTo),
    ...(matchMode && { matchMode }),
    sort: displaySort(preferences),
    locale: CULTURES[preferences.lang],
  };
}

/** A year counts once all of it is typed: none is as early as its first digits, and the list would come and go. */
function typedYear(year: string): string {
  return /^\d{4}$/.test(year) ? year : "";
}

/** What a search found, and how its texts were meant. */
export interface FoundMedia {
  rows: readonly ListRow[];
  filters: SearchFilters;
}

export function findMedia(visibleItems: readonly MediaRecord[], filters: SearchFilters): FoundMedia {
  const rows = listRows(visibleItems, { filters });
  if (rows.length > 0 || filters.matchMode) return { rows, filters };
  return { rows: listRows(visibleItems, { filters: halfWords(filters) }), filters: halfWords(filters) };
}

/** The same with no more than the first rows, and the number of all. */
export function findFirstMedia(
  visibleItems: readonly MediaRecord[],
  filters: SearchFilters,
  first: number,
): FoundMedia & FirstRows {
  const found = firstListRows(visibleItems, filters, first);
  if (found.count > 0 || filters.matchMode) return { ...found, filters };
  return { ...firstListRows(visibleItems, halfWords(filters), first), filters: halfWords(filters) };
}

/** Whoever is still typing means half a word. */
const halfWords = derived((filters: SearchFilters): SearchFilters => ({ ...filters, matchMode: "half" }));
