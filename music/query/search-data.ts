/** What searches need of the catalogue, worked out once for all searches until the next change. */
import { createSerialQueue } from "../../shared/async";
import type { MusicGenre1500, MusicRecord1500, MusicStats1500 } from "../../shared/music";
import { searchValue } from "../../shared/text";
import { genreIndex } from "../genres";
import { canonicalLanguages1501, languageKey1501 } from "../languages";
import type { Library } from "../library";
import { clone, remember, visitInTurns } from "../values";
import type { QueryJob } from "./jobs";
import { rankTracks } from "./rank-tracks";

/** A recording that can be heard, with its texts folded for the search. */
export interface SearchRow {
  readonly record: MusicRecord1500;
  /** Of the record as it was when the row was made. */
  readonly title: string;
  /** The same; a new line ends each but the last. */
  readonly paths: string;
  readonly common: CommonValues;
  /**
   * All that a search looks for, because one text is looked through much faster than many: artist, title, album and the
   * names of the files (`fieldsOf`), then their folders, then the genres' names and what the tags called them. A tab
   * ends each of these parts, a new line each of their texts.
   */
  readonly text: string;
  /** The place by artist and title, the same for rows that agree in both; nothing before the first sorting. */
  rank: number | undefined;
  /** Only `orderOf` uses it. */
  place: number;
}

const commonFields = ["artist", "album", "genres", "languages", "originalGenres"] as const;

/** What the titles of an album mostly have in common, which is kept only once for all of them. */
interface CommonValues extends Readonly<Pick<MusicRecord1500, (typeof commonFields)[number]>> {
  /** The genres by what they mean (`genreIndex`). */
  readonly genreSet: ReadonlySet<string>;
  /** The languages by their keys. */
  readonly languageKeys: ReadonlyMap<string, string>;
  readonly foldedArtist: string;
  readonly foldedAlbum: string;
  /** The names of the genres, then what the tags called them. */
  readonly foldedGenres: string;
}

export interface SearchData {
  /** In the order of the catalogue. */
  readonly rows: readonly SearchRow[];
  /** Other orders by their names, each as the rows' places in `rows`. */
  readonly orders: Map<string, Uint32Array>;
  readonly genreOf: (genre: string) => string;
  /** Every language of the rows, then those that can always be chosen. */
  readonly languages: string[];
  readonly genres: MusicGenre1500[];
  readonly stats: MusicStats1500;
}

/** Artist, title and album, then the names of the files. */
export function fieldsOf({ text }: Pick<SearchRow, "text">): string[] {
  return text.slice(0, text.indexOf("\t")).split("\n");
}

/** Tells a sorted list by the places that its rows have in another one. */
export function orderOf(rows: readonly SearchRow[], sorted: readonly SearchRow[]): Uint32Array {
  const order = new Uint32Array(sorted.length);
  rows.forEach((row, place) => {
    row.place = place;
  });
  sorted.forEach(({ place }, index) => {
    order[index] = place;
  });
  return order;
}

const LASTING_LANGUAGES = ["unknown", "instrumental", "multilingual"];

type ReadSearchData = (job: QueryJob) => Promise<SearchData>;

/** A change concerns few records, so the rows of all others go from one search data into the next. */
export function createSearchIndex(library: Library): ReadSearchData {
  const { catalogue, collator, statistics } = library;
  const builds = createSerialQueue();
  let last: readonly SearchRow[] = [];
  let lastGenres = "";

  async function createSearchData(job: QueryJob): Promise<SearchData> {
    const { stats, usable } = await statistics.countUsable();
    const genreOf = genreIndex(catalogue.genres);
    const genres = clone(catalogue.genres);
    if (JSON.stringify(genres) !== lastGenres) last = [];
    lastGenres = JSON.stringify(genres);

    const findRow = createRowFinder(last);
    const createRow = createRowMaker(genres, genreOf);
    const rows: SearchRow[] = [];
    try {
      await visitInTurns(usable, job.turn, (record) => {
        const row = findRow(record);
        rows.push(row && isCurrent(row, record) ? row : createRow(record));
      });
    } finally {
      // While somebody types, each search is cancelled by the next one, which goes on from here.
      if (rows.length > last.length) last = rows;
    }
    const tracks = await rankTracks(library, rows, job.turn);
    last = rows;
    await job.turn();
    const order = orderOf(rows, tracks);
    await job.turn();
    return {
      rows,
      orders: new Map([["tracks", order]]),
      genreOf,
      languages: listLanguages(rows, collator),
      genres,
      stats,
    };
  }

  // One after another, because they share rows and their ranks.
  return (job) =>
    builds.run(async () => {
      const { caches } = catalogue;
      caches.searchData ??= await createSearchData(job);
      return caches.searchData;
    });
}

