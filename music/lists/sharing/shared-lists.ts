/** Favourites and playlists as several computers share them. */
import type { FavouriteStage, MusicPlaylist1500, MusicRecord1500 } from "../../../shared/music";
import type { Library } from "../../library";
import { isSameList, sleepTurn, visitInTurns } from "../../values";
import { putPlaylist } from "../playlists";
import { ratingOf, setRating } from "../ratings";
import type { SaveChanges } from "../save-changes";
import { createSongFinder } from "./find-songs";
import { trackPathKey, validPlaylistId } from "./shared-paths";
import type { KnownSongs, SongNews } from "./song-news";

export interface SharedFavourite {
  /** Names the song, in a file by its path. */
  path: string;
  stage: FavouriteStage;
}

export interface SharedPlaylist extends Pick<MusicPlaylist1500, "id" | "name" | "albumMode"> {
  tracks: string[];
}

export interface DeletedPlaylist {
  id: string;
  deleted: true;
}

export interface SharedRows {
  favorites: SharedFavourite[];
  playlists: (SharedPlaylist | DeletedPlaylist)[];
}

/** A change that the user made here. */
export type SharedListChange =
  | { favoritePaths: string[]; stage: FavouriteStage }
  | { playlist: SharedPlaylist | DeletedPlaylist }
  | { localOnlyId: string };

export interface AppliedLists {
  /** How many of the lists' songs the library doesn't have. */
  readonly unresolved: number;
  readonly news?: SongNews;
}

/** What the list sync asks of the library. */
export interface ListSyncCallbacks {
  /** The library's favourites and playlists, as far as their files lie in the folder; songs have the names of `shared`. */
  collect(
    folder: string,
    shared?: SharedRows,
    known?: KnownSongs,
  ): Promise<SharedRows & { localOnlyPlaylists: string[] }>;
  /** Brings the library in line with shared lists. */
  apply(
    folder: string,
    rows: SharedRows,
    localOnlyPlaylists: ReadonlySet<string>,
    known?: KnownSongs,
  ): Promise<AppliedLists>;
}

export interface SharedLists extends ListSyncCallbacks {
  rememberStage(record: MusicRecord1500, stage: FavouriteStage): Promise<void>;
  rememberPlaylist(playlist: MusicPlaylist1500): Promise<void>;
  rememberDeletion(id: unknown): Promise<void>;
}

const nothingKnown: KnownSongs = { places: new Map(), shared: new Map(), unmet: new Set() };

