/*
 * Turns the albums, mixes, cassette and comic into finished media records. Albums are first broken
 * into timed songs, which then serve the albums, their vinyl pressings and the mixes alike. Each
 * source gives drafts, which are sorted by kind before they get ids, shelves and conditions. One
 * random generator runs through all of this, so the result is the same at every run, but an added,
 * removed or reordered draw changes what is drawn after it.
 */
import { kindLabel, type MediaKind, mediaKinds } from "../../ui/collection/rules/kinds";
import type { MediaRecord, MediaTrack } from "../../ui/collection/rules/record";
import { type Album, albums } from "./albums";
import { makeComicCatalogue } from "./comics";
import { type Mix, mixes } from "./mixes";
import { cassette, cassetteItems, comic } from "./others";
import { pick, type Random, seededRandom, shuffled } from "./random";

interface Song {
  title: string;
  artist: string;
  seconds: number;
  album: Album;
}

/** What is told of a medium; place, condition and identity follow. */
type Draft = Pick<MediaRecord, "kind" | "artist" | "title" | "year" | "notes" | "tracks"> &
  Partial<MediaRecord>;

/**
 * Each kind has two shelves reserved, so a kind with more than 20 media would run into the shelves
 * of the next.
 */
const MEDIA_ON_A_SHELF = 10;
const LONGEST_SONG_OF_A_MIX = 430;

/** The sample data: a hundred media of somebody who has collected for forty years. */
export function makeSampleMedia(): MediaRecord[] {
  const random = seededRandom(1966);
  // The songs are made once and looked up by album object, so a pressing on vinyl and a mix show
  // the same lengths as the album.
  const songsOf = new Map(albums.map((album) => [album, albumSongs(random, album)]));
  const songs = [...songsOf.values()].flat();
  const drafts: Draft[] = [
    ...albums.map((album) => albumDraft(random, album, songsOf.get(album) ?? [])),
    ...albums.flatMap((album) => vinylDrafts(random, album, songsOf.get(album) ?? [])),
    ...mixes.map((mix) => mixDraft(random, mix, songs)),
    cassetteDraft(),
    comicDraft(),
  ];
  // The sort is stable: within a kind, albums come first, then vinyl pressings, then mixes. Ids
  // follow this order.
  return drafts
    .sort((a, b) => mediaKinds.indexOf(a.kind) - mediaKinds.indexOf(b.kind))
    .map((draft, index, all) => {
      // Counts from 0 within the kind, which works only because the media of a kind now stand
      // together.
      const place = index - all.findIndex(({ kind }) => kind === draft.kind);
      return finish(random, draft, index + 1, place);
    });
}

/**
 * Shares the playing time of the album among its songs by random weights from 0.65 to 1.45. With
 * equal weights, 10 songs in 40 minutes would get 240 seconds each. Rounding can move the sum by a
 * few seconds.
 */
function albumSongs(random: Random, album: Album): Song[] {
  const names = album.songs.split("|").map((name) => typographic(name.replace(/\s+/g, " ").trim()));
  const weights = names.map(() => 0.65 + random() * 0.8);
  const weight = weights.reduce((sum, share) => sum + share, 0);
  return names.map((name, index) => {
    // On a compilation each name has the form "artist: title" with a single ": ", as anything
    // after a second one would be lost. Other albums fall back to the album's artist.
    const [artist, title] = album.more?.compilation ? name.split(": ") : [];
    const seconds = Math.round((album.minutes * 60 * (weights[index] ?? 0)) / weight);
    return { title: title ?? name, artist: artist ?? album.artist, seconds, album };
  });
}

function albumDraft(random: Random, album: Album, songs: readonly Song[]): Draft {
  const { kind, artist, title, year, genres, styles, label, story, more } = album;
  const discs = more?.discs ?? 1;
  const draft: Draft = {
    kind,
    artist,
    title: typographic(title),
    year: String(year),
    notes: story,
    genres,
    styles,
    tracks: tracksOn(kind, discs, songs, more?.compilation),
    ...more,
  };
  // Draws a number only if there is a label, so adding or removing one changes the later draws.
  if (label) draft.labels = [`${label} · ${catalogueNumber(random, label)}`];
  return draft;
}

