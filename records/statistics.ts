/*
 * Derives the packaging labels of one record and the figures for a whole collection. The
 * collection is counted by a generator that hands over to smaller generators, which pause between
 * records so that a caller can spread the work; `collectionStatistics` takes all the steps at
 * once. Artists and titles are compared by folded keys, while the results show the spelling met
 * first. Sorted lists get the ranks of their texts before sorting, so that the comparisons
 * themselves are only lookups.
 */
import { rankTextsInSteps } from "../shared/collate";
import { type Steps, takeAllSteps } from "../shared/steps";
import { bareName, foldText } from "../shared/text";
import { displayTitle, recordArtist, trackArtist } from "./display";
import { type GenreOverview, genreOverview, recordTermKeys } from "./genres";
import { kindLabel, type MediaKind } from "./kinds";
import type { MediaRecord, MediaTrack } from "./record";

export interface PackagingInfo {
  /** German; translated when shown. */
  kindLabel: "Box" | "Doppelalbum" | "Mehrfachalbum" | "Einzelalbum";
  /**
   * Null means unknown, while 0 is kept as a number; neither gets a `discLabel`.
   */
  count: number | null;
  /** Such as "2 CDs"; absent where no disc is counted. */
  discLabel?: string;
}

const discWords: Readonly<Record<MediaKind, readonly [one: string, several: string]>> = {
  CD: ["CD", "CDs"],
  Schallplatte: ["Platte", "Platten"],
  MC: ["Kassette", "Kassetten"],
  TB: ["Tonband", "Tonbänder"],
  MD: ["MiniDisc", "MiniDiscs"],
  VC: ["Videokassette", "Videokassetten"],
  Buch: ["Band", "Bände"],
};

/**
 * Whole words only: "Box-Set" matches, "Jukebox" and "Boxen" do not.
 */
const BOX_WORD = /\b(?:box|boxed|sammelbox)\b/i;

/** How many single media a record holds, where that is known. */
export function discCount({ discs }: Pick<MediaRecord, "discs">): number | null {
  // `Number.isInteger` turns away null, NaN and fractions, but does not narrow the type, hence the
  // `Number()` around the comparison.
  return Number.isInteger(discs) && Number(discs) >= 0 ? discs : null;
}

export function packagingInfo(record: MediaRecord): PackagingInfo {
  const count = discCount(record);
  const info: PackagingInfo = { kindLabel: packagingLabel(record, count), count };
  // A count of 0 is skipped here just like null. A "Buch" with 2 discs gives "2 Bände".
  if (count) info.discLabel = `${count} ${discWords[record.kind][count === 1 ? 0 : 1]}`;
  return info;
}

function packagingLabel(record: MediaRecord, count: number | null): PackagingInfo["kindLabel"] {
  // The user's choice goes first: "album" keeps the texts from being searched at all. A box is
  // also decided before the count, so a box of two discs is no "Doppelalbum".
  if (record.packaging === "box" || (record.packaging !== "album" && namesBox(record))) return "Box";
  if (count === 2) return "Doppelalbum";
  return count !== null && count > 2 ? "Mehrfachalbum" : "Einzelalbum";
}

function namesBox(record: MediaRecord): boolean {
  // A release that nobody confirmed may be another edition.
  const formats = record.discogs_match === "confirmed" ? (record.formats ?? []) : [];
  // The default for `descriptions` is needed because spreading undefined into an array throws.
  const release = formats.flatMap(({ name, descriptions = [], text = "" }) => [name, ...descriptions, text]);
  // The spaces keep the fields apart as words; "Hits" and "Box" run together would no longer
  // match.
  return BOX_WORD.test([record.format, record.title, ...release].join(" "));
}

/** The user's lists mark boxes in front of the artist, but not reliably. */
export function isSuspectedBox(record: MediaRecord): boolean {
  // Either explicit choice, "box" or "album", settles the question, so only undecided records are
  // suspected.
  return (record.packaging ?? "auto") === "auto" && /^z+-boxen\b/i.test(record.artist);
}

/** What may be counted: a record, or another album described in these fields. */
type CountedRecord = Pick<MediaRecord, "kind" | "artist" | "title" | "tracks"> & Partial<MediaRecord>;

export interface LabelCount {
  label: string;
  count: number;
}

/** A song that is on several records. */
export interface DuplicateTrack<Counted extends CountedRecord = MediaRecord> {
  title: string;
  artist: string;
  /**
   * Counts track entries, so it can exceed the number of albums when one record has the song
   * twice.
   */
  count: number;
  albums: Counted[];
}

