/** Names that tell what songs sound like, and the rows of the shared file that say which of them its paths mean. */
import { hash } from "node:crypto";
import type { MusicLocation1500 } from "../../../shared/music";
import type { Steps } from "../../../shared/steps";
import { remember } from "../../values";
import type { ListRows } from "./list-file";
import type { SharedFavourite } from "./shared-lists";
import { LIST_FILE_NAME, trackPathKey } from "./shared-paths";

/** Names have the form of paths, for programs that know only these. Below a file there can be no other file. */
const NAMES = `${LIST_FILE_NAME.toLowerCase()}/`;
const DIGITS = 12;
const NAME = new RegExp(`^${NAMES}([0-9a-f]{${DIGITS}})([0-9a-f]{${DIGITS}})$`);
const NO_SOUND = "0".repeat(DIGITS);
/** Of a file's digits some tell its length, and the last ones are from the digest of its bytes, or else of its path. */
const LENGTH_DIGITS = 6;
const READ = "00";
const UNREAD = "f";
/** A row that tells the songs of many paths. Programs that don't know it take it for a song without a heart. */
const ENTRY_DIGITS = 3 * DIGITS;
const TABLE = new RegExp(`^${NAMES}\\d+/((?:[0-9a-f]{${ENTRY_DIGITS}})+)$`);
/** A path has room for 32,760 characters. */
const ENTRIES_PER_ROW = 900;
const ROWS_PER_STEP = 4000;

/** Where songs lie, by their names. One that lies nowhere has its name in the path's place. */
export type SongPlaces = ReadonlyMap<string, string>;

/** The later places hold, and come last. */
export function joinPlaces(earlier: SongPlaces, later: SongPlaces): SongPlaces {
  if (later.size === 0) return earlier;
  if (earlier.size === 0) return later;
  const places = new Map(earlier);
  for (const [song, path] of later) {
    places.delete(song);
    places.set(song, path);
  }
  return places;
}

/**
 * What tells a song from others: its sound, and its file where two songs sound the same. A computer that hasn't read a
 * file yet, as most computers with OneDrive, knows at least how long it is.
 */
export interface SongSigns {
  /** Nothing where nobody can say which bytes are the sound. */
  readonly sound: string | undefined;
  readonly file: string;
}

/** Nothing for a file of which no more than its name is known. */
export function signsOf({ relativePath, sha256, size, soundHash }: MusicLocation1500): SongSigns | undefined {
  if (!size) return undefined;
  const length = size.toString(16).padStart(LENGTH_DIGITS, "0").slice(-LENGTH_DIGITS);
  const start = `${sha256 ? READ : UNREAD}${length}`;
  const digest = sha256?.toLowerCase() ?? pathDigest(relativePath);
  return {
    file: start + digest.slice(start.length - DIGITS),
    sound: soundHash?.slice(-DIGITS).toLowerCase(),
  };
}

/** The part of a file's sign that tells its length. */
export function lengthOf({ file }: SongSigns): string {
  const start = file.startsWith(UNREAD) ? UNREAD.length : READ.length;
  return file.slice(start, start + LENGTH_DIGITS);
}

/** Whether this is the path at which an unread file got its sign. */
export function isNamedAt(signs: SongSigns, relativePath: string): boolean {
  if (!isUnreadSign(signs)) return false;
  return signs.file.endsWith(pathDigest(relativePath).slice(UNREAD.length + LENGTH_DIGITS - DIGITS));
}

export function isUnreadSign({ file, sound }: SongSigns): boolean {
  return sound === undefined && file.startsWith(UNREAD);
}

export function songName({ file, sound = NO_SOUND }: SongSigns): string {
  return `${NAMES}${sound}${file}`;
}

/** The key by which two names mean the same song. */
export function songKey(song: string): string {
  return song.startsWith(NAMES) ? song : trackPathKey(song);
}

