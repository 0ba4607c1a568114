/**
 * The lists that were found last. Whoever scrolls on, empties the search or has found out how a text is meant asks for
 * one of them again, and needn't wait for another look through the whole library.
 */
import type { MusicQuery1500 } from "../../shared/music";
import type { Catalogue } from "../catalogue/catalogue";
import { dropOldest } from "../values";
import type { SearchRow } from "./search-data";

interface FoundList {
  readonly found: readonly SearchRow[];
  readonly suggestions: readonly string[];
}

/** They belong to one revision of the catalogue. */
export interface FoundLists {
  readonly revision: number;
  readonly lists: Map<string, FoundList>;
}

const MOST_LISTS = 4;

export async function keepFound(
  { caches, revision }: Catalogue,
  query: MusicQuery1500,
  find: () => Promise<FoundList>,
): Promise<FoundList> {
  const name = nameOf(query);
  if (name === undefined) return find();
  if (caches.found?.revision !== revision) caches.found = { revision, lists: new Map() };
  const { lists } = caches.found;
  const list = lists.get(name) ?? (await find());
  lists.delete(name);
  lists.set(name, list);
  dropOldest(lists, MOST_LISTS);
  return list;
}

/** Nothing for lists that also change without the catalogue: with its sources, the collection or the settings. */
function nameOf(query: MusicQuery1500): string | undefined {
  const { mediaFilter, oldies, recordIds, source110 } = query;
  if (mediaFilter || oldies || recordIds || source110) return undefined;
  const { album, albumId, excludeDisliked, favourite, genres, languages, letter, matchMode } = query;
  const { playerSearch1970, playlistId, q, sortBy, sortDirection, topFavourite110, view } = query;
  const { yearFrom110, yearTo110 } = query;
  return JSON.stringify([
    [album, albumId, excludeDisliked, favourite, genres, languages, letter, matchMode, playerSearch1970],
    [playlistId, q, sortBy, sortDirection, topFavourite110, view, yearFrom110, yearTo110],
  ]);
}
