import { derived } from "./derived";
import { recordFormat, searchYear } from "./display";
import { genreFilter } from "./genres";
import { isExtendedKind, kindLabel } from "./kinds";
import { gatherLetterMatches, letterMatches } from "./letter-matches";
import { buildMatchReport, type MatchReport } from "./names";
import type { MediaRecord } from "./record";
import { firstMatches, matchRows, orderMatches, type RowMatches } from "./relevance";
import { albumRows, type ListRow } from "./rows";
import { foldFieldQueries, isSet, locationKey, type SearchFilters, trackMatches } from "./search-filters";
import { fieldLines, tracksWords } from "./search-texts";
import { sortRecords } from "./sort";
import { type PlacedQuery, takeSpokenPlaces } from "./spoken/places";
import { foldTypedTexts, rowsInFront, rowsWithTexts, type TypedTexts, withoutHalfAnd } from "./typed-texts";
import { indexWords } from "./word-index";

type Test = (record: MediaRecord) => boolean;

interface Search {
  rows: readonly ListRow[];
  typed: TypedTexts;
  /** Those that pass, in the order of the active sort. */
  found: readonly ListRow[];
  /** How well they fit, once somebody asked for their order. */
  matches: RowMatches | undefined;
  /** The same, the best matches first. */
  ordered?: readonly ListRow[];
}

/** A screen asks for the same search several times: for its report, its hits and its rows. */
const searchesOf = derived((_records: readonly MediaRecord[]) => new Map<string, Search>());
const KEPT_SEARCHES = 8;

/** Works out what a search needs, row by row, for moments when the page has nothing else to do. */
export function* prepareSearch(
  records: readonly MediaRecord[],
  filters: SearchFilters = {},
  hasQuery = false,
): Generator<unknown, void> {
  yield countWithoutTracks(records);
  const rows = sortedRows(records, filters);
  for (const row of rows) yield row.lines;
  for (const name of ["artist", "album", "track"] as const) yield* indexWords(rows, name);
  yield* gatherLetterMatches(rows, filters);
  // Mostly there is no free query, whose texts are the longest.
  if (!hasQuery) return;
  for (const name of ["names", "record", "words"] as const) yield* indexWords(rows, name);
  // On a compilation, the words of a query may stand on different tracks.
  for (const { album, lines } of rows) if (lines.guests.length > 0) yield tracksWords(album);
}

/** On how many media no search finds a song, because nobody entered any. Videos and books have other contents. */
export const countWithoutTracks = derived(
  (records: readonly MediaRecord[]) =>
    records.filter((record) => record.tracks.length === 0 && !isExtendedKind(record)).length,
);

/** The records that pass the query and the filters, the best matches first. Nobody may change the list. */
export function searchRecords(
  records: readonly MediaRecord[],
  query: string,
  filters: SearchFilters,
): readonly MediaRecord[] {
  const hits = recordsOf(searchRows(records, query, filters));
  // Searched again, hits are what they are.
  searchesOf(hits).set(searchName(query, filters), findSearch(records, query, filters));
  return hits;
}

const recordsOf = derived((rows: readonly ListRow[]) => rows.map(({ album }) => album));

/** The same as rows. Nobody may change this list either. */
export function searchRows(
  records: readonly MediaRecord[],
  query: string,
  filters: SearchFilters,
): readonly ListRow[] {
  const search = findSearch(records, query, filters);
  search.matches ??= matchRows(search.found, { ...filters, query });
  search.ordered ??= orderMatches(search.matches, filters.sort, filters.locale);
  return search.ordered;
}

export interface FirstRows {
  rows: readonly ListRow[];
  /** How many there are in all. */
  count: number;
}

/** The first of the same rows, which are known sooner than all of them in order. */
export function searchFirstRows(
  records: readonly MediaRecord[],
  query: string,
  filters: SearchFilters,
  first: number,
): FirstRows {
  const search = findSearch(records, query, filters);
  const { found, ordered } = search;
  // So ends the search for whole words as long as somebody is typing one.
  if (found.length === 0) return { rows: found, count: 0 };
  const { sort, locale } = filters;
  const rows =
    ordered?.slice(0, first) ??
    firstMatches(matchesInFront(search, query, filters, first), first, sort, locale);
  return { rows, count: found.length };
}

/** Names that begin with what was typed come first, and mostly there are more of them than a screen shows. */
function matchesInFront(search: Search, query: string, filters: SearchFilters, first: number): RowMatches {
  const { rows, typed, found, matches } = search;
  if (matches) return matches;
  const inFront = new Set(rowsInFront(rows, typed));
  const matchesInFront = matchRows(
    found.filter((row) => inFront.has(row)),
    { ...filters, query },
  );
  const [ranks = []] = matchesInFront.tiers;
  if (ranks.filter((rank) => rank < 2).length >= first) return matchesInFront;
  search.matches = matchRows(found, { ...filters, query });
  return search.matches;
}

