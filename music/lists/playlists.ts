import { randomUUID } from "node:crypto";
import { CodedError } from "../../shared/errors";
import { sameValue } from "../../shared/json";
import type { MusicPlaylist1500 } from "../../shared/music";
import { MOST_QUEUED } from "../catalogue/catalogue";
import type { Library, MusicFields, MusicHandlers } from "../library";
import { isSameList } from "../values";
import type { SaveChanges } from "./save-changes";
import type { SharedLists } from "./sharing/shared-lists";
import { NEW_PLAYLIST_PREFIX } from "./sharing/shared-paths";

const LONGEST_NAME = 200;

export function createPlaylists(
  library: Library,
  saveChanges: SaveChanges,
  { rememberDeletion, rememberPlaylist }: SharedLists,
): MusicHandlers<"playlist"> {
  const { catalogue, listTasks, options } = library;

  function newId(): string {
    return `${options.programDirectory ? NEW_PLAYLIST_PREFIX : ""}${randomUUID()}`;
  }

  async function checkedPlaylist({
    albumMode,
    id,
    name,
    recordIds,
  }: MusicFields): Promise<MusicPlaylist1500> {
    const text = typeof name === "string" ? name.trim().slice(0, LONGEST_NAME) : "";
    if (text === "") throw new CodedError("invalid_name", "Playlist name required");
    const isAlbum = albumMode === true;
    const ids = Array.isArray(recordIds) ? recordIds.slice(0, MOST_QUEUED) : [];
    const known = catalogue.playlists.find((playlist) => playlist.id === id);
    const isKnown = known?.albumMode === isAlbum && isSameList(known.recordIds, ids);
    return {
      id: typeof id === "string" && id !== "" ? id : newId(),
      name: text,
      albumMode: isAlbum,
      recordIds: isKnown ? known.recordIds : await catalogue.queueIdsInTurns(ids, isAlbum),
    };
  }

  async function save(playlist: MusicPlaylist1500): Promise<void> {
    const isChanged = putPlaylist(catalogue.playlists, playlist);
    // After a sudden end between both writes the library follows the shared lists, and not the other way round.
    if (isChanged) await rememberPlaylist(playlist);
    await saveChanges(isChanged, catalogue.touchLists);
  }

  async function remove(id: unknown): Promise<void> {
    const rest = catalogue.playlists.filter((playlist) => playlist.id !== id);
    const isChanged = rest.length < catalogue.playlists.length;
    catalogue.playlists = rest;
    await rememberDeletion(id);
    await saveChanges(isChanged, catalogue.touchLists);
  }

  return {
    playlist: (fields) =>
      listTasks.run(async () => {
        if (fields.operation === "save") await save(await checkedPlaylist(fields));
        if (fields.operation === "delete") await remove(fields.id);
        return {
          playlists: catalogue.playlists.map((list) => ({ ...list, recordIds: [...list.recordIds] })),
        };
      }),
  };
}

/** Puts a playlist in the place of the one with its id, or at the end; tells whether that changed anything. */
export function putPlaylist(playlists: MusicPlaylist1500[], playlist: MusicPlaylist1500): boolean {
  const index = playlists.findIndex(({ id }) => id === playlist.id);
  if (index >= 0 && sameValue(playlists[index], playlist)) return false;
  playlists.splice(index >= 0 ? index : playlists.length, 1, playlist);
  return true;
}
