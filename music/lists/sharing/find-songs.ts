/** Finds the recordings that shared lists mean, and the names of recordings for these lists. */
import { posix } from "node:path";
import type { MusicRecord1500 } from "../../../shared/music";
import type { Library } from "../../library";
import { sleepTurn, visitInTurns } from "../../values";
import { createSongFiles, type FoundFile, isPresent, type Owners } from "./song-files";
import {
  isNamedAt,
  isUnreadSign,
  lengthOf,
  readSongName,
  type SongPlaces,
  type SongSigns,
  signsOf,
  songKey,
  songName,
} from "./song-names";
import { findNews, type KnownSongs, type ListedSong, type SongNews } from "./song-news";

interface SongFinder {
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

/**
 * Whether the file at a song's place is known to be another song: it sounds otherwise, went on from there, or came from
 * elsewhere while the song was known as another recording, or by no more than its length.
 */
function isOther({ location, record }: FoundFile, signs: SongSigns, earlier?: MusicRecord1500): boolean {
  if (location.soundHash && signs.sound) return true;
  const others = record.locations.filter((other) => other !== location);
  if (others.length === 0) return false;
  const isGone = location.available === false && others.some(({ available }) => available);
  return isGone || (earlier ? earlier !== record : isUnreadSign(signs));
}

export function createSongFinder(library: Library): SongFinder {
  const { catalogue } = library;
  const files = createSongFiles(library);
  /** The songs that were looked for last, by their keys. */
  let known = new Map<string, ListedSong>();
  /** The recordings of songs that are named otherwise now. Other computers may still use the old names. */
  const lost = new Map<string, MusicRecord1500>();
  /** The songs of each record, as long as no records were merged. */
  let names = { groupRevision: Number.NaN, songs: new Map<string, string[]>() };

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

  /** Whether a recording may have come from a song's place: it was there, or kept its folder or its name. */
  function isNear(folder: string, { place, signs }: ListedSong, record: MusicRecord1500): boolean {
    if (signs && record.locations.some(({ relativePath }) => isNamedAt(signs, relativePath))) return true;
    // Where another song lies at that place now, nobody knows it any more.
    if (readSongName(place)) return false;
    return files
      .placesOf(folder, record)
      .some(
        (path) =>
          posix.dirname(path) === posix.dirname(place) || posix.basename(path) === posix.basename(place),
      );
  }

  /** Finds songs that lie elsewhere than others saw them, or nowhere any more. */
  async function findElsewhere(folder: string, songs: readonly ListedSong[], owners: Owners): Promise<void> {
    const byFile = new Map<string, Set<MusicRecord1500>>();
    const bySound = new Map<string, Set<MusicRecord1500>>();
    /** Only where one side hasn't read the file. */
    const byLength = new Map<
      string,
      { readonly all: Set<MusicRecord1500>; readonly unread: Set<MusicRecord1500> }
    >();
    await visitInTurns(songs, sleepTurn, ({ signs }) => {
      if (signs) byFile.set(signs.file, new Set());
      if (signs?.sound) bySound.set(signs.sound, new Set());
      if (signs) byLength.set(lengthOf(signs), { all: new Set(), unread: new Set() });
    });
    await visitInTurns(byFile.size > 0 ? [...catalogue.records.values()] : [], sleepTurn, (record) => {
      for (const location of record.locations) {
        const signs = signsOf(location);
        if (!signs) continue;
        byFile.get(signs.file)?.add(record);
        const equal = location.available === false ? undefined : byLength.get(lengthOf(signs));
        equal?.all.add(record);
        if (isUnreadSign(signs)) equal?.unread.add(record);
        if (signs.sound) bySound.get(signs.sound)?.add(record);
      }
    });
    await visitInTurns(songs, sleepTurn, (listed) => {
      const { place, signs, song } = listed;
      const earlier = catalogue.findRecord((known.get(song)?.record ?? lost.get(song))?.id);
      const there = owners.get(place);
      const equal = signs && byLength.get(lengthOf(signs));
      const sameLength = (signs && isUnreadSign(signs) ? equal?.all : equal?.unread) ?? [];
      const found = [
        byFile.get(signs?.file ?? ""),
        bySound.get(signs?.sound ?? ""),
        // Many files are equally long by chance.
        new Set([...sameLength].filter((record) => record === earlier || isNear(folder, listed, record))),
      ].find((some) => some?.size);
      const [first, ...others] = found ?? [];
      if (others.length === 0) listed.record = first;
      else listed.record = [there?.record, earlier].find((record) => record && found?.has(record));
      // As long as nobody knows better, it is the one that others saw there.
      if (!found && there && signs && !isOther(there, signs, earlier)) listed.record = there.record;
      listed.isLost = !found && !listed.record && earlier !== undefined;
      if (!listed.isLost || !earlier) return;
      listed.record = earlier;
      lost.set(song, earlier);
    });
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

  return {
    async findSongs(folder, lists, shared) {
      const listed = await listSongs(lists, shared.places);
      const songs = [...listed.values()];
      const owners = await files.findOwners(
        folder,
        songs.map(({ place }) => place),
      );
      // A program that names a song by its path may mean the one that is there now. The next scan finds out which that is.
      const unnamed = songs.filter(({ signs }) => !signs).map(({ place }) => place);
      if (!shared.isEarlier) await files.leaveOutChanged(owners, unnamed);
      const elsewhere: ListedSong[] = [];
      await visitInTurns(songs, sleepTurn, (item) => {
        const there = owners.get(item.place);
        if (item.signs && (!there || signsOf(there.location)?.file !== item.signs.file)) elsewhere.push(item);
        else item.record = there?.record;
      });
      if (elsewhere.length > 0) await findElsewhere(folder, elsewhere, owners);
      known = listed;
      names.groupRevision = Number.NaN;
      return findNews(listed, owners, shared, (record) => files.filesOf(folder, record).find(isPresent));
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
      const own = files.filesOf(folder, record);
      const signs = own[0] && signsOf(own[0].location);
      if (!signs) return own.map(({ path }) => path);
      const song = songName(signs);
      // It stays the name of this recording when its file gets other tags.
      known.set(song, { song, place: song, signs, record });
      names.songs.set(record.id, [song]);
      return [song];
    },
  };
}