/** The records that pass the query and the filters, in the order of the active sort. */
export function findRecords(
  records: readonly MediaRecord[],
  query: string,
  filters: SearchFilters,
): readonly MediaRecord[] {
  return recordsOf(findSearch(records, query, filters).found);
}

function findSearch(records: readonly MediaRecord[], query: string, filters: SearchFilters): Search {
  const name = searchName(query, filters);
  const searches = searchesOf(records);
  let search = searches.get(name);
  if (search === undefined) {
    const rows = sortedRows(records, filters);
    const placed = takeSpokenPlaces(query);
    let typed = foldTypedTexts(placed.query, filters);
    const tests = createTests(placed, filters);
    const matches = tests.length === 0 ? letterMatches(rows, typed) : undefined;
    let found = matches?.rows ?? rowsWithTexts(rows, typed);
    const shorter = found.length === 0 ? withoutHalfAnd(typed) : undefined;
    if (shorter) {
      typed = shorter;
      found = rowsWithTexts(rows, typed);
    }
    search = {
      rows,
      typed,
      found: tests.length > 0 ? found.filter(({ album }) => tests.every((passes) => passes(album))) : found,
      matches,
    };
    searches.set(name, search);
    for (const oldest of [...searches.keys()].slice(0, -KEPT_SEARCHES)) searches.delete(oldest);
  }
  return search;
}

function sortedRows(records: readonly MediaRecord[], { sort, locale }: SearchFilters): readonly ListRow[] {
  return albumRows(sortRecords(records, sort, locale));
}

function searchName(query: string, filters: SearchFilters): string {
  const fields = Object.entries({ ...filters, query }).filter(([, value]) => value !== undefined);
  return JSON.stringify(fields.sort());
}

function createTests(query: PlacedQuery, filters: SearchFilters): Test[] {
  const tests: Test[] = [];
  const { recordFormat: format, kind, genre, onlyAvailable, yearFrom, yearTo } = filters;
  if (isChosen(format)) {
    tests.push((record) => record.kind === "Schallplatte" && recordFormat(record) === format);
  }
  if (isChosen(kind)) tests.push((record) => record.kind === kind || kindLabel(record) === kind);
  for (const shelf of [filters.shelf, query.shelf].filter(isChosen).map(locationKey)) {
    tests.push((record) => placeOf(record).shelf === shelf);
  }
  for (const position of [filters.position, query.position].filter(isSet).map(locationKey)) {
    tests.push((record) => placeOf(record).position === position);
  }
  if (isChosen(genre)) tests.push(genreFilter(genre));
  if (onlyAvailable) tests.push((record) => record.availability !== "missing");
  if (isSet(yearFrom) || isSet(yearTo)) {
    const [first, last] = [Number(yearFrom), Number(yearTo)];
    tests.push((record) => {
      const year = Number(searchYear(record));
      return year > 0 && !(isSet(yearFrom) && year < first) && !(isSet(yearTo) && year > last);
    });
  }
  return tests;
}

function isChosen(filter: string | undefined): filter is string {
  return isSet(filter) && filter !== "all";
}

const placeOf = derived((record: MediaRecord) => ({
  shelf: locationKey(record.shelf),
  position: locationKey(record.position),
}));

/** Searches for names that begin with the query and for its words, and tells whether the user has to choose. */
export function searchMatchReport(
  records: readonly MediaRecord[],
  query: string,
  filters: SearchFilters,
): MatchReport {
  const text = query || (filters.query ?? "");
  const starts = findRecords(records, text, { ...filters, matchMode: "start" });
  const texts = findRecords(records, text, { ...filters, matchMode: "text" });
  return buildMatchReport(
    [filters.artist, filters.album, filters.track, text].filter(isSet).join(" "),
    hitsOf(starts, { ...filters, matchMode: "start" }),
    hitsOf(texts, { ...filters, matchMode: "text" }),
    starts.length,
    texts.length,
  );
}

/** The found records, and the found tracks where the search asks for tracks. */
function hitsOf(records: readonly MediaRecord[], filters: SearchFilters): string[] {
  const fields = foldFieldQueries(filters);
  if (!fields.artist && !fields.track) return records.map(({ id }) => id);
  return records.flatMap((record) => [
    record.id,
    ...fieldLines(record).tracks.flatMap((lines, index) =>
      trackMatches(lines, fields) ? [JSON.stringify([record.id, index])] : [],
    ),
  ]);
}
