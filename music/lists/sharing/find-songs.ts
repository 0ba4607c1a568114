/** Finds the recordings that shared lists mean, and the names of recordings for these lists. */
import { posix } from "node:path";
import type { MusicRecord1500 } from "../../../shared/music";
import type { Library } from "../../library";
import { sleepTurn, visitInTurns } from "../../values";
import { gatherEvidence } from "./song-evidence";
import { createSongFiles, isPresent, type Owners } from "./song-files";
import { readSongName, type SongPlaces, type SongSigns, signsOf, songKey, songName } from "./song-names";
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

/** A song whose name tells more than its place. */
type NamedSong = ListedSong & { readonly signs: SongSigns };

const isNamed = (listed: ListedSong): listed is NamedSong => listed.signs !== undefined;

/** The only recording that was found, or of several the one that is meant rather than others. */
function chooseOne(
  found: readonly MusicRecord1500[],
  preferred: readonly (MusicRecord1500 | undefined)[],
): MusicRecord1500 | undefined {
  if (found.length === 1) return found[0];
  return preferred.find((record) => record && found.includes(record));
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

  /** Whether a recording kept the folder or the name that a song had where others saw it last. */
  function keptPlace(folder: string, { place }: ListedSong, record: MusicRecord1500): boolean {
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
  async function findElsewhere(folder: string, songs: readonly NamedSong[], owners: Owners): Promise<void> {
    const findLikely = await gatherEvidence(catalogue, songs);
    await visitInTurns(songs, sleepTurn, (listed) => {
      const { place, signs, song } = listed;
      const there = owners.get(place);
      const earlier = catalogue.findRecord((known.get(song)?.record ?? lost.get(song))?.id);
      const isNear = (record: MusicRecord1500) => keptPlace(folder, listed, record);
      const found = findLikely({ signs, there, earlier, isNear });
      if (found.length > 0) {
        listed.record = chooseOne(found, [there?.record, earlier]);
      } else if (earlier) {
        Object.assign(listed, { record: earlier, isLost: true });
        lost.set(song, earlier);
      }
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
      const elsewhere: NamedSong[] = [];
      await visitInTurns(songs, sleepTurn, (item) => {
        const there = owners.get(item.place);
        const isThere = there && item.signs?.file === signsOf(there.location)?.file;
        if (isNamed(item) && !isThere) elsewhere.push(item);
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
