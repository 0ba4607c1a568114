import { foldName } from "../../../shared/text";
import { derived } from "./derived";
import { displayTitle, recordArtist, recordFormat, searchYear, trackArtist } from "./display";
import { genreFilter } from "./genres";
import { joinFieldLines, rowsToSearch } from "./joined-lines";
import { kindLabel } from "./kinds";
import { gatherLetterMatches, letterMatches } from "./letter-matches";
import {
  buildMatchReport,
  type FoldedQuery,
  foldLines,
  foldQuery,
  linesMatch,
  type MatchReport,
} from "./names";
import type { MediaRecord, MediaTrack } from "./record";
import { firstMatches, matchRows, orderMatches, type RowMatches } from "./relevance";
import { albumRows, type ListRow } from "./rows";
import {
  type FieldQueries,
  findTracks,
  foldFieldQueries,
  isSet,
  locationKey,
  matchesFields,
  type SearchFilters,
  trackMatches,
} from "./search-filters";
import { fieldLines, foldNames, ownArtist, trackWords, wordsOf } from "./search-texts";
import { sortRecords } from "./sort";
import { type PlacedQuery, takeSpokenPlaces } from "./spoken-places";

type Test = (record: MediaRecord, row: ListRow) => boolean;

interface Search {
  /** The media that pass, in the order of the active sort. */
  found: readonly ListRow[];
  /** How well they fit, once somebody asked for their order. */
  matches: RowMatches | undefined;
  /** The same, the best matches first. */
  ordered?: readonly ListRow[];
}

/** A screen asks for the same search several times: for its report, its hits and its rows. */
const searchesOf = derived((_records: readonly MediaRecord[]) => new Map<string, Search>());
const KEPT_SEARCHES = 8;

/**
 * Folds what typed texts are compared with, record by record, for moments when the page has nothing else to do. Only a
 * spoken question needs more, and may take longer.
 */
export function* prepareSearch(
  records: readonly MediaRecord[],
  { sort, locale }: SearchFilters = {},
): Generator<unknown, void> {
  const rows = albumRows(sortRecords(records, sort, locale));
  for (const row of rows) yield row.lines;
  yield* joinFieldLines(rows);
  yield* gatherLetterMatches(rows);
}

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
  search.matches ??= matchRows(search.found, { ...filters, query });
  const rows =
    search.ordered?.slice(0, first) ?? firstMatches(search.matches, first, filters.sort, filters.locale);
  return { rows, count: search.found.length };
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
    const tests = createTests(takeSpokenPlaces(query), filters);
    // Where titles are asked for, a single test is the one for them.
    const matches = tests.length === 1 ? letterMatches(sortedRows(records, filters), filters) : undefined;
    const found =
      matches?.rows ??
      candidates(records, query, filters).filter((row) => tests.every((passes) => passes(row.album, row)));
    search = { found, matches };
    searches.set(name, search);
    for (const oldest of [...searches.keys()].slice(0, -KEPT_SEARCHES)) searches.delete(oldest);
  }
  return search;
}

function sortedRows(records: readonly MediaRecord[], { sort, locale }: SearchFilters): readonly ListRow[] {
  return albumRows(sortRecords(records, sort, locale));
}

const texts = ["artist", "album", "track"] as const satisfies readonly (keyof SearchFilters)[];

/**
 * The rows among which a search can find something. Each letter that is typed leaves less of what the half words before
 * it have found, and whole words are among the half ones.
 */
function candidates(
  records: readonly MediaRecord[],
  query: string,
  filters: SearchFilters,
): readonly ListRow[] {
  const { matchMode = "text" } = filters;
  const rows = sortedRows(records, filters);
  if (!texts.some((name) => isSet(filters[name]))) return rows;
  if (matchMode === "text") return findSearch(records, query, { ...filters, matchMode: "half" }).found;
  const searches = searchesOf(records);
  for (const name of texts) {
    const typed = filters[name] ?? "";
    for (let end = typed.length - 1; end > 1; end--) {
      const wider = searches.get(searchName(query, { ...filters, [name]: typed.slice(0, end) }));
      if (wider && goesOn(typed.slice(0, end), typed, name === "artist")) return wider.found;
    }
  }
  return rowsToSearch(rows, foldFieldQueries(filters));
}

/** Whether all that the longer text finds by half words is found by the shorter one too. Folds may turn both around. */
function goesOn(shorter: string, longer: string, nameMode: boolean): boolean {
  const [first, second] = [foldQuery(shorter, "half", nameMode), foldQuery(longer, "half", nameMode)];
  return first.mode === "half" && second.text.startsWith(first.text);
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
  const fields = foldFieldQueries(filters);
  if (fields.artist || fields.album || fields.track) {
    tests.push((_, { lines }) => matchesFields(lines, fields));
  }
  const words = foldQuery(foldName(query.query), filters.matchMode);
  if (words.text !== "")
    tests.push(words.mode === "start" ? startTest(words, fields) : wordsTest(words, fields));
  return tests;
}

function isChosen(filter: string | undefined): filter is string {
  return isSet(filter) && filter !== "all";
}

const placeOf = derived((record: MediaRecord) => ({
  shelf: locationKey(record.shelf),
  position: locationKey(record.position),
}));

/** Whether a record says every word, by itself or together with one of its tracks. */
function wordsTest(query: FoldedQuery, fields: FieldQueries): Test {
  return (record) => {
    const words = wordsOf(record);
    if (linesMatch([words.record, words.artist], query)) return true;
    if (!linesMatch([words.record, words.artist, words.tracks], query)) return false;
    return findTracks(record, fields).some((track) => {
      const ofTrack = [trackWords(record, track), words.record];
      // Next to a track's own artist the record's doesn't count.
      return linesMatch(ownArtist(track) === "" ? [...ofTrack, words.artist] : ofTrack, query);
    });
  };
}

/** Whether a name of the record or of one of its tracks begins with the query, or artist and title together do. */
function startTest(query: FoldedQuery, fields: FieldQueries): Test {
  const [first, ...others] = query.words;
  return (record) => {
    const tracks = findTracks(record, fields);
    const { lines } = foldNames(record, tracks);
    if (linesMatch([lines], query)) return true;
    if (others.length === 0 || !lines.includes(`\n${first?.text}`)) return false;
    return linesMatch([foldLines(joinedNames(record, tracks))], query);
  };
}

function joinedNames(record: MediaRecord, tracks: readonly MediaTrack[]): string[] {
  const pairs = [[recordArtist(record), displayTitle(record)]];
  for (const track of tracks) pairs.push([trackArtist(record, track), track.title]);
  return pairs.flatMap(([artist, title]) => [`${artist} ${title}`, `${title} ${artist}`]);
}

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
