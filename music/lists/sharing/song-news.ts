/** What this library knows better than the shared lists: where their songs lie, and how they should be named. */
import type { MusicRecord1500 } from "../../../shared/music";
import { sleepTurn, visitInTurns } from "../../values";
import type { Owners, SongFile } from "./song-files";
import {
  isUnreadSign,
  lengthOf,
  type SongPlaces,
  type SongSigns,
  signsOf,
  songKey,
  songName,
} from "./song-names";

/** What the lists tell about their songs. */
export interface KnownSongs {
  readonly places: SongPlaces;
  /** Where the songs lie that others know by their names. */
  readonly shared: SongPlaces;
  /** Songs that others saw at their place, and this library hasn't yet. */
  readonly unmet: ReadonlySet<string>;
  /** Whether the lists are older than whatever changed in the music folders since the last scan. */
  readonly isEarlier?: boolean;
}

interface SongPlace {
  readonly song: string;
  readonly path: string;
}

/** What the library can add to that. */
export interface SongNews {
  /** Better names for songs: for those that are named by a path, or by a file that is gone while others are left. */
  readonly named: ReadonlyMap<string, SongPlace>;
  readonly moved: SongPlaces;
  readonly met: ReadonlySet<string>;
}

/** A song of the lists, and what the library found for it. */
export interface ListedSong {
  readonly song: string;
  /** The key of its place. */
  readonly place: string;
  readonly signs: SongSigns | undefined;
  record?: MusicRecord1500 | undefined;
  /** Its recording is known from before, but has none of its files any more. */
  isLost?: boolean;
}

type FindPresent = (record: MusicRecord1500) => SongFile | undefined;

/** Where nobody has read a song's file, nothing but its length tells it from others. New tags change that. */
function isOutdated(signs: SongSigns, record: MusicRecord1500 | undefined): boolean {
  const files = record?.locations.filter(({ available }) => available !== false) ?? [];
  return !files.some((file) => {
    const own = signsOf(file);
    return own && lengthOf(own) === lengthOf(signs);
  });
}

/** The name that a song should have, and its place. */
function findName(
  { isLost, place, record, signs, song }: ListedSong,
  owners: Owners,
  findPresent: FindPresent,
): SongPlace | undefined {
  const there = signs ? undefined : owners.get(place);
  const isUnread = signs !== undefined && isUnreadSign(signs);
  const other = (isLost || isUnread) && record ? findPresent(record) : undefined;
  const location = other ? other.location : there?.location;
  if (!location?.scanned && !(isUnread && isOutdated(signs, record))) return undefined;
  const own = location && signsOf(location);
  return own && { song: songName(own), path: other?.path ?? song };
}

export async function findNews(
  listed: ReadonlyMap<string, ListedSong>,
  owners: Owners,
  { places, shared, unmet }: KnownSongs,
  /** Gives a file of a recording that is there. */
  findPresent: FindPresent,
): Promise<SongNews> {
  const named = new Map<string, SongPlace>();
  const moved = new Map<string, string>();
  const met = new Set<string>();
  const homeless = new Map<string, string | undefined>();
  /** What others call the songs at their places. */
  const names = new Map<string, string>();
  await visitInTurns(shared, sleepTurn, ([song, path]) => {
    if (path !== song) names.set(songKey(path), song);
  });
  await visitInTurns(listed.values(), sleepTurn, (item) => {
    const { isLost, place, record, signs, song } = item;
    const name = !signs || isLost || isUnreadSign(signs) ? findName(item, owners, findPresent) : undefined;
    if (name) {
      // Others should hear of it before the file gets another path.
      named.set(song, name);
      moved.set(name.song, name.path);
    }
    if (name || !signs || isLost) return;
    const there = owners.get(place);
    if (record && there?.record === record && there.location.available !== false) {
      if (unmet.has(song)) met.add(song);
      // Two computers that haven't read a file may name it after different paths. Then the name holds that is shared.
      const name = isUnreadSign(signs) && !shared.has(song) ? names.get(place) : undefined;
      const path = name && shared.get(name);
      if (name && path && listed.get(name)?.record === record) named.set(song, { song: name, path });
      return;
    }
    if (unmet.has(song)) return;
    const path = record && findPresent(record)?.path;
    if (place === song) homeless.set(song, path);
    else if (path !== undefined || (there && there.record !== record)) moved.set(song, path ?? song);
  });
  if (homeless.size > 0) await placeHomeless(homeless, listed, places, named, moved);
  return { named, moved, met };
}

/**
 * Gives songs that have no place yet the one where they were found. Others may have shared a song under another name
 * while its file got new tags: then that name holds.
 */
async function placeHomeless(
  homeless: ReadonlyMap<string, string | undefined>,
  listed: ReadonlyMap<string, ListedSong>,
  places: SongPlaces,
  named: Map<string, SongPlace>,
  moved: Map<string, string>,
): Promise<void> {
  const owners = new Map<string, MusicRecord1500 | undefined>();
  const names = new Map<MusicRecord1500 | undefined, string>();
  await visitInTurns(listed.values(), sleepTurn, ({ place, record, song }) => {
    owners.set(songKey(moved.get(song) ?? place), record);
    if (record && places.has(song)) names.set(record, song);
  });
  await visitInTurns(homeless, sleepTurn, ([song, path]) => {
    const record = listed.get(song)?.record;
    const name = places.has(song) ? undefined : names.get(record);
    const isFree = path !== undefined && (!owners.has(songKey(path)) || owners.get(songKey(path)) === record);
    if (name !== undefined) named.set(song, { song: name, path: places.get(name) ?? name });
    else if (isFree) moved.set(song, path);
  });
}
