/** Turns what the user chooses into the player's queue, and keeps the queue over restarts. */
import { errorCode } from "../../../shared/errors";
import { CURRENT_QUEUE_ID, type MusicRecord1500 } from "../../../shared/music";
import { queueLimit1500 } from "../engine/queue";
import { queuePageSize1500, shuffleList } from "../list-values";
import {
  fetchQueueRecords1500,
  MusicNativeError1500,
  musicBridgeAvailable1500,
  queryMusic1500,
  requestMusic1500,
} from "../request";
import { followQueuePlace, restOfQueue } from "./queue-place";
import type { MusicPage } from "./state";

const SAVE_DELAY_MS = 250;
/** A computer that has just started may keep the library waiting, and nobody could ask for the queue again. */
const RESTORE_TRIES = 3;

export interface QueueActions {
  /** Changes the queue and saves it soon after. */
  changeQueue1500(change: () => void): void;
  playMusicIds1500(ids: readonly string[]): Promise<void>;
  appendMusicIds1500(ids: readonly string[]): Promise<void>;
  /** Starts an album in its order, in which a recording may stand twice. */
  playAlbum(ids: readonly string[], records: readonly MusicRecord1500[]): Promise<void>;
  queueAllResults(): Promise<void>;
  shuffleAllResults(): Promise<void>;
  /** Ends a list of ids that is still being asked for. */
  stopFetchingResults(): void;
  /** Puts one checked title after the current one, or at the end. */
  queueTitle(id: string, next: boolean): Promise<void>;
  showQueuePage(number: number): void;
  restoreQueue(tries?: number): Promise<void>;
  /** Notes how far the queue was played, and saves it before the program ends, until the returned function is called. */
  followExit(): () => void;
}

