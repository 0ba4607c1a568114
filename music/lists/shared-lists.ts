/** Favourites and playlists as several computers share them: recordings are named by their paths in one folder. */
import type { FavouriteStage, MusicPlaylist1500, MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { joinPath } from "../paths";
import { sleepTurn, visitInTurns } from "../values";
import { putPlaylist } from "./playlists";
import { ratingOf, setRating } from "./ratings";
import type { SaveChanges } from "./save-changes";
import { portableTrackPath, trackPathKey, validPlaylistId } from "./shared-paths";

export interface SharedFavourite {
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

/** What the list sync asks of the library. */
export interface ListSyncCallbacks {
  /** The library's favourites and playlists, as far as their files lie in the folder. */
  collect(folder: string): Promise<SharedRows & { localOnlyPlaylists: string[] }>;
  /** Brings the library in line with shared lists; gives how many of their recordings it doesn't have. */
  apply(folder: string, rows: SharedRows, localOnlyPlaylists: ReadonlySet<string>): Promise<number>;
}

export interface SharedLists extends ListSyncCallbacks {
  rememberStage(record: MusicRecord1500): Promise<void>;
  rememberPlaylist(playlist: MusicPlaylist1500): Promise<void>;
  rememberDeletion(id: unknown): Promise<void>;
}

export function createSharedLists(library: Library, saveChanges: SaveChanges): SharedLists {
  const { catalogue } = library;

  /** The paths under which others may know a recording; the first one names it. */
  function sharedPaths(folder: string, record: MusicRecord1500): string[] {
    const paths = new Map<string, string>();
    for (const { relativePath, rootId, superseded } of record.locations) {
      if (superseded || rootId === "share1990" || !library.sources.isApproved(rootId)) continue;
      const root = library.sources.rootOf(rootId);
      const path = root && portableTrackPath(folder, joinPath(root, relativePath));
      if (path && !paths.has(trackPathKey(path))) paths.set(trackPathKey(path), path);
    }
    return [...paths].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, path]) => path);
  }

  /** Nothing when one of the recordings can't be named to others. */
  async function sharedPlaylist(
    folder: string,
    { albumMode, id, name, recordIds }: MusicPlaylist1500,
  ): Promise<SharedPlaylist | undefined> {
    const tracks: string[] = [];
    await visitInTurns(recordIds, sleepTurn, (recordId) => {
      const record = catalogue.findRecord(recordId);
      const [path] = record ? sharedPaths(folder, record) : [];
      if (path !== undefined) tracks.push(path);
    });
    return tracks.length === recordIds.length ? { id, name, albumMode, tracks } : undefined;
  }

  /** Whom each path names; one that two records claim names neither. */
  async function readOwners(folder: string): Promise<Map<string, string | undefined>> {
    const owners = new Map<string, string | undefined>();
    await visitInTurns([...catalogue.records.values()], sleepTurn, (record) => {
      for (const path of sharedPaths(folder, record)) {
        const key = trackPathKey(path);
        owners.set(key, owners.has(key) ? undefined : record.id);
      }
    });
    return owners;
  }

  function applyStages(stages: ReadonlyMap<MusicRecord1500, FavouriteStage>): boolean {
    let isChanged = false;
    for (const [record, stage] of stages) {
      const before = ratingOf(record);
      if (before.stage === stage) continue;
      setRating(record, { stage, disliked: before.disliked && stage === 0 });
      isChanged = true;
    }
    return isChanged;
  }

  return {
    async collect(folder) {
      const favorites: SharedFavourite[] = [];
      for (const record of catalogue.records.values()) {
        const { stage } = ratingOf(record);
        const [path] = stage > 0 ? sharedPaths(folder, record) : [];
        if (path !== undefined) favorites.push({ path, stage });
      }
      const playlists: SharedPlaylist[] = [];
      const localOnlyPlaylists: string[] = [];
      for (const playlist of catalogue.playlists.filter(({ id }) => validPlaylistId(id))) {
        const shared = await sharedPlaylist(folder, playlist);
        if (shared) playlists.push(shared);
        else localOnlyPlaylists.push(playlist.id);
      }
      return { favorites, playlists, localOnlyPlaylists };
    },

    async apply(folder, rows, localOnlyPlaylists) {
      if (rows.favorites.length === 0 && rows.playlists.length === 0) return 0;
      const owners = await readOwners(folder);
      const missing = new Set<string>();
      const findOwner = (path: string) => catalogue.findRecord(owners.get(trackPathKey(path)));

      const stages = new Map<MusicRecord1500, FavouriteStage>();
      for (const { path, stage } of rows.favorites) {
        const record = findOwner(path);
        if (record) stages.set(record, Math.max(stage, stages.get(record) ?? 0) as FavouriteStage);
        else if (stage > 0) missing.add(trackPathKey(path));
      }
      let isChanged = applyStages(stages);

      const playlists = [...catalogue.playlists];
      for (const shared of rows.playlists.filter(({ id }) => !localOnlyPlaylists.has(id))) {
        if ("deleted" in shared) {
          const index = playlists.findIndex(({ id }) => id === shared.id);
          if (index >= 0) playlists.splice(index, 1);
          isChanged ||= index >= 0;
          continue;
        }
        const { albumMode, id, name, tracks } = shared;
        const unknown = tracks.filter((path) => !findOwner(path));
        for (const path of unknown) missing.add(trackPathKey(path));
        if (unknown.length > 0) continue;
        const recordIds = catalogue.queueIds(
          tracks.map((path) => findOwner(path)?.id),
          albumMode,
        );
        isChanged = putPlaylist(playlists, { id, name, albumMode, recordIds }) || isChanged;
      }
      catalogue.playlists = playlists;
      await saveChanges(isChanged, catalogue.touchLists);
      return missing.size;
    },

    async rememberStage(record) {
      const { listSync } = library.extensions;
      if (listSync.folder === undefined) return;
      const favoritePaths = sharedPaths(listSync.folder, record);
      await listSync.remember({ favoritePaths, stage: ratingOf(record).stage });
    },

    async rememberPlaylist(playlist) {
      const { listSync } = library.extensions;
      if (listSync.folder === undefined || !validPlaylistId(playlist.id)) return;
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