/**
 * Returns an empty list for an album without a pressing, so flatMap adds nothing. Replacing "more"
 * as a whole drops the disc count and leaves one record with two sides.
 */
function vinylDrafts(random: Random, album: Album, songs: readonly Song[]): Draft[] {
  if (!album.alsoOnVinyl) return [];
  const pressing: Album = {
    ...album,
    ...album.alsoOnVinyl,
    kind: "Schallplatte",
    more: { record_format: "lp" },
  };
  return [albumDraft(random, pressing, songs)];
}

function mixDraft(random: Random, mix: Mix, songs: readonly Song[]): Draft {
  const chosen = chooseSongs(random, mix, songs);
  const genres = [...new Set(chosen.flatMap(({ album }) => album.genres))];
  return {
    kind: mix.kind,
    artist: "Verschiedene",
    title: mix.title,
    year: String(mix.year),
    notes: mix.story,
    compilation: true,
    genres,
    styles: [],
    tracks: tracksOn(mix.kind, 1, chosen, true),
  };
}

/** The artists take turns. */
function chooseSongs(
  random: Random,
  { title, year, from, songs: wanted }: Mix,
  songs: readonly Song[],
): Song[] {
  // Genres or the album's artist must match, and 430 seconds, or 7:10, is the longest song
  // allowed.
  const fitting = songs.filter(
    ({ album, seconds }) =>
      album.label &&
      album.year <= year &&
      seconds <= LONGEST_SONG_OF_A_MIX &&
      !album.genres.includes("Non-Music") &&
      [...album.genres, album.artist].some((name) => from.includes(name)),
  );
  const artists = [...new Set(fitting.map(({ artist }) => artist))];
  const turns = artists.map((name) =>
    shuffled(
      random,
      fitting.filter(({ artist }) => artist === name),
    ),
  );
  const chosen = new Map<string, Song>();
  // Each round takes one more song from each artist who has any left. For 5 songs, with five by
  // one artist and two by another, the rounds give 2, 2 and 1. An empty round means that nothing
  // is left, and the error keeps the loop from running forever.
  for (let turn = 0; chosen.size < wanted; turn++) {
    const round = turns.flatMap((ofArtist) => ofArtist[turn] ?? []);
    if (round.length === 0) throw new Error(`"${title}" finds only ${chosen.size} songs`);
    for (const song of shuffled(random, round)) {
      if (chosen.size < wanted) chosen.set(`${song.artist}: ${song.title}`, song);
    }
  }
  return [...chosen.values()];
}

/**
 * Positions read "B3" on media with sides, "2-03" on one of several discs and "3" on a single
 * disc. Side letters run on over the discs, so a second record has C and D.
 */
function tracksOn(kind: MediaKind, discs: number, songs: readonly Song[], ownArtists = false): MediaTrack[] {
  const hasSides = kind === "Schallplatte" || kind === "MC" || kind === "TB";
  const hasCounter = kind === "MC" || kind === "TB";
  const parts = splitEvenly(songs, hasSides ? discs * 2 : discs);
  return parts.flatMap((part, partIndex) => {
    const side = String.fromCharCode("A".charCodeAt(0) + partIndex);
    let elapsed = 0;
    return part.map(({ title, artist, seconds }, index) => {
      const number = String(index + 1);
      const onDisc = discs > 1 ? `${partIndex + 1}-${number.padStart(2, "0")}` : number;
      const track: MediaTrack = {
        title,
        position: hasSides ? side + number : onDisc,
        duration: clockTime(seconds),
      };
      if (ownArtists) track.artist = artist;
      if (hasSides) track.side = side;
      // A counter turns once in about two seconds.
      if (hasCounter) track.counter = String(Math.round(elapsed / 2)).padStart(4, "0");
      // Added after the counter is set, so each side starts at 0000.
      elapsed += seconds;
      return track;
    });
  });
}

/** Puts songs on so many sides or discs of about the same length, in their order. */
function splitEvenly(songs: readonly Song[], parts: number): Song[][] {
  const total = songs.reduce((sum, { seconds }) => sum + seconds, 0);
  const result: Song[][] = Array.from({ length: parts }, () => []);
  let elapsed = 0;
  for (const song of songs) {
    // The middle of a song decides where it goes. Songs of 300, 200, 200 and 300 seconds have
    // their middles at 150, 400, 600 and 850 of 1000, so two go on each of two sides.
    result[Math.floor(((elapsed + song.seconds / 2) / total) * parts)]?.push(song);
    elapsed += song.seconds;
  }
  return result;
}