/** Finds the rows of records that are asked for in the rows' order, but for a few. */
function createRowFinder(rows: readonly SearchRow[]): (record: MusicRecord1500) => SearchRow | undefined {
  let next = 0;
  let others: Map<MusicRecord1500, SearchRow> | undefined;
  return (record) => {
    const row = rows[next];
    if (!others && row?.record === record) {
      next++;
      return row;
    }
    if (!others) {
      others = new Map();
      for (const other of rows.slice(next)) others.set(other.record, other);
    }
    return others.get(record);
  };
}

/** Whether a row still says what its record says. Equal lists are one and the same (`sharedList`). */
function isCurrent({ common, paths, title }: SearchRow, record: MusicRecord1500): boolean {
  return title === record.title && paths === pathsOf(record) && hasCommon(record, common);
}

function hasCommon(record: MusicRecord1500, common: CommonValues): boolean {
  return commonFields.every((name) => record[name] === common[name]);
}

function pathsOf({ locations }: MusicRecord1500): string {
  const [location] = locations;
  if (location && locations.length === 1) return location.relativePath;
  return locations.map(({ relativePath }) => relativePath).join("\n");
}

function createRowMaker(
  genres: readonly MusicGenre1500[],
  genreOf: (genre: string) => string,
): (record: MusicRecord1500) => SearchRow {
  const readCommon = createCommonReader(genres, genreOf);
  const fold = remember(searchValue);
  let common: CommonValues | undefined;

  return (record) => {
    if (!common || !hasCommon(record, common)) common = readCommon(record);
    const { title } = record;
    const paths = pathsOf(record);
    const folders = new Set<string>();
    const names = paths.split("\n").map((path) => {
      const nameAt = Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1;
      folders.add(fold(path.slice(0, nameAt)));
      return searchValue(path.slice(nameAt));
    });
    folders.delete("");
    const fields = [common.foldedArtist, searchValue(title), common.foldedAlbum, ...names];
    const text = [fields.join("\n"), [...folders].join("\n"), common.foldedGenres].join("\t");
    return { record, title, paths, common, text, rank: undefined, place: 0 };
  };
}

/** Most albums share their artist, genres and languages with others. */
function createCommonReader(
  genres: readonly MusicGenre1500[],
  genreOf: (genre: string) => string,
): (record: MusicRecord1500) => CommonValues {
  const genreNames = new Map(genres.map(({ id, name }) => [id, name]));
  const fold = remember(searchValue);
  const setOf = remember((list): ReadonlySet<string> => new Set(list.split("\0").map(genreOf)));
  const languagesOf = remember((list): ReadonlyMap<string, string> => {
    const languages = canonicalLanguages1501(list.split("\0"));
    return new Map(languages.map((language) => [languageKey1501(language), language]));
  });

  return ({ album, artist, genres, languages, originalGenres }) => {
    const labels = genres.length > 0 ? genres : ["unknown"];
    const genreTexts = [...labels.map((id) => genreNames.get(id) ?? id), ...originalGenres];
    return {
      album,
      artist,
      genres,
      languages,
      originalGenres,
      genreSet: setOf(labels.join("\0")),
      languageKeys: languagesOf(languages.join("\0")),
      foldedArtist: fold(artist),
      foldedAlbum: fold(album),
      foldedGenres: fold(genreTexts.join(" ")),
    };
  };
}

function listLanguages(rows: readonly SearchRow[], collator: Intl.Collator): string[] {
  const found = new Map<string, string>();
  for (const languages of new Set(rows.map((row) => row.common.languageKeys))) {
    for (const [key, language] of languages) if (!found.has(key)) found.set(key, language);
  }
  return [...new Set([...[...found.values()].sort(collator.compare), ...LASTING_LANGUAGES])];
}
