/** What a search asks of a recording beside its text. */
import { MUSIC_ROOT_ROLES, type MusicQuery1500, type MusicRecord1500 } from "../../shared/music";
import { norm, searchValue } from "../../shared/text";
import type { RecordTest } from "../albums/media-filter";
import { canonicalLanguages1501, languageKey1501 } from "../languages";
import type { Library } from "../library";
import { arr } from "../values";
import { yearOf } from "./orders";
import type { SearchData, SearchRow } from "./search-data";

type RowTest = (row: SearchRow) => boolean;

const sources: readonly unknown[] = [...MUSIC_ROOT_ROLES, "share1990"];

/** The current ids of records that may have been merged since the list was made. */
export function canonicalIds({ catalogue }: Library, ids: unknown): Set<string> {
  const texts = Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
  return new Set(texts.map(catalogue.canonical));
}

/** The recordings of the playlist that a search is about, in its order. */
export function playlistIds(library: Library, { playlistId }: MusicQuery1500): Set<string> {
  const playlist = library.catalogue.playlists.find(({ id }) => id === playlistId);
  return canonicalIds(library, playlist?.recordIds);
}

export function createRowTests(
  library: Library,
  data: SearchData,
  query: MusicQuery1500,
  passesMedia: RecordTest | undefined,
): RowTest[] {
  const { albumId, playlistId, recordIds } = query;
  const tests = [
    passesMedia && onRecord(passesMedia),
    query.favourite === true && onRecord(({ favourite }) => favourite),
    query.excludeDisliked && onRecord(({ disliked }) => !disliked),
    playlistId && isListed(playlistIds(library, query)),
    Array.isArray(recordIds) && isListed(canonicalIds(library, recordIds)),
    query.topFavourite110 && onRecord(isTopFavourite),
    testYears(query),
    testSource(library, query),
    albumId && onRecord(({ albumIds }) => albumIds.includes(albumId)),
    testAlbum(query),
    testLetter(query),
    query.oldies && testOldies(library, data),
    testSet(arr(query.genres).map(data.genreOf), ({ common }) => common.genreSet),
    testSet(languageKeys(query), ({ common }) => common.languageKeys),
  ];
  return tests.filter((test) => typeof test === "function");
}

export function isTopFavourite({ favourite, topFavourite110 }: MusicRecord1500): boolean {
  return favourite && topFavourite110;
}

function onRecord(test: RecordTest): RowTest {
  return ({ record }) => test(record);
}

function isListed(ids: ReadonlySet<string>): RowTest {
  return ({ record }) => ids.has(record.id);
}

function testYears({ yearFrom110, yearTo110 }: MusicQuery1500): RowTest | undefined {
  const [from, to] = [Number(yearFrom110) || 0, Number(yearTo110) || Number.POSITIVE_INFINITY];
  if (!yearFrom110 && !yearTo110) return undefined;
  return onRecord((record) => {
    const year = yearOf(record);
    return year !== 0 && year >= from && year <= to;
  });
}

function testSource(library: Library, { source110 }: MusicQuery1500): RowTest | undefined {
  if (!sources.includes(source110)) return undefined;
  const isAvailable = library.sources.sourceAvailability();
  return onRecord(({ locations }) =>
    locations.some((location) => location.rootId === source110 && isAvailable(location)),
  );
}

/** The rows' fold finds the few candidates, the exact one tells which of them have this album. */
function testAlbum({ album }: MusicQuery1500): RowTest | undefined {
  const wanted = norm(album);
  const folded = searchValue(album);
  if (wanted === "") return undefined;
  return ({ record, text }) => text.includes(`\n${folded}\n`) && norm(record.album) === wanted;
}

function testLetter(query: MusicQuery1500): RowTest | undefined {
  const letter = searchValue(query.letter);
  if (letter === "") return undefined;
  // Without an artist the title comes first, behind the end of an empty text.
  return ({ record, text }) => text.startsWith(letter, record.artist === "" ? 1 : 0);
}

function testOldies({ device }: Library, { genreOf }: SearchData): RowTest {
  const cutoff = device.settings.oldiesCutoffYear ?? 0;
  const genre = genreOf("oldies");
  return ({ common, record }) => {
    const year = Number(record.year);
    return (year > 0 && year <= cutoff) || common.genreSet.has(genre);
  };
}

function languageKeys({ languages }: MusicQuery1500): string[] {
  const texts = arr(languages);
  return texts.length > 0 ? canonicalLanguages1501(texts).map(languageKey1501) : [];
}

function testSet(wanted: readonly string[], valuesOf: (row: SearchRow) => Pick<ReadonlySet<string>, "has">) {
  return wanted.length > 0 && ((row: SearchRow) => wanted.some((value) => valuesOf(row).has(value)));
}