export function createSharedLists(library: Library, saveChanges: SaveChanges): SharedLists {
  const { catalogue } = library;
  const songs = createSongFinder(library);

  function findSongs(folder: string, { favorites, playlists }: SharedRows, known: KnownSongs) {
    const tracks = playlists.flatMap((row) => ("deleted" in row ? [] : [row.tracks]));
    return songs.findSongs(folder, [favorites.map(({ path }) => path), ...tracks], known);
  }

  /** Nothing when one of the recordings can't be named to others. */
  async function sharedPlaylist(
    folder: string,
    { albumMode, id, name, recordIds }: MusicPlaylist1500,
  ): Promise<SharedPlaylist | undefined> {
    const tracks: string[] = [];
    await visitInTurns(recordIds, sleepTurn, (recordId) => {
      const record = catalogue.findRecord(recordId);
      const [path] = record ? songs.namesOf(folder, record) : [];
      if (path !== undefined) tracks.push(path);
    });
    return tracks.length === recordIds.length ? { id, name, albumMode, tracks } : undefined;
  }

  /** The stage of each record that the favourites name; the paths of those that the library lacks are noted. */
  async function findStages(
    favorites: readonly SharedFavourite[],
    missing: Set<string>,
  ): Promise<Map<MusicRecord1500, FavouriteStage>> {
    const stages = new Map<MusicRecord1500, FavouriteStage>();
    await visitInTurns(favorites, sleepTurn, ({ path, stage }) => {
      const record = songs.recordOf(path);
      if (record) stages.set(record, Math.max(stage, stages.get(record) ?? 0) as FavouriteStage);
      else if (stage > 0) missing.add(trackPathKey(path));
    });
    return stages;
  }

  /** Nothing when the library lacks one of the recordings. */
  async function findPlaylist(
    { albumMode, id, name, tracks }: SharedPlaylist,
    missing: Set<string>,
  ): Promise<MusicPlaylist1500 | undefined> {
    const found: string[] = [];
    const seen = new Set<string>();
    let isWhole = true;
    await visitInTurns(tracks, sleepTurn, (path) => {
      const owner = songs.recordOf(path);
      if (!owner) {
        missing.add(trackPathKey(path));
        isWhole = false;
      } else if (albumMode || !seen.has(owner.id)) {
        found.push(owner.id);
        seen.add(owner.id);
      }
    });
    if (!isWhole) return undefined;
    const before = catalogue.playlists.find((playlist) => playlist.id === id)?.recordIds;
    return { id, name, albumMode, recordIds: before && isSameList(before, found) ? before : found };
  }

  function applyStages(stages: ReadonlyMap<MusicRecord1500, FavouriteStage>): boolean {
    let isChanged = false;
    for (const [found, stage] of stages) {
      // It may have gone into another one while the others were looked for.
      const record = catalogue.findRecord(found.id) ?? found;
      const before = ratingOf(record);
      if (before.stage === stage) continue;
      setRating(record, { stage, disliked: before.disliked && stage === 0 });
      isChanged = true;
    }
    return isChanged;
  }

  function applyPlaylists(found: readonly (MusicPlaylist1500 | DeletedPlaylist)[]): boolean {
    const playlists = [...catalogue.playlists];
    let isChanged = false;
    for (const playlist of found) {
      if (!("deleted" in playlist)) {
        isChanged = putPlaylist(playlists, playlist) || isChanged;
        continue;
      }
      const index = playlists.findIndex(({ id }) => id === playlist.id);
      if (index >= 0) playlists.splice(index, 1);
      isChanged ||= index >= 0;
    }
    catalogue.playlists = playlists;
    return isChanged;
  }

  return {
    async collect(folder, shared = { favorites: [], playlists: [] }, known = nothingKnown) {
      await findSongs(folder, shared, known);
      await songs.prepareNames();
      const favorites: SharedFavourite[] = [];
      await visitInTurns([...catalogue.records.values()], sleepTurn, (record) => {
        const { stage } = ratingOf(record);
        const [path] = stage > 0 ? songs.namesOf(folder, record) : [];
        if (path !== undefined) favorites.push({ path, stage });
      });
      const playlists: SharedPlaylist[] = [];
      const localOnlyPlaylists: string[] = [];
      for (const playlist of catalogue.playlists.filter(({ id }) => validPlaylistId(id))) {
        const shared = await sharedPlaylist(folder, playlist);
        if (shared) playlists.push(shared);
        else localOnlyPlaylists.push(playlist.id);
      }
      return { favorites, playlists, localOnlyPlaylists };
    },

    async apply(folder, rows, localOnlyPlaylists, known = nothingKnown) {
      const { groupRevision } = catalogue;
      const news = await findSongs(folder, rows, known);
      const missing = new Set<string>();
      const stages = await findStages(rows.favorites, missing);
      const playlists: (MusicPlaylist1500 | DeletedPlaylist)[] = [];
      for (const shared of rows.playlists.filter(({ id }) => !localOnlyPlaylists.has(id))) {
        const found = "deleted" in shared ? shared : await findPlaylist(shared, missing);
        if (found) playlists.push(found);
      }
      // All in one turn, so that neither a failure nor a save that runs leaves half of it.
      const isRated = applyStages(stages);
      const isListed = applyPlaylists(playlists);
      if (catalogue.groupRevision !== groupRevision) catalogue.canonicalPlaylists();
      await saveChanges(isRated || isListed, catalogue.touchLists);
      songs.takeNames(news.named);
      // Or whoever rates the next title would wait for it.
      await songs.prepareNames();
      return { unresolved: missing.size, news };
    },

    async rememberStage(record, stage) {
      const { listSync } = library.extensions;
      if (listSync.folder === undefined) return;
      await songs.prepareNames();
      const favoritePaths = songs.namesOf(listSync.folder, record);
      await listSync.remember({ favoritePaths, stage });
    },

    async rememberPlaylist(playlist) {
      const { listSync } = library.extensions;
      if (listSync.folder === undefined || !validPlaylistId(playlist.id)) return;
      await songs.prepareNames();
      const shared = await sharedPlaylist(listSync.folder, playlist);
      await listSync.remember(shared ? { playlist: shared } : { localOnlyId: playlist.id });
    },

    async rememberDeletion(id) {
      const { listSync } = library.extensions;
      if (listSync.folder === undefined || !validPlaylistId(id)) return;
      await listSync.remember({ playlist: { id, deleted: true } });
    },
  };
}
