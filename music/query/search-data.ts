/** What searches need of the catalogue, worked out once for all searches until the next change. */
import type { MusicGenre1500, MusicRecord1500, MusicStats1500 } from "../../shared/music";
import { searchValue } from "../../shared/text";
import { genreIndex } from "../genres";
import { canonicalLanguages1501, languageKey1501 } from "../languages";
import type { Library } from "../library";
import { clone } from "../values";
import type { QueryJob } from "./jobs";

/** A recording that can be heard, with its texts folded for the search. */
export interface SearchRow {
  readonly record: MusicRecord1500;
  /** Artist, title and album, then the names of the files. */
  readonly fields: readonly string[];
  readonly folderFields: readonly string[];
  /** All of these and the genres, each word with a space on both sides. */
  readonly hay: string;
  /** The genres by what they mean (`genreIndex`). */
  readonly genres: ReadonlySet<string>;
  readonly languages: ReadonlySet<string>;
}

export interface SearchData {
  /** In the order of the catalogue. */
  readonly rows: readonly SearchRow[];
  /** The rows in other orders, by the orders' names. */
  readonly orders: Map<string, readonly SearchRow[]>;
  readonly genreOf: (genre: string) => string;
  /** Every language of the rows, then those that can always be chosen. */
  readonly languages: string[];
  readonly genres: MusicGenre1500[];
  readonly stats: MusicStats1500;
}

const ROWS_PER_TURN = 128;
const LASTING_LANGUAGES = ["unknown", "instrumental", "multilingual"];

export async function readSearchData(library: Library, job: QueryJob): Promise<SearchData> {
  const { caches } = library.catalogue;
  caches.searchData ??= await createSearchData(library, job);
  return caches.searchData;
}

async function createSearchData(library: Library, job: QueryJob): Promise<SearchData> {
  const { catalogue, collator, sources, statistics } = library;
  const stats = await statistics.getStats();
  const genreOf = genreIndex(catalogue.genres);
  const isAvailable = sources.sourceAvailability();
  const languages = new Map<string, string>();
  const createRow = createRowMaker(catalogue.genres, genreOf, languages);
  const rows: SearchRow[] = [];
  let count = 0;
  for (const record of [...catalogue.records.values()]) {
    if (count % ROWS_PER_TURN === 0) await job.turn();
    count++;
    if (sources.usable(record, isAvailable)) rows.push(createRow(record));
  }
  return {
    rows,
    orders: new Map(),
    genreOf,
    languages: [...new Set([...[...languages.values()].sort(collator.compare), ...LASTING_LANGUAGES])],
    genres: clone(catalogue.genres),
    stats,
  };
}

/** Gives what a function gave for the same text before. */
function remember<Value>(work: (text: string) => Value): (text: string) => Value {
  const known = new Map<string, Value>();
  return (text) => {
    let value = known.get(text);
    if (value === undefined) {
      value = work(text);
      known.set(text, value);
    }
    return value;
  };
}

/** Gives the function that makes a record's row. It notes each language when it first comes up. */
function createRowMaker(
  genres: readonly MusicGenre1500[],
  genreOf: (genre: string) => string,
  found: Map<string, string>,
): (record: MusicRecord1500) => SearchRow {
  const names = new Map(genres.map(({ id, name }) => [id, name]));
  const fold = remember(searchValue);
  // Most rows share their genres and languages with many others.
  const genresOf = remember((list) => {
    const [own, original] = list.split("\n\n").map((part) => part.split("\n")) as [string[], string[]];
    return {
      text: searchValue([...own.map((id) => names.get(id) ?? id), ...original].join(" ")),
      ids: new Set(own.map(genreOf)),
    };
  });
  const languagesOf = remember(
    (list) =>
      new Set(
        canonicalLanguages1501(list.split("\n")).map((language) => {
          const key = languageKey1501(language);
          if (!found.has(key)) found.set(key, language);
          return key;
        }),
      ),
  );

  return (record) => {
    const { locations } = record;
    const fields = [fold(record.artist), searchValue(record.title), fold(record.album)];
    const folders: string[] = [];
    for (const { relativePath } of locations) {
      const nameAt = Math.max(relativePath.lastIndexOf("/"), relativePath.lastIndexOf("\\")) + 1;
      fields.push(searchValue(relativePath.slice(nameAt)));
      const folder = fold(relativePath.slice(0, nameAt));
      if (folder !== "" && !folders.includes(folder)) folders.push(folder);
    }
    const { text, ids } = genresOf(
      `${record.genres.join("\n") || "unknown"}\n\n${record.originalGenres.join("\n")}`,
    );
    return {
      record,
      fields,
      folderFields: folders,
      hay: process.env.HAY ? ["", ...fields, ...folders, text, ""].join(" ") : text,
      genres: ids,
      languages: languagesOf(record.languages.join("\n")),
    };
  };
}