/** Nothing for a song that is named by its path. */
export function readSongName(song: string): SongSigns | undefined {
  const [, sound, file] = (song.startsWith(NAMES) && NAME.exec(song)) || [];
  return file === undefined ? undefined : { file, sound: sound === NO_SOUND ? undefined : sound };
}

function pathDigest(path: string): string {
  return hash("sha256", trackPathKey(path)).slice(0, DIGITS);
}

/** Gives songs other names. Where two songs become one, the higher rating holds. */
export function* renameSongs<Rows extends ListRows>(
  rows: Rows,
  rename: (song: string) => string,
): Steps<Rows> {
  const favorites = new Map<string, SharedFavourite>();
  let count = 0;
  for (const row of rows.favorites.values()) {
    if (++count % ROWS_PER_STEP === 0) yield;
    const path = rename(row.path);
    const key = songKey(path);
    const other = favorites.get(key);
    if (!other || other.stage < row.stage) favorites.set(key, path === row.path ? row : { ...row, path });
  }
  const playlists = new Map(rows.playlists);
  for (const [id, row] of rows.playlists) {
    if ("deleted" in row) continue;
    const tracks: string[] = [];
    for (let start = 0; start < row.tracks.length; start += ROWS_PER_STEP) {
      for (const song of row.tracks.slice(start, start + ROWS_PER_STEP)) tracks.push(rename(song));
      yield;
    }
    playlists.set(id, { ...row, tracks });
  }
  return { ...rows, favorites, playlists };
}

/** Puts songs in the place of the paths that a file's rows name. Other programs' new paths are their own names. */
export function* nameSongs(rows: ListRows): Steps<ListRows & { places: SongPlaces }> {
  const favorites = new Map(rows.favorites);
  const songs = new Map<string, string>();
  for (const [key, { path }] of rows.favorites) {
    const [, table] = (path.startsWith(NAMES) && TABLE.exec(path)) || [];
    if (table === undefined) continue;
    favorites.delete(key);
    for (let start = 0; start < table.length; start += ENTRY_DIGITS) {
      const nameAt = start + DIGITS;
      songs.set(table.slice(start, nameAt), `${NAMES}${table.slice(nameAt, start + ENTRY_DIGITS)}`);
    }
    yield;
  }
  const places = new Map<string, string>();
  const nameOf = remember((path) => {
    const song = readSongName(path) ? path : songs.size > 0 && songs.get(pathDigest(path));
    if (!song) return path;
    if (song !== path || !places.has(song)) places.set(song, path);
    return song;
  });
  return { ...(yield* renameSongs({ ...rows, favorites }, nameOf)), places };
}

/** Puts the paths of songs in the place of their names, and beside them the rows that tell which songs they are. */
export function* placeSongs(rows: ListRows, places: SongPlaces): Steps<ListRows> {
  /** Of two songs that were seen at one path, the later one is there now. */
  const owners = new Map<string, string>();
  for (const [song, path] of places) {
    if (owners.set(songKey(path), song).size % ROWS_PER_STEP === 0) yield;
  }
  const entries: string[] = [];
  const pathOf = remember((song) => {
    const path = places.get(song) ?? song;
    if (path === song) return song;
    const owner = owners.get(songKey(path)) ?? song;
    if (owner !== song) return isSameSound(owner, song) ? path : song;
    entries.push(`${pathDigest(path)}${song.slice(NAMES.length)}`);
    return path;
  });
  const placed = yield* renameSongs(rows, pathOf);
  const favorites = new Map(placed.favorites);
  for (let start = 0; start < entries.length; start += ENTRIES_PER_ROW) {
    const path = `${NAMES}${start / ENTRIES_PER_ROW}/${entries.slice(start, start + ENTRIES_PER_ROW).join("")}`;
    favorites.set(path, { path, stage: 0 });
    yield;
  }
  return { ...placed, favorites };
}

function isSameSound(one: string, other: string): boolean {
  const [a, b] = [readSongName(one), readSongName(other)];
  return (
    a !== undefined &&
    b !== undefined &&
    (a.file === b.file || (a.sound !== undefined && a.sound === b.sound))
  );
}
