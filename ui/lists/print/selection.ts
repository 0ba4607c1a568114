/** Which media of a collection a printed list holds. */

import { derived } from "../../../records/derived";
import { displayTitle, recordArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { filterSorted } from "../../../records/sort";
import { objectOf } from "../../../shared/json";
import { foldPlain, foldText } from "../../../shared/text";
import { printSelectionText } from "../../../texts/print-selection";
import { withColon } from "../../../texts/with-colon";
import { readStored, writeStored } from "../../shell/base/storage";

export interface PrintFilters1604 {
  /** Parts of names; empty for all. */
  artist: string;
  album: string;
  /** As typed; only four digits count. */
  yearFrom: string;
  yearTo: string;
  /** Null lets all through, an empty list nothing. */
  genres: readonly string[] | null;
  /** Labels of kinds. */
  kinds: readonly string[] | null;
}

export const defaultPrintFilters: PrintFilters1604 = {
  artist: "",
  album: "",
  yearFrom: "",
  yearTo: "",
  genres: null,
  kinds: null,
};

const FILTERS_KEY = "kf-print-filters1604";
const LONGEST = 500;

export function loadPrintFilters(): PrintFilters1604 {
  let stored: unknown;
  try {
    stored = JSON.parse(readStored(FILTERS_KEY) ?? "{}");
  } catch {
    // What can't be read counts as none.
  }
  const { artist, album, yearFrom, yearTo, genres, kinds } = objectOf(stored);
  const text = (value: unknown) => (typeof value === "string" ? value.slice(0, LONGEST) : "");
  const list = (value: unknown) =>
    Array.isArray(value) ? value.filter((entry) => typeof entry === "string").slice(0, LONGEST) : null;
  return {
    artist: text(artist),
    album: text(album),
    yearFrom: text(yearFrom),
    yearTo: text(yearTo),
    genres: list(genres),
    kinds: list(kinds),
  };
}

/** Where the storage refuses, the filters hold until the page closes. */
export function storePrintFilters(filters: PrintFilters1604): void {
  writeStored(FILTERS_KEY, JSON.stringify(filters));
}

const foldedArtists = derived((record: MediaRecord) =>
  foldPlain([recordArtist(record), ...record.tracks.map(({ artist }) => artist ?? "")].join(" ")),
);
const foldedTitle = derived((record: MediaRecord) => foldPlain(displayTitle(record)));
const foldedGenres = derived((record: MediaRecord) => (record.genres ?? []).map(foldText));

/** Folds what filters compare, so that the first one finds as fast as the others. */
export function* preparePrintFilters(records: readonly MediaRecord[]): Generator<unknown, void> {
  for (const record of records) yield [foldedArtists(record), foldedTitle(record), foldedGenres(record)];
}

/** The year of the music where it is known. */
function yearOf({ music_year, year }: MediaRecord): number {
  return Number.parseInt(music_year || year, 10);
}

export function filterPrintSelection(
  records: readonly MediaRecord[],
  filters: PrintFilters1604,
): readonly MediaRecord[] {
  const tests: ((record: MediaRecord) => boolean)[] = [];
  const artist = foldPlain(filters.artist);
  if (artist) tests.push((record) => foldedArtists(record).includes(artist));
  const album = foldPlain(filters.album);
  if (album) tests.push((record) => foldedTitle(record).includes(album));
  const [from, to] = [filters.yearFrom, filters.yearTo].map((year) =>
    /^\d{4}$/.test(year) ? Number(year) : undefined,
  );
  if (from !== undefined || to !== undefined) {
    tests.push((record) => {
      const year = yearOf(record);
      return year >= (from ?? 0) && year <= (to ?? Number.POSITIVE_INFINITY);
    });
  }
  const { kinds, genres } = filters;
  if (kinds) tests.push((record) => kinds.includes(kindLabel(record)));
  if (genres) {
    const folded = new Set(genres.map(foldText));
    tests.push((record) => foldedGenres(record).some((genre) => folded.has(genre)));
  }
  return tests.length === 0
    ? records
    : filterSorted(records, (record) => tests.every((test) => test(record)));
}

/** The active filters in one line, for the head of the list. */
export function describeFilters(
  filters: PrintFilters1604,
  language: string,
  tr: (german: string) => string,
): string {
  const { artist, album, yearFrom, yearTo, genres, kinds } = filters;
  const parts = [
    artist && `${withColon(tr("Interpret"))} ${artist}`,
    album && `${withColon(tr("Albumtitel"))} ${album}`,
    genres && `${withColon(tr("Genre"))} ${genres.join(", ")}`,
    kinds && `${withColon(printSelectionText(language, "types"))} ${kinds.join(", ")}`,
    (yearFrom || yearTo) && `${withColon(tr("Jahr"))} ${yearFrom || "…"} – ${yearTo || "…"}`,
  ];
  return parts.filter(Boolean).join(" · ");
}

/** A list with or without an entry; nothing stands for all entries. */
export function toggleEntry(
  list: readonly string[] | null,
  all: readonly string[],
  entry: string,
): readonly string[] {
  const chosen = list ?? all;
  return chosen.includes(entry) ? chosen.filter((other) => other !== entry) : [...chosen, entry];
}
