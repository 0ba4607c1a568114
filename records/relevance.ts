import { collatorFor } from "../shared/collate";
import { foldName } from "../shared/text";
import { type Column, firstInOrder, sortByColumns, textColumn } from "./columns";
import { derived } from "./derived";
import { displayTitle, recordArtist, seriesName, trackArtist } from "./display";
import { type FoldedQuery, foldQuery, joinLines, type NameMatch, rankLines, rankNames } from "./names";
import type { MediaTrack } from "./record";
import type { ListRow } from "./rows";
import {
  type FieldQueries,
  findTracks,
  foldFieldQueries,
  isSet,
  type SearchFilters,
  trackMatches,
} from "./search-filters";
import { foldNames } from "./search-texts";
import { isDefaultSort, type SortCriterion } from "./sort";
import { takeSpokenPlaces } from "./spoken/places";

/** How well a row fits what was typed. */
interface RowRelevance {
  /** One tier of `rankNameMatch` for each filter that is set; lower is better. */
  ranks: number[];
  /** The name that fits, or the record's artist. */
  name: string;
}

/** The queries of a search, folded once for all its rows. */
interface RelevanceQueries {
  fields: FieldQueries;
  query?: FoldedQuery;
}

const foldQueries = derived((filters: SearchFilters): RelevanceQueries => {
  const query = isSet(filters.query) ? takeSpokenPlaces(filters.query).query : "";
  return {
    fields: foldFieldQueries(filters),
    query: isSet(query) ? foldQuery(foldName(query)) : undefined,
  };
});

export function rowRelevance(row: ListRow, filters: SearchFilters): RowRelevance {
  const matches = matchNames(row, foldQueries(filters));
  return { ranks: matches.map(({ rank }) => rank), name: bestName(row, matches) };
}

function bestName({ album }: ListRow, matches: readonly NameMatch[]): string {
  return matches.find(({ name }) => name !== "")?.name ?? recordArtist(album);
}

/** One match for each filter that is set. */
function matchNames(row: ListRow, { fields, query }: RelevanceQueries): NameMatch[] {
  const { album } = row;
  const matches: NameMatch[] = [];
  if (fields.artist) matches.push(rankArtists(row, fields, fields.artist));
  if (fields.album) matches.push(rankNames([displayTitle(album), seriesName(album)], fields.album));
  if (fields.track) matches.push(rankTitles(row, fields, fields.track));
  if (query) {
    const { names, lines } = foldNames(album, tracksOf(row, fields));
    const { rank, line } = rankLines(lines, query);
    matches.push({ rank, name: names[line] ?? "" });
  }
  return matches;
}

/** The tracks of a row that the search asked for. */
function tracksOf({ album, track }: ListRow, fields: FieldQueries): readonly MediaTrack[] {
  return track ? [track] : findTracks(album, fields);
}

/** Artists are folded already. */
function rankArtists({ album, track, lines }: ListRow, fields: FieldQueries, query: FoldedQuery): NameMatch {
  const asked =
    lines.guests.length === 0
      ? []
      : lines.tracks.filter((ofTrack) => (track ? ofTrack.track === track : trackMatches(ofTrack, fields)));
  const folded = [lines.artist, ...asked.map(({ artist }) => artist)].map((line) => line.slice(1, -1));
  const { rank, line } = rankLines(joinLines(folded), query);
  if (line <= 0) return { rank, name: line < 0 ? "" : recordArtist(album) };
  const best = asked[line - 1];
  return { rank, name: best ? trackArtist(album, best.track) : "" };
}

/** So are the titles of tracks. Mostly the best of them all is one of those that the search asked for. */
function rankTitles(row: ListRow, fields: FieldQueries, query: FoldedQuery): NameMatch {
  const { titles, tracks, hasGroups } = row.lines;
  if (!row.track && !hasGroups) {
    const { rank, line } = rankLines(titles, query);
    const best = tracks[line];
    // A title that begins with what is half typed is surely among them.
    const isCertain = rank < 2 && query.mode === "half" && !fields.artist;
    if (best && (isCertain || trackMatches(best, fields))) return { rank, name: best.track.title };
  }
  const names = tracksOf(row, fields).flatMap(({ title, group = "" }) => [title, group]);
  return rankNames(names, query);
}

