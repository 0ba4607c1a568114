/** What the user keeps about recordings: ratings, playlists, genres, and all of it as one file. */
import type { Library, MusicHandlers } from "../library";
import { createExport } from "./export";
import { createGenreList } from "./genre-list";
import { createListSyncRequest } from "./list-sync-request";
import { createPlaylists } from "./playlists";
import { createRatings, type Ratings } from "./ratings";
import { createSaveChanges } from "./save-changes";
import { createSharedLists, type ListSyncCallbacks } from "./sharing/shared-lists";
import { createUpdates } from "./update-records";

export interface Lists extends Pick<Ratings, "readRatings" | "dropRatingsFile">, ListSyncCallbacks {
  readonly actions: MusicHandlers<
    "update" | "updateMany" | "playlist" | "genres" | "export" | "oneDriveListSync"
  >;
}

export function createLists(library: Library): Lists {
  const saveChanges = createSaveChanges(library);
  const ratings = createRatings(library);
  const shared = createSharedLists(library, saveChanges);
  return {
    readRatings: ratings.readRatings,
    dropRatingsFile: ratings.dropRatingsFile,
    collect: shared.collect,
    apply: shared.apply,
    actions: {
      ...createUpdates(library, ratings, saveChanges, shared),
      ...createPlaylists(library, saveChanges, shared),
      ...createGenreList(library, saveChanges),
      ...createExport(library),
      ...createListSyncRequest(library),
    },
  };
}
