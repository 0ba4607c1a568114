import { collatorFor } from "../../../shared/collate";
import { foldName } from "../../../shared/text";
import { sortByColumns, textColumn } from "./columns";
import { displayTitle, recordArtist, seriesName, trackArtist } from "./display";
import { type FoldedQuery, foldQuery, type NameMatch, rankLines, rankNames } from "./names";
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
import { artistLines, foldNames, guestLines, hasGroups, trackLines } from "./search-texts";
import { isDefaultSort, type SortCriterion } from "./sort";
import { takeSpokenPlaces } from "./spoken-places";

/** How well a row fits what was typed. */
export interface RowRelevance {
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

function foldQueries(filters: SearchFilters): RelevanceQueries {
  const query = isSet(filters.query) ? takeSpokenPlaces(filters.query).query : "";
  return {
    fields: foldFieldQueries(filters),
    query: isSet(query) ? foldQuery(foldName(query)) : undefined,
  };
}

export function rowRelevance(row: ListRow, filters: SearchFilters): RowRelevance {
  return relevanceOf(row, foldQueries(filters));
}

function relevanceOf(row: ListRow, { fields, query }: RelevanceQueries): RowRelevance {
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
  return {
    ranks: matches.map(({ rank }) => rank),
    name: matches.find(({ name }) => name !== "")?.name ?? recordArtist(album),
  };
}

/** The tracks of a row that the search asked for. */
function tracksOf({ album, track }: ListRow, fields: FieldQueries): readonly MediaTrack[] {
  return track ? [track] : findTracks(album, fields);
}

/** The artist of most albums is folded already. */
function rankArtists(row: ListRow, fields: FieldQueries, query: FoldedQuery): NameMatch {
  const { album } = row;
  const artist = recordArtist(album);
  if (guestLines(album).length > 0) {
    const names = new Set([artist, ...tracksOf(row, fields).map((track) => trackArtist(album, track))]);
    return rankNames([...names], query, true);
  }
  const { rank, line } = rankLines(artistLines(album), query);
  return { rank, name: line < 0 ? "" : artist };
}

/** So are the titles of tracks. A letter finds most albums, and mostly by the beginning of a title. */
function rankTitles(row: ListRow, fields: FieldQueries, query: FoldedQuery): NameMatch {
  const { text } = query;
  if (text !== "" && !row.track && !hasGroups(row.album)) {
    const find = (fits: (titles: string) => boolean) =>
      trackLines(row.album).find((lines) => fits(lines.titles) && trackMatches(lines, fields));
    const same = find((titles) => titles === `\n${text}\n`);
    const match = same ?? find((titles) => titles.startsWith(`\n${text}`));
    if (match) return { rank: same ? 0 : 1, name: match.track.title };
  }
  const names = tracksOf(row, fields).flatMap(({ title, group = "" }) => [title, group]);
  return rankNames(names, query);
}

/** Puts exact names first, then beginnings, then words. What fits equally well keeps its order. */
export function orderByRelevance(
  rows: readonly ListRow[],
  filters: SearchFilters,
  sort?: readonly SortCriterion[],
  locale = "de-DE",
): readonly ListRow[] {
  const queries = foldQueries(filters);
  const { artist, album, track } = queries.fields;
  if (!artist && !album && !track && !queries.query) return rows;
  const relevance = rows.map((row) => relevanceOf(row, queries));
  if (!relevance.some(({ ranks }) => ranks.some((rank) => rank < 3))) return rows;

  const tiers =
    relevance[0]?.ranks.map((_, filter) => relevance.map(({ ranks }) => ranks[filter] ?? 3)) ?? [];
  if (!isDefaultSort(sort)) return sortByColumns(rows, tiers);
  // Places say nothing about what was typed, so names decide between rows that fit equally well.
  const collator = collatorFor(locale);
  const names = relevance.map(({ name }) => name);
  const artists = rows.map(({ album }) => recordArtist(album));
  return sortByColumns(rows, [...tiers, textColumn(names, collator), textColumn(artists, collator)], (a, b) =>
    collator.compare(displayTitle(a.album), displayTitle(b.album)),
  );
}
