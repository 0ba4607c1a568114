/** Finds the recordings that shared lists mean, and what others should know about their songs. */
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { isUnchanged } from "../scan/read-file";
import { sleepTurn, visitInTurns } from "../values";
import { portablePathsOf, trackPathKey } from "./shared-paths";
import { readSongName, type SongPlaces, type SongSigns, signsOf, songKey, songName } from "./song-names";

/** What the lists tell about their songs. */
export interface KnownSongs {
  readonly places: SongPlaces;
  /** Songs that others saw at their place, and this library hasn't yet. */
  readonly unmet: ReadonlySet<string>;
}

export interface SongPlace {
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

interface FoundFile {
  readonly record: MusicRecord1500;
  readonly location: MusicLocation1500;
}

/** By the keys of their paths. */
type Owners = Map<string, FoundFile | undefined>;

interface ListedSong {
  readonly song: string;
  /** The key of its place. */
  readonly place: string;
  readonly signs: SongSigns | undefined;
  record?: MusicRecord1500 | undefined;
  /** Its recording is known from before, but has none of its files any more. */
  isLost?: boolean;
}

export interface SongFinder {
  /** Looks for songs in the whole library. Until the next time it is known which recordings they are. */
  findSongs(folder: string, lists: readonly (readonly string[])[], known: KnownSongs): Promise<SongNews>;
  recordOf(song: string): MusicRecord1500 | undefined;
  /** From now on the lists have these names. */
  takeNames(named: SongNews["named"]): void;
  /** Has to end before somebody asks for names. */
  prepareNames(): Promise<void>;
  /** The names under which lists know a recording, else those that it gets now; the first one is the best. */
  namesOf(folder: string, record: MusicRecord1500): string[];
}

export function createSongFinder(library: Library): SongFinder {
  const { catalogue } = library;
  /** The songs that were looked for last, by their keys. */
  let known = new Map<string, ListedSong>();
  /** The recordings of songs that are named otherwise now. Other computers may still use the old names. */
  const lost = new Map<string, MusicRecord1500>();
  let paths = { folder: "", byRoot: new Map<string, (relativePath: string) => string | undefined>() };
  /** The songs of each record, as long as no records were merged. */
  let names = { groupRevision: Number.NaN, songs: new Map<string, string[]>() };

  function pathsOf(folder: string, root: string): (relativePath: string) => string | undefined {
    if (paths.folder !== folder) paths = { folder, byRoot: new Map() };
    const known = paths.byRoot.get(root) ?? portablePathsOf(folder, root);
    paths.byRoot.set(root, known);
    return known;
  }

  function pathOf(
    folder: string,
    { relativePath, rootId, superseded }: MusicLocation1500,
  ): string | undefined {
    if (superseded || rootId === "share1990" || !library.sources.isApproved(rootId)) return undefined;
    const root = library.sources.rootOf(rootId);
    return root && pathsOf(folder, root)(relativePath);
  }

  /** The files of a recording that others may have, by their paths. Files that are gone count when there are no others. */
  function sharedFiles(
    folder: string,
    record: MusicRecord1500,
  ): [path: string, location: MusicLocation1500][] {
    const files = new Map<string, [string, MusicLocation1500]>();
    for (const location of record.locations) {
      const path = pathOf(folder, location);
      if (path && !files.has(trackPathKey(path))) files.set(trackPathKey(path), [path, location]);
    }
    const sorted = [...files].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, file]) => file);
    const present = sorted.filter(([, { available }]) => available !== false);
    return present.length > 0 ? present : sorted;
  }

  /** Finds the names of all records anew where some went into others. */
  async function prepareNames(): Promise<void> {
    const { groupRevision } = catalogue;
    if (names.groupRevision === groupRevision) return;
    const songs = new Map<string, string[]>();
    await visitInTurns(known.values(), sleepTurn, ({ record, song }) => {
      const id = record && catalogue.canonical(record.id);
      if (id === undefined) return;
      const others = songs.get(id);
      if (others) others.push(song);
      else songs.set(id, [song]);
    });
    names = { groupRevision, songs };
  }

  /** The files that lie at the songs' places; nothing where two recordings claim one. */
  async function findOwners(folder: string, places: Iterable<ListedSong>): Promise<Owners> {
    const owners = new Map<string, FoundFile | undefined>();
    await visitInTurns(places, sleepTurn, ({ place }) => owners.set(place, undefined));
    const disputed = new Set<string>();
    await visitInTurns([...catalogue.records.values()], sleepTurn, (record) => {
      for (const location of record.locations) {
        const path = pathOf(folder, location);
        const key = path && trackPathKey(path);
        if (!key || !owners.has(key)) continue;
        const other = owners.get(key);
        if (other && other.record !== record) disputed.add(key);
        owners.set(key, { record, location });
      }
    });
    for (const key of disputed) owners.set(key, undefined);
    return owners;
  }

  /**
   * Leaves out files that were exchanged since the last scan. A program that names a song by its path may mean the one
   * that is there now, and only the next scan finds out which that is.
   */
  async function leaveOutChanged(listed: Iterable<ListedSong>, owners: Owners): Promise<void> {
    const files = new Map<string, [place: string, location: MusicLocation1500][]>();
    await visitInTurns(listed, sleepTurn, ({ place, signs }) => {
      const location = signs ? undefined : owners.get(place)?.location;
      if (!location?.scanned || location.rootId === "share1990") return;
      const root = library.sources.rootOf(location.rootId) ?? "";
      const others = files.get(root);
      if (others) others.push([place, location]);
      else files.set(root, [[place, location]]);
    });
    for (const [root, found] of files) {
      const paths = found.map(([, { relativePath }]) => relativePath);
      const find = (onProgress: () => void) => library.readers.findFiles(root, paths, { onProgress });
      const statuses = await library.deadline(root, find).catch(() => undefined);
      for (const [index, [place, location]] of found.entries()) {
        const [size = Number.NaN, mtimeMs = Number.NaN] = statuses?.subarray(2 * index, 2 * index + 2) ?? [];
        if (size >= 0 && !isUnchanged(location, { size, mtimeMs })) owners.set(place, undefined);
      }
    }
  }

  /** Finds songs that lie elsewhere than others saw them, or nowhere any more. */
  async function findElsewhere(songs: readonly ListedSong[], owners: Owners): Promise<void> {
    const files = new Map<string, Set<MusicRecord1500>>();
    const sounds = new Map<string, Set<MusicRecord1500>>();
    await visitInTurns(songs, sleepTurn, ({ signs }) => {
      if (signs) files.set(signs.file, new Set());
      if (signs?.sound) sounds.set(signs.sound, new Set());
    });
    await visitInTurns(files.size > 0 ? [...catalogue.records.values()] : [], sleepTurn, (record) => {
      for (const location of record.locations) {
        const signs = signsOf(location);
        if (signs) files.get(signs.file)?.add(record);
        if (signs?.sound) sounds.get(signs.sound)?.add(record);
      }
    });
    await visitInTurns(songs, sleepTurn, (listed) => {
      const { place, signs, song } = listed;
      const there = owners.get(place);
      const found = [files.get(signs?.file ?? ""), sounds.get(signs?.sound ?? "")].find((some) => some?.size);
      const [first, ...others] = found ?? [];
      const earlier = catalogue.findRecord((known.get(song)?.record ?? lost.get(song))?.id);
      if (others.length === 0) listed.record = first;
      else listed.record = [there?.record, earlier].find((record) => record && found?.has(record));
      // As long as nobody can say what the file sounds like, it is the one that others saw there.
      if (!found && !(there?.location.soundHash && signs?.sound)) listed.record = there?.record;
      listed.isLost = !found && !listed.record && earlier !== undefined;
      if (!listed.isLost || !earlier) return;
      listed.record = earlier;
      lost.set(song, earlier);
    });
  }

  /** A file of the recording that is there. */
  function findPresent(folder: string, record: MusicRecord1500 | undefined) {
    const files = record ? sharedFiles(folder, record) : [];
    return files.find(([, { available }]) => available !== false);
  }

  /** The name that a song should have, and its place. */
  function findName(folder: string, { isLost, place, record, signs, song }: ListedSong, owners: Owners) {
    const there = signs ? undefined : owners.get(place);
    const [path, location] = (isLost && findPresent(folder, record)) || [song, there?.location];
    const own = location?.scanned && signsOf(location);
    return own ? { song: songName(own), path } : undefined;
  }

  async function listSongs(lists: readonly (readonly string[])[], places: SongPlaces) {
    const listed = new Map<string, ListedSong>();
    for (const list of lists) {
      await visitInTurns(list, sleepTurn, (song) => {
        const key = songKey(song);
        if (listed.has(key)) return;
        listed.set(key, { song, place: songKey(places.get(song) ?? song), signs: readSongName(song) });
      });
    }
    return listed;
  }

  /** What this library knows better than the lists. */
  async function findNews(
    folder: string,
    listed: ReadonlyMap<string, ListedSong>,
    owners: Owners,
    { places, unmet }: KnownSongs,
  ): Promise<SongNews> {
    const named = new Map<string, SongPlace>();
    const moved = new Map<string, string>();
    const met = new Set<string>();
    const homeless = new Map<string, string | undefined>();
    await visitInTurns(listed.values(), sleepTurn, (item) => {
      const { isLost, place, record, signs, song } = item;
      if (!signs || isLost) {
        const name = findName(folder, item, owners);
        if (!name) return;
        // Others should hear of it before the file gets another path.
        named.set(song, name);
        moved.set(name.song, name.path);
        return;
      }
      const there = owners.get(place);
      if (record && there?.record === record && there.location.available !== false) {
        if (unmet.has(song)) met.add(song);
        return;
      }
      if (unmet.has(song)) return;
      const [path] = findPresent(folder, record) ?? [];
      if (place === song) homeless.set(song, path);
      else if (path !== undefined || (there && there.record !== record)) moved.set(song, path ?? song);
    });
    if (homeless.size > 0) await placeHomeless(homeless, listed, places, named, moved);
    return { named, moved, met };
  }

  return {
    async findSongs(folder, lists, shared) {
      const listed = await listSongs(lists, shared.places);
      const owners = listed.size > 0 ? await findOwners(folder, listed.values()) : new Map();
      await leaveOutChanged(listed.values(), owners);
      const elsewhere: ListedSong[] = [];
      await visitInTurns(listed.values(), sleepTurn, (item) => {
        const there = owners.get(item.place);
        if (item.signs && (!there || signsOf(there.location)?.file !== item.signs.file)) elsewhere.push(item);
        else item.record = there?.record;
      });
      if (elsewhere.length > 0) await findElsewhere(elsewhere, owners);
      known = listed;
      names.groupRevision = Number.NaN;
      return findNews(folder, listed, owners, shared);
    },

    recordOf: (song) => catalogue.findRecord(known.get(songKey(song))?.record?.id),

    takeNames(named) {
      for (const [old, { song }] of named) {
        const item = known.get(songKey(old));
        known.delete(songKey(old));
        if (item) known.set(song, { ...item, song, signs: readSongName(song) });
      }
      names.groupRevision = Number.NaN;
    },

    prepareNames,

    namesOf(folder, record) {
      const songs = names.songs.get(record.id);
      if (songs) return songs;
      const files = sharedFiles(folder, record);
      const signs = files[0] && signsOf(files[0][1]);
      if (!signs) return files.map(([path]) => path);
      const song = songName(signs);
      // It stays the name of this recording when its file gets other tags.
      known.set(song, { song, place: song, signs, record });
      names.songs.set(record.id, [song]);
      return [song];
    },
  };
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