/** An album that the user has on CD and on LP. */
export interface AlbumInBothFormats<Counted extends CountedRecord = MediaRecord> {
  artist: string;
  title: string;
  /**
   * All records with the same artist and title, which can include other kinds such as MC beside
   * the CD and the LP.
   */
  albums: Counted[];
}

export interface CollectionStatistics<Counted extends CountedRecord = MediaRecord> {
  total: number;
  cd: number;
  lp: number;
  vc: number;
  books: number;
  mc: number;
  tb: number;
  md: number;
  discCount: number;
  withTracks: number;
  /** With and without a Discogs release. */
  linked: number;
  unmatched: number;
  missing: number;
  trackEntries: number;
  uniqueTitles: number;
  /** Distinct pairs of artist and title. */
  uniqueCombinations: number;
  /**
   * Counts track entries without an artist, not distinct names.
   */
  unknownArtists: number;
  genres: GenreOverview["genres"];
  styles: GenreOverview["styles"];
  genreBranches: GenreOverview["branches"];
  unclassifiedGenres: number;
  multipleGenreAssignments: boolean;
  /** The most frequent first. */
  years: LabelCount[];
  shelves: LabelCount[];
  artists: LabelCount[];
  duplicateTracks: DuplicateTrack<Counted>[];
  bothFormats: AlbumInBothFormats<Counted>[];
}

/** The same for an artist or a title in all the ways that lists write it. */
export function statisticsKey(text: string): string {
  return foldText(bareName(text));
}

export function collectionStatistics<Counted extends CountedRecord>(
  records: readonly Counted[],
): CollectionStatistics<Counted> {
  return takeAllSteps(countInSteps(records));
}

export function* countInSteps<Counted extends CountedRecord>(
  records: readonly Counted[],
): Steps<CollectionStatistics<Counted>> {
  // Their genres are kept, so that all of them together then take a moment.
  for (const record of records) yield recordTermKeys(record);
  const tracks = yield* trackStatistics(records);
  const bothFormats = yield* albumsInBothFormats(records);
  const years = yield* countLabels(records, (record) => record.year ?? "");
  // The separator keeps this label from ever being empty, so records without a shelf are counted
  // too, under "CD · " for instance.
  const shelves = yield* countLabels(records, (record) => `${kindLabel(record)} · ${record.shelf ?? ""}`);
  const artists = yield* countLabels(records, recordArtist);
  // Any truthy result counts, which is why `linked` can pass the id itself.
  const count = (test: (record: Counted) => unknown) => records.filter(test).length;
  const ofKind = (kind: MediaKind) => count((record) => record.kind === kind);
  const genres = genreOverview(records);
  // A pause after the genres, which were worked out in one go.
  yield;
  const linked = count((record) => record.discogs_id);
  return {
    total: records.length,
    cd: ofKind("CD"),
    lp: ofKind("Schallplatte"),
    vc: ofKind("VC"),
    books: ofKind("Buch"),
    mc: ofKind("MC"),
    tb: ofKind("TB"),
    md: ofKind("MD"),
    discCount: records.reduce((sum, record) => sum + (record.discs ?? 0), 0),
    withTracks: count((record) => record.tracks.length > 0),
    linked,
    unmatched: records.length - linked,
    missing: count((record) => record.availability === "missing"),
    ...tracks,
    genres: genres.genres,
    styles: genres.styles,
    genreBranches: genres.branches,
    unclassifiedGenres: genres.unclassified,
    multipleGenreAssignments: genres.multipleAssignments,
    years,
    shelves,
    artists,
    bothFormats,
  };
}

function* countLabels<Counted>(
  records: readonly Counted[],
  labelOf: (record: Counted) => string,
): Steps<LabelCount[]> {
  const counts = new Map<string, number>();
  for (const record of records) {
    const label = labelOf(record);
    counts.set(label, (counts.get(label) ?? 0) + 1);
    yield;
  }
  // Records without a value share the empty label; it goes before ranking, so it is neither sorted
  // nor returned.
  counts.delete("");
  const ranks = yield* rankLabels(counts.keys());
  return [...counts]
    .map(([label, count]) => ({ label, count }))
    .sort((a, b) => b.count - a.count || rankOf(ranks, a.label) - rankOf(ranks, b.label));
}

