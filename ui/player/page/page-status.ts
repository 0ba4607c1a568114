/** Whether the library is ready, the page's notices, and the recordings that it knows. */
import { sameValue } from "../../../shared/json";
import type { MusicRecord1500, MusicSettings1500 } from "../../../shared/music";
import {
  fetchQueueRecords1500,
  musicBridgeAvailable1500,
  musicErrorKey1500,
  onMusicProgress1500,
  requestMusic1500,
  singleFlight,
} from "../request";
import type { MusicPage } from "./state";

const POLL_MS = 2000;
const MOST_RECORDS = 1200;
/** So many titles of the queue the library looks up at once. */
const QUEUE_STEP = 100;

export interface PageStatus {
  isReady(): boolean;
  /** Asks for the library's status; with `retry` the library starts anew. */
  loadMusicStatus1500(retry?: boolean): Promise<void>;
  retryCatalogue(): Promise<void>;
  refreshMusicList1500(): void;
  /** Runs one task at a time; its failure becomes the page's notice. */
  runMusicTask1500(task: () => Promise<void>): Promise<void>;
  showFailure(error: unknown): void;
  takeSettings(settings: MusicSettings1500): void;
  addRecords(records: readonly MusicRecord1500[]): void;
  recordOf(id: string | null | undefined): MusicRecord1500 | undefined;
  /** Hears of the library until the returned function is called. */
  followLibrary(): () => void;
}

export function createPageStatus(page: MusicPage): PageStatus {
  const { state } = page;
  const records = new Map<string, MusicRecord1500>();
  let isMounted = false;

  const load = singleFlight(
    (retry) => requestMusic1500("status", retry ? { retry: true } : {}),
    (status) => {
      if (!isMounted) return;
      state.set({ status, progress: status.progress, statusError: "" });
    },
  );
  const isReady = () => {
    const { status } = state.get();
    return status !== undefined && status.ready !== false;
  };
  const refreshMusicList1500 = () => state.set({ refreshes: state.get().refreshes + 1 });
  const loadQuietly = () => load().catch(() => undefined);

  function showFailure(error: unknown): void {
    const code = String((error as { code?: unknown } | null)?.code ?? "");
    if ((error as Error | null)?.name === "AbortError" || code.toLowerCase().includes("cancel")) return;
    state.set({ errorNotice: page.text(musicErrorKey1500(error)) });
  }

  async function poll(): Promise<void> {
    if (isReady()) return;
    await load().catch((error) => state.set({ statusError: musicErrorKey1500(error) }));
  }

  function takeSettings(settings: MusicSettings1500): void {
    const { status } = state.get();
    if (status) state.set({ status: { ...status, settings } });
  }

  async function runMusicTask1500(task: () => Promise<void>): Promise<void> {
    if (state.get().busy) return;
    // What the last one said may hold no longer.
    state.set({ busy: true, errorNotice: "", successNotice: "" });
    await task().catch(showFailure);
    state.set({ busy: false });
  }

  /** What plays and what follows may stay known for the whole day, and a scan finds other names in their files. */
  async function readQueueAnew(): Promise<void> {
    const { index, queue } = page.player.getState();
    const ids = [...new Set(queue.slice(Math.max(0, index)))].filter((id) => records.has(id));
    for (let start = 0; start < ids.length; start += QUEUE_STEP) {
      const answer = await fetchQueueRecords1500(ids.slice(start, start + QUEUE_STEP));
      page.addRecords(answer.records.filter((record) => !sameValue(record, records.get(record.id))));
    }
  }

  return {
    takeSettings,
    runMusicTask1500,
    isReady,
    loadMusicStatus1500: load,
    refreshMusicList1500,
    showFailure,

    async retryCatalogue() {
      if (state.get().retrying) return;
      state.set({ retrying: true, statusError: "" });
      await load(true).catch((error) => state.set({ statusError: musicErrorKey1500(error) }));
      state.set({ retrying: false });
    },

    addRecords(added) {
      if (added.length === 0) return;
      for (const record of added) {
        records.delete(record.id);
        records.set(record.id, record);
      }
      for (const id of records.keys()) {
        if (records.size <= MOST_RECORDS) break;
        // The dock goes on telling what plays, however many titles are looked at meanwhile.
        if (id !== page.player.getState().recordId) records.delete(id);
      }
      state.set({ known: state.get().known + 1 });
    },
    recordOf: (id) => (id ? records.get(id) : undefined),

    followLibrary() {
      if (!musicBridgeAvailable1500()) return () => {};
      isMounted = true;
      void poll();
      const polling = setInterval(poll, POLL_MS);
      const unhear = onMusicProgress1500((progress) => {
        const { status } = state.get();
        const isStarting = progress.running && progress.phase === "seed";
        state.set({
          progress,
          ...(status && { status: { ...status, progress, ready: status.ready && !isStarting } }),
        });
        if (progress.running) return;
        refreshMusicList1500();
        void loadQuietly();
        readQueueAnew().catch(() => undefined);
      });
      const hearSources = () => {
        page.player.invalidatePreparedSources();
        void loadQuietly();
        refreshMusicList1500();
      };
      window.addEventListener("kf-music-sources1950", hearSources);
      return () => {
        isMounted = false;
        clearInterval(polling);
        unhear();
        window.removeEventListener("kf-music-sources1950", hearSources);
      };
    },
  };
}