export function createQueueActions(page: MusicPage): QueueActions {
  const { player, state } = page;
  let isChanged = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether the running list took disliked titles in; appended titles follow it. */
  let includesDisliked = false;
  let fetching: AbortController | undefined;

  function saveCurrentQueue1500() {
    const { albumMode = false, index, queue } = player.getState();
    return requestMusic1500("playlist", {
      operation: "save",
      id: CURRENT_QUEUE_ID,
      name: "Current queue",
      albumMode,
      recordIds: queue.slice(Math.max(0, index)),
    });
  }

  function changeQueue1500(change: () => void): void {
    isChanged = true;
    change();
    clearTimeout(timer);
    timer = setTimeout(() => saveCurrentQueue1500().catch(() => undefined), SAVE_DELAY_MS);
  }

  /** The given ids that may be played, in the given order. */
  async function usable(ids: readonly string[], include: boolean, more?: { topFavourite110: true }) {
    const { recordIds = [] } = await queryMusic1500({
      recordIds: [...ids],
      idsOnly: true,
      ...(more ?? { excludeDisliked: !include }),
    });
    const answered = new Set(recordIds);
    return ids.filter((id) => answered.has(id));
  }

  async function startMusicList1500(
    ids: readonly string[],
    include = state.get().includeOnce,
    album = false,
  ): Promise<void> {
    if (ids.length === 0) return;
    let list = await usable(ids, include);
    if (state.get().view === "favourites" && !album && list.length > 1) {
      const top = new Set(await usable(list, include, { topFavourite110: true }));
      list = [...list.filter((id) => top.has(id)), ...list.filter((id) => !top.has(id))];
    }
    if (list.length === 0) {
      state.set({ errorNotice: page.text("noResults") });
      return;
    }
    state.set({ following: list.length > 1 });
    includesDisliked = include;
    changeQueue1500(() => (album ? player.setAlbumQueue(list) : player.setQueue(list)));
    // A title may take long to load, and the library is there for other things meanwhile.
    void player.playIndex(0);
    const { loading, playing } = player.getState();
    if (playing || loading) state.set({ includeOnce: false });
  }

  async function fetchAllIds(include: boolean): Promise<string[]> {
    fetching?.abort();
    const controller = new AbortController();
    fetching = controller;
    try {
      const { recordIds, total } = await page.queryList1500(
        { idsOnly: true, excludeDisliked: !include },
        controller.signal,
      );
      const isWhole = total <= queueLimit1500 && recordIds?.length === total;
      if (!recordIds || !isWhole) throw new MusicNativeError1500("Incomplete list");
      return recordIds;
    } finally {
      if (fetching === controller) fetching = undefined;
    }
  }

  /** Runs a task over all results unless there are more than the queue holds. */
  function withAllResults(
    include: () => boolean,
    use: (ids: string[]) => void | Promise<void>,
  ): Promise<void> {
    return page.runMusicTask1500(async () => {
      if (state.get().total > queueLimit1500) {
        state.set({ errorNotice: page.text("queueLimit", { count: queueLimit1500 }) });
      } else await use(await fetchAllIds(include()));
    });
  }

  return {
    changeQueue1500,
    playMusicIds1500: (ids) => page.runMusicTask1500(() => startMusicList1500(ids)),

    appendMusicIds1500: (ids) =>
      page.runMusicTask1500(async () => {
        const added = await usable(ids, includesDisliked);
        changeQueue1500(() => player.addToQueue(added));
      }),

    async playAlbum(ids, records) {
      if (!page.isReady()) return;
      page.addRecords(records);
      await page.runMusicTask1500(() => startMusicList1500(ids, state.get().includeOnce, true));
      page.closeDialog("album");
    },

    queueAllResults: () =>
      withAllResults(
        () => includesDisliked,
        (ids) => changeQueue1500(() => player.addToQueue(ids)),
      ),
    shuffleAllResults: () =>
      withAllResults(
        () => state.get().includeOnce,
        (ids) => startMusicList1500(shuffleList(ids)),
      ),
    stopFetchingResults: () => fetching?.abort(),

    async queueTitle(id, next) {
      if ((await usable([id], false)).length === 0) throw new Error(page.text("noResults"));
      changeQueue1500(() => (next ? player.addNext1970(id) : player.addToQueue([id])));
    },

    showQueuePage(number) {
      const { index, queue } = player.getState();
      const first = index + 1 + number * queuePageSize1500;
      state.set({ queuePage: first < queue.length ? number : 0 });
      const start = first < queue.length ? first : index + 1;
      const unknown = queue.slice(start, start + queuePageSize1500).filter((id) => !page.recordOf(id));
      if (unknown.length === 0) return;
      fetchQueueRecords1500([...new Set(unknown)]).then(
        ({ records }) => page.addRecords(records),
        () => undefined,
      );
    },

    async restoreQueue(tries = RESTORE_TRIES) {
      try {
        const { playlists } = await requestMusic1500("playlist", { operation: "list" });
        page.takePlaylists(playlists);
        const saved = playlists.find(({ id }) => id === CURRENT_QUEUE_ID);
        const isFree = () => !isChanged && player.getState().queue.length === 0;
        if (!saved || saved.recordIds.length === 0 || !isFree()) return;
        const ids = await usable(restOfQueue(saved), false);
        if (!isFree()) return;
        if (saved.albumMode) player.setAlbumQueue(ids);
        else player.setQueue(ids);
      } catch (error) {
        const isLate = errorCode(error)?.includes("timeout");
        if (isLate && tries > 1) await page.restoreQueue(tries - 1);
        else page.showFailure(error);
      }
    },

    followExit() {
      const save = (event: Event) => {
        const isUnsaved = isChanged || player.getState().index > 0;
        if (!musicBridgeAvailable1500() || !page.isReady() || !isUnsaved) return;
        clearTimeout(timer);
        (event as CustomEvent<Promise<unknown>[]>).detail.push(saveCurrentQueue1500());
      };
      window.addEventListener("kf-before-exit110", save);
      const forgetPlace = followQueuePlace(player);
      return () => {
        forgetPlace();
        window.removeEventListener("kf-before-exit110", save);
        clearTimeout(timer);
        fetching?.abort();
      };
    },
  };
}
