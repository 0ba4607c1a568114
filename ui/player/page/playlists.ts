/** The user's playlists. */
import { CURRENT_QUEUE_ID, type MusicPlaylist1500 } from "../../../shared/music";
import { uniqueNonEmpty } from "../list-values";
import { MusicNativeError1500, requestMusic1500 } from "../request";
import type { MusicPage } from "./state";

export interface Playlists {
  takePlaylists(playlists: readonly MusicPlaylist1500[]): void;
  /** Saves a new playlist, or a known one under another name; the dialog closes when it is done. */
  savePlaylist(name: string, ids: readonly string[], playlistId?: string): Promise<void>;
  deletePlaylist(id: string): Promise<void>;
  addToPlaylist(id: string, ids: Iterable<string>): Promise<void>;
}

export function createPlaylists(page: MusicPage): Playlists {
  const { state } = page;

  function takePlaylists(playlists: readonly MusicPlaylist1500[]): void {
    state.set({ playlists: playlists.filter(({ id }) => id !== CURRENT_QUEUE_ID) });
  }

  const find = (id: string | undefined) => state.get().playlists.find((playlist) => playlist.id === id);

  /** As the library holds it by now: a scan may have found titles that another computer had put into it. */
  async function readAnew(id: string): Promise<MusicPlaylist1500 | undefined> {
    takePlaylists((await requestMusic1500("playlist", { operation: "list" })).playlists);
    return find(id);
  }

  async function save(playlist: {
    id?: string | undefined;
    name: string;
    recordIds: string[];
  }): Promise<void> {
    const { id, ...rest } = playlist;
    // Without its mode an album would lose the recordings that stand in it twice.
    const albumMode = find(id)?.albumMode;
    const answer = await requestMusic1500("playlist", {
      operation: "save",
      ...(id && { id }),
      ...rest,
      ...(albumMode && { albumMode }),
    });
    takePlaylists(answer.playlists);
    state.set({ successNotice: page.text("playlistSaved") });
  }

  return {
    takePlaylists,

    savePlaylist: (name, ids, playlistId) =>
      page.runMusicTask1500(async () => {
        const known = playlistId ? await readAnew(playlistId) : undefined;
        const before = new Set(state.get().playlists.map(({ id }) => id));
        await save({ id: playlistId, name: name.trim(), recordIds: [...(known?.recordIds ?? ids)] });
        // Whoever makes a list among the lists wants to see it.
        const made = state.get().playlists.find(({ id }) => !before.has(id));
        if (made && state.get().view === "playlists") page.browse({ playlist: made.id });
        page.closeDialog("playlistName");
      }),

    deletePlaylist: (id) =>
      page.runMusicTask1500(async () => {
        const { playlists } = await requestMusic1500("playlist", { operation: "delete", id });
        takePlaylists(playlists);
        if (state.get().playlist === id) page.browse({ playlist: "" });
        page.closeDialog("playlistDeletion");
        page.refreshMusicList1500();
      }),

    addToPlaylist: (id, ids) =>
      page.runMusicTask1500(async () => {
        const playlist = await readAnew(id);
        if (!playlist) throw new MusicNativeError1500("The playlist is gone");
        const { name, recordIds } = playlist;
        // An album may hold a recording twice; only what is added must be new to the list.
        const known = new Set(recordIds);
        const added = uniqueNonEmpty([...ids]).filter((recordId) => !known.has(recordId));
        await save({ id, name, recordIds: [...recordIds, ...added] });
        page.refreshMusicList1500();
      }),
  };
}
