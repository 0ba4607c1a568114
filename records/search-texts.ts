import { foldName, foldPlain } from "../shared/text";
import { derived } from "./derived";
import {
  cleanArtist,
  displayTitle,
  extrasText,
  isCompilation,
  joinPresent,
  recordArtist,
  seriesName,
  trackArtist,
} from "./display";
import { kindLabel } from "./kinds";
import { foldLines, joinLines } from "./names";
import type { MediaRecord, MediaTrack } from "./record";

/*
 * What searches compare, folded once for each record. All of it is text in lines (see `foldLines`), because millions of
 * small objects would cost more time and memory than the search itself.
 */

/** The names by which a record is looked for. */
export function recordNames(record: MediaRecord, withArtist = true): string[] {
  const artist = withArtist ? recordArtist(record) : "";
  return [artist, displayTitle(record), seriesName(record)].filter((name) => name !== "");
}

export function trackNames(record: MediaRecord, track: MediaTrack): string[] {
  const { title, group = "", lead_actor = "" } = track;
  return [title, trackArtist(record, track), group, lead_actor].filter((name) => name !== "");
}

interface FoldedNames {
  names: readonly string[];
  /** The folded names, a line each. */
  lines: string;
}

/** The names of a record and of some of its tracks, each once. */
export function foldNames(record: MediaRecord, tracks: readonly MediaTrack[]): FoldedNames {
  if (tracks === record.tracks) return allNames(record);
  return foldDistinct(record, tracks);
}

const allNames = derived((record: MediaRecord) => foldDistinct(record, record.tracks));

function foldDistinct(record: MediaRecord, tracks: readonly MediaTrack[]): FoldedNames {
  const distinct = new Set(recordNames(record));
  for (const track of tracks) for (const name of trackNames(record, track)) distinct.add(name);
  const names = [...distinct];
  return { names, lines: foldLines(names) };
}

/** What the filters for artist and track look at. */
export interface TrackLines {
  track: MediaTrack;
  titles: string;
  artist: string;
}

/** What the filters for artist, album and track look at. */
export interface FieldLines {
  artist: string;
  album: string;
  tracks: readonly TrackLines[];
  /** The titles of all tracks, so that one text tells of most records that none is meant. */
  titles: string;
  /** Whether tracks stand together under a name of their own, such as a symphony's movements. */
  hasGroups: boolean;
  isCompilation: boolean;
  /** The artists of single tracks, each once, besides the record's own. Most records have none. */
  guests: readonly string[];
}

export const fieldLines = derived((record: MediaRecord): FieldLines => {
  const ownName = recordArtist(record);
  const artist = foldLines([ownName], true);
  const tracks = record.tracks.map((track): TrackLines => {
    const { title, group } = track;
    const name = trackArtist(record, track);
    return {
      track,
      titles: foldLines(group ? [title, group, `${group} ${title}`] : [title]),
      artist: name === ownName ? artist : foldLines([name], true),
    };
  });
  const artists = new Set(tracks.map((track) => track.artist));
  artists.delete(artist);
  return {
    artist,
    album: foldLines([displayTitle(record), seriesName(record), extrasText(record)]),
    tracks,
    titles: joinLines(tracks.map(({ titles }) => titles.slice(1, -1))),
    isCompilation: isCompilation(record),
    hasGroups: record.tracks.some(({ group }) => group),
    guests: [...artists],
  };
});

/** The words that a free query may name. */
interface RecordWords {
  /** Everything that the record says, its artist apart. */
  record: string;
  artist: string;
  /** What its tracks say besides. */
  tracks: string;
}

export const wordsOf = derived((record: MediaRecord): RecordWords => {
  const values: unknown[] = [
    displayTitle(record),
    seriesName(record),
    kindLabel(record),
    record.kind,
    record.format,
    record.year,
    record.discogs_year,
    record.shelf,
    record.position,
    record.notes,
    record.discogs_id,
    extrasText(record),
  ];
  for (const terms of [record.genres, record.styles, record.labels]) if (terms) values.push(...terms);

  const artists = new Set(record.tracks.map((track) => trackArtist(record, track)));
  const trackValues = Array.from(artists, foldName);
  for (const { group, year, notes } of record.tracks) {
    for (const value of [group, year, notes]) if (value) trackValues.push(value);
  }
  return {
    record: foldWords(values),
    artist: foldWords([foldName(cleanArtist(record))]),
    tracks: foldWords(trackValues),
  };
});

/** The folded words of each track. Few records are asked for them, which say too little by themselves. */
export const tracksWords = derived((record: MediaRecord): readonly string[] =>
  record.tracks.map((track) => trackWords(record, track)),
);

function trackWords(record: MediaRecord, track: MediaTrack): string {
  const artist = foldName(trackArtist(record, track));
  const { title, group, year, lead_actor, genre, notes } = track;
  return foldWords([title, artist, group, year, lead_actor, genre, notes]);
}

export function ownArtist(track: MediaTrack): string {
  return track.artist?.trim() ?? "";
}

function foldWords(values: readonly unknown[]): string {
  const words = foldPlain(joinPresent(values));
  // A query has these names in one spelling only, whichever was typed.
  return joinLines(/\b(?:ac dc|ccr)\b/.test(words) ? [words, foldName(words)] : [words]);
}
