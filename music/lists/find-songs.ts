/** Finds the recordings that shared lists mean, and what others should know about their songs. */
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";
import { portablePathsOf, trackPathKey } from "./shared-paths";
import { readSongName, type SongPlaces, type SongSigns, signsOf, songKey, songName } from "./song-names";

/** What the lists tell about their songs. */
export interface KnownSongs {
  readonly places: SongPlaces;
  /** Songs that others saw at their place, and this library hasn't yet. */
  readonly unmet: ReadonlySet<string>;
}

/** What the library can add to that. */
export interface SongNews {
  /** The songs that paths mean. */
  readonly named: ReadonlyMap<string, string>;
  readonly moved: SongPlaces;
  readonly met: ReadonlySet<string>;
}

export interface FoundSongs extends SongNews {
  /** The recordings that took the places of songs. */
  readonly successors: ReadonlyMap<string, MusicRecord1500>;
}

interface FoundFile {
  readonly record: MusicRecord1500;
  readonly location: MusicLocation1500;
}

/** By the keys of their paths. */
type Owners = ReadonlyMap<string, FoundFile | undefined>;

interface ListedSong {
  readonly song: string;
  /** The key of its place. */
  readonly place: string;
  readonly signs: SongSigns | undefined;
  record?: MusicRecord1500 | undefined;
}

export interface SongFinder {
  /** Looks for songs in the whole library. Until the next time it is known which recordings they are. */
  findSongs(folder: string, lists: readonly (readonly string[])[], known: KnownSongs): Promise<FoundSongs>;
  recordOf(song: string): MusicRecord1500 | undefined;
  /** The names under which lists know a recording, else those that it gets now; the first one is the best. */
  namesOf(folder: string, record: MusicRecord1500): string[];
}

export function createSongFinder({ catalogue, sources }: Library): SongFinder {
  /** The songs that were looked for last, by their keys. */
  let known = new Map<string, ListedSong>();
  let paths = { folder: "", byRoot: new Map<string, (relativePath: string) => string | undefined>() };
  /** The songs of each record, as long as no records were merged. */
  let names: { readonly groupRevision: number; readonly songs: Map<string, string[]> } | undefined;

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
    if (superseded || rootId === "share1990" || !sources.isApproved(rootId)) return undefined;
    const root = sources.rootOf(rootId);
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

  function findNames(): Map<string, string[]> {
    const { groupRevision } = catalogue;
    if (names?.groupRevision === groupRevision) return names.songs;
    const songs = new Map<string, string[]>();
    for (const { record, song } of known.values()) {
      const id = record && catalogue.canonical(record.id);
      if (id === undefined) continue;
      const others = songs.get(id);
      if (others) others.push(song);
      else songs.set(id, [song]);
    }
    names = { groupRevision, songs };
    return songs;
  }

  /** The files that lie at the songs' places; nothing where two recordings claim one. */
  async function findOwners(folder: string, places: Iterable<ListedSong>): Promise<Owners> {
    const owners = new Map<string, FoundFile | undefined>();
    for (const { place } of places) owners.set(place, undefined);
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

  /** Finds songs that lie elsewhere than others saw them, or nowhere any more. */
  async function findElsewhere(songs: readonly ListedSong[], owners: Owners): Promise<void> {
    const files = new Map<string, Set<MusicRecord1500>>();
    const sounds = new Map<string, Set<MusicRecord1500>>();
    for (const { signs } of songs) {
      if (signs) files.set(signs.file, new Set());
      if (signs?.sound) sounds.set(signs.sound, new Set());
    }
    await visitInTurns(files.size > 0 ? [...catalogue.records.values()] : [], sleepTurn, (record) => {
      for (const location of record.locations) {
        const signs = signsOf(location);
        if (signs) files.get(signs.file)?.add(record);
        if (signs?.sound) sounds.get(signs.sound)?.add(record);
      }
    });
    for (const listed of songs) {
      const { place, signs, song } = listed;
      const there = owners.get(place);
      const found = [files.get(signs?.file ?? ""), sounds.get(signs?.sound ?? "")].find((some) => some?.size);
      const [first, ...others] = found ?? [];
      const earlier = catalogue.findRecord(known.get(song)?.record?.id);
      if (others.length === 0) listed.record = first;
      else listed.record = [there?.record, earlier].find((record) => record && found?.has(record));
      // As long as nobody can say what the file sounds like, it is the one that others saw there.
      if (!found && !(there?.location.soundHash && signs?.sound)) listed.record = there?.record;
    }
  }

  /** Where a song went, if this library knows better than the lists. */
  function findMove(folder: string, { place, record, song }: ListedSong, owners: Owners): string | undefined {
    const files = record ? sharedFiles(folder, record) : [];
    const [path] = files.find(([, { available }]) => available !== false) ?? [];
    // Another song lies there now.
    const isTaken = place !== song && owners.get(place) && owners.get(place)?.record !== record;
    return path ?? (isTaken ? song : undefined);
  }

  return {
    async findSongs(folder, lists, { places, unmet }) {
      const listed = new Map<string, ListedSong>();
      for (const list of lists) {
        await visitInTurns(list, sleepTurn, (song) => {
          const key = songKey(song);
          if (!listed.has(key)) {
            listed.set(key, { song, place: songKey(places.get(song) ?? song), signs: readSongName(song) });
          }
        });
      }
      const owners = listed.size > 0 ? await findOwners(folder, listed.values()) : new Map();
      const elsewhere: ListedSong[] = [];
      await visitInTurns(listed.values(), sleepTurn, (song) => {
        const there = owners.get(song.place);
        if (song.signs && (!there || signsOf(there.location)?.file !== song.signs.file)) elsewhere.push(song);
        else song.record = there?.record;
      });
      if (elsewhere.length > 0) await findElsewhere(elsewhere, owners);

      const named = new Map<string, string>();
      const moved = new Map<string, string>();
      const met = new Set<string>();
      const homeless = new Map<string, string>();
      const successors = new Map<string, MusicRecord1500>();
      await visitInTurns(listed.values(), sleepTurn, (listedSong) => {
        const { place, record, signs, song } = listedSong;
        const there = owners.get(place);
        if (!signs) {
          const own = there?.location.scanned && signsOf(there.location);
          if (own) named.set(song, songName(own));
        } else if (record && there?.record === record && there.location.available !== false) {
          if (unmet.has(song)) met.add(song);
        } else if (!unmet.has(song)) {
          const path = findMove(folder, listedSong, owners);
          if (path !== undefined) (place === song ? homeless : moved).set(song, path);
          if (path !== undefined && there && there.record !== record) successors.set(song, there.record);
        }
      });
      if (homeless.size > 0) {
        const others = new Map<string, MusicRecord1500 | undefined>();
        for (const { place, record, song } of listed.values())
          others.set(songKey(moved.get(song) ?? place), record);
        for (const [song, path] of homeless) {
          const key = songKey(path);
          if (!others.has(key) || others.get(key) === listed.get(song)?.record) moved.set(song, path);
        }
      }
      known = listed;
      names = undefined;
      return { named, moved, met, successors };
    },

    recordOf: (song) => catalogue.findRecord(known.get(songKey(song))?.record?.id),

    namesOf(folder, record) {
      const songs = findNames().get(record.id);
      if (songs) return songs;
      const files = sharedFiles(folder, record);
      const signs = files[0] && signsOf(files[0][1]);
      if (!signs) return files.map(([path]) => path);
      const song = songName(signs);
      // It stays the name of this recording when its file gets other tags.
      known.set(song, { song, place: song, signs, record });
      findNames().set(record.id, [song]);
      return [song];
    },
  };
}