function cassetteDraft(): Draft {
  let elapsed = 0;
  const tracks = cassetteItems.map(({ minutes, ...item }, index): MediaTrack => {
    const counter = counterTime(elapsed);
    // The same rounded seconds feed the duration and the counter, so each item starts exactly
    // where the last one ended.
    elapsed += Math.round(minutes * 60);
    return {
      ...item,
      position: String(index + 1),
      duration: clockTime(Math.round(minutes * 60)),
      counter,
      counter_end: counterTime(elapsed),
    };
  });
  return { ...cassette, artist: "", tracks };
}

/** One volume of the series that the catalogue of comics offers. */
function comicDraft(): Draft {
  // Finds volume 8 of the first series, "Der Wal, der rückwärts sang" from 1997.
  const volume = makeComicCatalogue().find(({ volume_sort }) => volume_sort === 8);
  if (!volume) throw new Error("The catalogue of comics has no eighth volume");
  const { title, series, catalog_year, edition, publisher, binding, volume_label, volume_sort, volume_type } =
    volume;
  return {
    ...comic,
    artist: "",
    title,
    series,
    year: String(catalog_year),
    tracks: [],
    book: {
      ...comic.book,
      edition,
      publisher,
      binding,
      volume_label: volume_label ?? "",
      volume_sort,
      volume_type,
    },
  };
}

/**
 * Fields before the spread are defaults that a draft can override, such as the disc count; the
 * notes, track ids and demo marks after it always win.
 */
function finish(random: Random, draft: Draft, number: number, place: number): MediaRecord {
  const id = `kf-demo-v1-${String(number).padStart(3, "0")}`;
  // For the third kind and place 13 this gives shelf 4 + 1 + 1 = 6, and position 4.
  const shelf = 2 * mediaKinds.indexOf(draft.kind) + Math.floor(place / MEDIA_ON_A_SHELF) + 1;
  const record: MediaRecord = {
    id,
    shelf: String(shelf),
    position: String((place % MEDIA_ON_A_SHELF) + 1),
    location_conflict: false,
    availability: random() < 0.04 ? "missing" : "available",
    verified: random() < 0.85,
    quality: pick(random, ["M", "NM", "NM", "VG+", "VG+", "VG+", "VG", "G+"] as const),
    format: kindLabel(draft.kind),
    discs: 1,
    discogs_id: null,
    cover: "",
    source: "Fiktive Demodaten",
    source_sheet: "",
    source_row: 0,
    packaging: "auto",
    ...draft,
    notes: `${draft.notes}\n\nFiktives Testmedium: Interpreten und Titel sind frei erfunden.`,
    tracks: draft.tracks.map((track, index) => ({
      ...track,
      id: `${id}-${String(index + 1).padStart(2, "0")}`,
    })),
    demoDataset: "klangfach-public-demo",
    demoVersion: 1,
  };
  if (draft.kind === "TB") record.tape_speed = pick(random, [9.5, 19]);
  return record;
}

/**
 * Several words give their initials, a single word its first two letters: "Hafen & Ton" starts
 * with HT, "Hafen" with HA. The number lies between 100 and 999.
 */
function catalogueNumber(random: Random, label: string): string {
  const words = label.match(/\p{L}+/gu) ?? [];
  const letters = words.length > 1 ? words.map((word) => word.charAt(0)).join("") : label.slice(0, 2);
  return `${letters.toUpperCase()} ${100 + Math.floor(random() * 900)}`;
}

function typographic(text: string): string {
  return text.replaceAll("'", "’");
}

/**
 * Expects whole seconds and shows hours only when needed: 264 gives "4:24", 5640 gives "1:34:00".
 */
function clockTime(seconds: number): string {
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const rest = String(seconds % 60).padStart(2, "0");
  return hours > 0 ? `${hours}:${String(minutes).padStart(2, "0")}:${rest}` : `${minutes}:${rest}`;
}

/**
 * Always shows hours, so 504 gives "00:08:24".
 */
function counterTime(seconds: number): string {
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => String(Math.floor(part)).padStart(2, "0"))
    .join(":");
}