/**
 * Numbers within labels are compared by value, so "CD · 2" comes before "CD · 10". The language is
 * the default of the runtime.
 */
const rankLabels = (labels: Iterable<string>) =>
  rankTextsInSteps(labels, new Intl.Collator(undefined, { numeric: true }));
const rankOf = (ranks: ReadonlyMap<string, number>, label: string) => ranks.get(label) ?? 0;

/**
 * Goes over the records twice, because only after the first pass is it known which titles occur
 * more than once. The first pass keeps the folded titles, so the second need not fold them again.
 */
function* trackStatistics<Counted extends CountedRecord>(records: readonly Counted[]) {
  const titles = new Map<string, number>();
  const named: { record: Counted; tracks: NamedTrack[] }[] = [];
  let trackEntries = 0;
  for (const record of records) {
    const tracks = namedTracks(record);
    for (const { titleKey } of tracks) titles.set(titleKey, (titles.get(titleKey) ?? 0) + 1);
    named.push({ record, tracks });
    trackEntries += tracks.length;
    yield;
  }

  const songs = new Map<string, DuplicateTrack<Counted>>();
  let singleSongs = 0;
  let unknownArtists = 0;
  for (const { record, tracks } of named) {
    for (const { track, titleKey } of tracks) {
      const artist = trackArtist(record, track);
      // Must come before the shortcut below, or tracks whose title occurs once would be missing
      // from this count.
      if (artist === "") unknownArtists++;
      // Most titles occur once. To keep a song for each of them would take most of the time.
      if (titles.get(titleKey) === 1) {
        // A title that occurs once can form only one pair with an artist, so a number is enough.
        // With 2 such titles and 1 entry in `songs`, `uniqueCombinations` is 3.
        singleSongs++;
        continue;
      }
      // The null character keeps the two parts apart; otherwise "ab" with "c" and "a" with "bc"
      // would share a key.
      const key = `${statisticsKey(artist)}\0${titleKey}`;
      const song = songs.get(key);
      if (song === undefined) {
        songs.set(key, { title: writtenTitle(track), artist, count: 1, albums: [record] });
      } else {
        song.count++;
        // A record's tracks are counted one after the other, so only the last album can be this one.
        if (song.albums.at(-1) !== record) song.albums.push(record);
      }
    }
    yield;
  }
  // A song repeated on a single record is not a duplicate, whatever its count.
  const duplicates = [...songs.values()].filter((song) => song.albums.length > 1);
  yield;
  const ranks = yield* rankLabels(duplicates.map(({ title }) => title));
  // Sorts by the number of albums rather than by `count`, so repeats within one record do not move
  // a song up.
  const duplicateTracks = duplicates.sort(
    (a, b) => b.albums.length - a.albums.length || rankOf(ranks, a.title) - rankOf(ranks, b.title),
  );
  yield;
  return {
    trackEntries,
    uniqueTitles: titles.size,
    uniqueCombinations: singleSongs + songs.size,
    unknownArtists,
    duplicateTracks,
  };
}

interface NamedTrack {
  track: MediaTrack;
  titleKey: string;
}

/**
 * Drops tracks with a blank title, even when they have a group.
 */
function namedTracks({ tracks }: CountedRecord): NamedTrack[] {
  return tracks
    .filter((track) => track.title.trim() !== "")
    .map((track) => ({ track, titleKey: foldText(writtenTitle(track)) }));
}

/**
 * The group is part of the title, so "Finale" in two different suites makes two songs.
 */
function writtenTitle({ group, title }: MediaTrack): string {
  return group ? `${group} · ${title}` : title;
}

function* albumsInBothFormats<Counted extends CountedRecord>(
  records: readonly Counted[],
): Steps<AlbumInBothFormats<Counted>[]> {
  const albums = new Map<string, AlbumInBothFormats<Counted>>();
  for (const record of records) {
    const artist = recordArtist(record);
    const title = displayTitle(record);
    const key = `${statisticsKey(artist)}\0${statisticsKey(title)}`;
    const album = albums.get(key);
    if (album === undefined) albums.set(key, { artist, title, albums: [record] });
    else album.albums.push(record);
    yield;
  }
  const has = (album: AlbumInBothFormats<Counted>, kind: MediaKind) =>
    album.albums.some((record) => record.kind === kind);
  // Grouping has to be complete before this filter, since the CD and the LP can be far apart in
  // the list.
  return [...albums.values()].filter((album) => has(album, "CD") && has(album, "Schallplatte"));
}