/** Rows, and how well each of them fits what was typed. */
export interface RowMatches {
  rows: readonly ListRow[];
  /** The ranks of all rows for each filter that is set. */
  tiers: readonly Column[];
  /** The names that fit. */
  names: readonly string[];
}

export function matchRows(rows: readonly ListRow[], filters: SearchFilters): RowMatches {
  const queries = foldQueries(filters);
  const { artist, album, track } = queries.fields;
  const asked = [artist, album, track, queries.query].filter((query) => query !== undefined);
  if (asked.length === 0) return { rows, tiers: [], names: [] };
  const tiers = asked.map((): number[] => []);
  const names = rows.map((row) => {
    const matches = matchNames(row, queries);
    for (const [filter, { rank }] of matches.entries()) tiers[filter]?.push(rank);
    return bestName(row, matches);
  });
  return { rows, tiers, names };
}

/** Puts exact names first, then beginnings, then words. What fits equally well keeps its order. */
export function orderByRelevance(
  rows: readonly ListRow[],
  filters: SearchFilters,
  sort?: readonly SortCriterion[],
  locale?: string,
): readonly ListRow[] {
  return orderMatches(matchRows(rows, filters), sort, locale);
}

/** `orderByRelevance` for rows that are compared already. */
export function orderMatches(
  { rows, tiers, names }: RowMatches,
  sort?: readonly SortCriterion[],
  locale = "de-DE",
): readonly ListRow[] {
  if (!fitsAny(tiers)) return rows;
  if (!isDefaultSort(sort)) return sortByColumns(rows, tiers);
  // Places say nothing about what was typed, so names decide between rows that fit equally well.
  const collator = collatorFor(locale);
  return sortByColumns(rows, [...tiers, textColumn(names, collator)], compareMedia(collator));
}

/** As many as a search shows at once. */
const FIRST_MATCHES = 30;

const firstOfMatches = derived((_matches: RowMatches) => new Map<string, readonly ListRow[]>());

/** The first rows of `orderMatches`, known much sooner than all of them, and at once when somebody asks again. */
export function firstMatches(
  matches: RowMatches,
  count = FIRST_MATCHES,
  sort?: readonly SortCriterion[],
  locale = "de-DE",
): readonly ListRow[] {
  if (!fitsAny(matches.tiers) || !isDefaultSort(sort)) {
    return orderMatches(matches, sort, locale).slice(0, count);
  }
  const known = firstOfMatches(matches);
  let first = known.get(locale) ?? [];
  if (first.length < Math.min(count, matches.rows.length)) {
    first = findFirst(matches, Math.max(count, FIRST_MATCHES), locale);
    known.set(locale, first);
  }
  return first.slice(0, count);
}

function findFirst({ rows, tiers, names }: RowMatches, count: number, locale: string): readonly ListRow[] {
  const collator = collatorFor(locale);
  const compareRows = compareMedia(collator);
  const first = firstInOrder(rows.keys(), count, (a, b) => {
    for (const ranks of tiers) if (ranks[a] !== ranks[b]) return (ranks[a] ?? 0) - (ranks[b] ?? 0);
    const byName = collator.compare(names[a] ?? "", names[b] ?? "");
    return byName || compareRows(rows[a] as ListRow, rows[b] as ListRow);
  });
  return first.map((index) => rows[index] as ListRow);
}

function fitsAny(tiers: readonly Column[]): boolean {
  return tiers.some((ranks) => ranks.some((rank) => rank < 3));
}

function compareMedia({ compare }: Intl.Collator): (a: ListRow, b: ListRow) => number {
  return ({ album: a }, { album: b }) =>
    compare(recordArtist(a), recordArtist(b)) || compare(displayTitle(a), displayTitle(b));
}
