import { foldText } from "../shared/text";
import { type FoldedQuery, foldQuery, linesMatch, type MatchMode } from "./names";
import type { MediaRecord, MediaTrack } from "./record";
import { type FieldLines, fieldLines, type TrackLines } from "./search-texts";
import type { SortCriterion } from "./sort";

/** What a search asks for besides its free query. A blank or absent filter lets everything pass. */
export interface SearchFilters {
  query?: string;
  /** "all", a kind or its label. */
  kind?: string;
  /** "all" or a record format, which only a `Schallplatte` has. */
  recordFormat?: string;
  shelf?: string;
  position?: string;
  genre?: string;
  onlyAvailable?: boolean;
  yearFrom?: number | string;
  yearTo?: number | string;
  artist?: string;
  album?: string;
  track?: string;
  /** False: an artist isn't looked for on compilations. */
  includeCompilations?: boolean;
  matchMode?: MatchMode;
  sort?: readonly SortCriterion[];
  locale?: string;
}

export function isSet(filter: string | number | undefined): filter is string | number {
  return filter !== undefined && String(filter).trim() !== "";
}

/** The texts for artist, album and track, folded once for any number of records. */
export interface FieldQueries {
  artist?: FoldedQuery;
  album?: FoldedQuery;
  track?: FoldedQuery;
  includeCompilations: boolean;
}

export function foldFieldQueries(filters: SearchFilters): FieldQueries {
  const fold = (text: string | undefined, nameMode?: boolean) =>
    isSet(text) ? foldQuery(text, filters.matchMode, nameMode) : undefined;
  return {
    artist: fold(filters.artist, true),
    album: fold(filters.album),
    track: fold(filters.track),
    includeCompilations: filters.includeCompilations ?? true,
  };
}

export function matchesFields(lines: FieldLines, queries: FieldQueries): boolean {
  const { artist, album, track, includeCompilations } = queries;
  if (album && !linesMatch([lines.album], album)) return false;
  if (track && !linesMatch([lines.titles], track)) return false;
  if (artist && !includeCompilations && lines.isCompilation) return false;
  if (track) {
    // What is one word or one beginning stands in a single title.
    const isCertain = !artist && track.text !== "" && (track.mode === "start" || track.words.length === 1);
    return isCertain || lines.tracks.some((ofTrack) => trackMatches(ofTrack, queries));
  }
  if (!artist || linesMatch([lines.artist], artist)) return true;
  // An artist may be named on a single track only.
  return lines.guests.some((guest) => linesMatch([guest], artist));
}

export function trackMatches({ titles, artist }: TrackLines, queries: FieldQueries): boolean {
  return (
    (!queries.track || linesMatch([titles], queries.track)) &&
    (!queries.artist || linesMatch([artist], queries.artist))
  );
}

/** The tracks that pass the filters for artist and track. */
export function findTracks(record: MediaRecord, queries: FieldQueries): readonly MediaTrack[] {
  if (!queries.artist && !queries.track) return record.tracks;
  return fieldLines(record)
    .tracks.filter((lines) => trackMatches(lines, queries))
    .map(({ track }) => track);
}

export function matchingTracks(record: MediaRecord, filters: SearchFilters): readonly MediaTrack[] {
  return findTracks(record, foldFieldQueries(filters));
}

export function matchesFieldFilters(record: MediaRecord, filters: SearchFilters): boolean {
  return matchesFields(fieldLines(record), foldFieldQueries(filters));
}

/** The tracks to show under a found record: those that the search asked for. */
export function highlightedTracks(record: MediaRecord, filters: SearchFilters): readonly MediaTrack[] {
  const asked = isSet(filters.artist) || isSet(filters.track);
  return asked && matchesFieldFilters(record, filters) ? matchingTracks(record, filters) : [];
}

/** The same for all ways to write a shelf or position: "A 7" is "a-7", "007" is "7". */
export function locationKey(text: unknown): string {
  const key = foldText(text).replace(/\s/g, "");
  return /^\d+$/.test(key) ? key.replace(/^0+(?=\d)/, "") : key;
}
