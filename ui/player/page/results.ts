/** The recordings that fit what the user looks for: asked for in pages, and only the newest answer counts. */
import { sameValue } from "../../../shared/json";
import type {
  MusicGenre1500,
  MusicQuery1500,
  MusicQueryResult1500,
  MusicRecord1500,
} from "../../../shared/music";
import { musicLanguageTags1500, resultPageSize1500, uniqueNonEmpty } from "../list-values";
import { createKnownLists, type KnownList } from "./known-lists";
import { keepLastList } from "./last-list";
import type { MusicPage } from "./state";

export interface ResultsState {
  /** The first row of the page that is shown, where the list has pages. */
  offset: number;
  records: readonly MusicRecord1500[];
  total: number;
  suggestions: readonly string[];
  genres: readonly MusicGenre1500[];
  languages: readonly string[];
  listLoading: boolean;
  /** The rows are still those of an earlier list. */
  listLeaving: boolean;
  /** The last question got no answer. */
  listFailed: boolean;
  /** Rises whenever other rows stand at the list's beginning, which then is to be seen. */
  listStarts: number;
}

export interface Results {
  /** Shows the list that the state describes; a list that is only read anew keeps its length and place. */
  showResults(isReadAnew: boolean): void;
  /** Takes the answer to the question that the list asks next, which then shows at once. */
  expectList(question: MusicQuery1500, answer: MusicQueryResult1500): void;
  /** Something else is looked for: what shows goes with the answer, or soon without one. */
  leaveResults(): void;
  /** The next rows; after a failure the same ones again. */
  loadMore(): void;
  goToOffset(offset: number): void;
  stopResults(): void;
}

export const initialResults: ResultsState = {
  offset: 0,
  records: [],
  total: 0,
  suggestions: [],
  genres: [],
  languages: musicLanguageTags1500,
  listLoading: false,
  listLeaving: false,
  listFailed: false,
  listStarts: 0,
};

/** Whether a whole page of the list that was asked for stands there, or all of it; what is read on changes nothing of it. */
export const isListThere = ({ listLeaving, listLoading, offset, records, total }: ResultsState) =>
  !listLeaving && (!listLoading || records.length >= Math.min(total - offset, resultPageSize1500));

/** Most answers are there sooner, and nobody takes the earlier list for the new one. */
const LEAVING_MS = 150;
const MOST_SUGGESTIONS = 6;
/** What is seen of a new list comes ahead of the rest, whose way to the page takes several times as long. */
const FIRST_ROWS = 40;
/** The most rows that the library answers at once, for lists that are read anew. */
const LARGEST_PAGE = 300;

/** Later answers win, each recording keeps its first place. */
function mergeRecords(
  loaded: readonly MusicRecord1500[],
  added: readonly MusicRecord1500[],
): MusicRecord1500[] {
  const unplaced = new Map(added.map((record) => [record.id, record]));
  const merged = loaded.map((record) => {
    const newer = unplaced.get(record.id);
    unplaced.delete(record.id);
    return newer ?? record;
  });
  merged.push(...unplaced.values());
  return merged;
}

export function createResults(page: MusicPage): Results {
  const { state } = page;
  const known = createKnownLists(page);
  let running: AbortController | undefined;
  let sequence = 0;
  /** So many rows the list will have once the running question is answered; who asks in its place asks for them, too. */
  let coming = 0;
  /** Where the page begins that was asked for last. The state tells where the one begins that shows. */
  let place = 0;
  let leaving: ReturnType<typeof setTimeout> | undefined;

  function stopLeaving(): void {
    clearTimeout(leaving);
    leaving = undefined;
  }
  function leave(): void {
    if (leaving === undefined) return;
    stopLeaving();
    state.set({ listLeaving: false, offset: 0, records: [], total: 0 });
  }

  /**
   * Asks for rows and shows them, unless something newer was asked for meanwhile. A list that is only read anew leaves
   * the notice of another failure to whoever has yet to read it.
   */
  async function ask(
    run: (signal: AbortSignal, isNewest: () => boolean) => Promise<void>,
    isSameList = false,
    rows = 0,
  ): Promise<void> {
    running?.abort();
    coming = rows;
    const controller = new AbortController();
    running = controller;
    sequence += 1;
    const own = sequence;
    const keepsNotice = isSameList && !state.get().listFailed;
    state.set({ listLoading: true, listFailed: false, ...(!keepsNotice && { errorNotice: "" }) });
    try {
      await run(controller.signal, () => own === sequence);
      if (own === sequence) keepList();
    } catch (error) {
      if (own === sequence) {
        leave();
        place = state.get().offset;
        state.set({ listFailed: true });
        page.showFailure(error);
      }
    }
    if (own !== sequence) return;
    coming = 0;
    state.set({ listLoading: false });
  }

  async function readPage(offset: number, signal: AbortSignal, limit = resultPageSize1500) {
    const answer = await page.queryList1500({ offset, limit }, signal);
    // What is as it was stays the same object, and its row needn't be drawn anew.
    const records = answer.records.map((record) => {
      const known = page.recordOf(record.id);
      return known && sameValue(known, record) ? known : record;
    });
    page.addRecords(records);
    return { ...answer, records };
  }

  function take(answer: MusicQueryResult1500, records: readonly MusicRecord1500[]): void {
    const { genres, languages = [], stats, suggestions = [], total } = answer;
    const { status } = state.get();
    stopLeaving();
    state.set({
      listLeaving: false,
      records,
      total,
      suggestions: suggestions.slice(0, MOST_SUGGESTIONS),
      ...(genres && { genres }),
      languages: uniqueNonEmpty([...musicLanguageTags1500, ...languages]),
      ...(stats && status && { status: { ...status, stats } }),
    });
  }

  /** The list that has come to rest, if it is the one to which searches and the next start go back. */
  function keepList(): void {
    const { records, total } = state.get();
    if (!page.isFirstList()) return;
    known.keepFirst(records, total);
    keepLastList(page.musicQueryArguments1500(), { records, total });
  }

  function showKnown({ answer, isOld }: KnownList): void {
    running?.abort();
    sequence += 1;
    place = 0;
    page.addRecords(answer.records);
    state.set({
      offset: 0,
      listStarts: state.get().listStarts + 1,
      listLoading: false,
      listFailed: false,
      errorNotice: "",
    });
    take(answer, answer.records);
    if (isOld) void showFrom(0, true);
    else completePage();
  }

  function completePage(): void {
    const missing = resultPageSize1500 - state.get().records.length;
    if (missing > 0) readOn(missing);
  }

  /** Adds the next rows to those that stand there. */
  function readOn(limit = resultPageSize1500): void {
    const { offset, records, total } = state.get();
    const next = offset + records.length;
    if (next >= total) return;
    void ask(
      async (signal, isNewest) => {
        const answer = await readPage(next, signal, limit);
        if (isNewest()) take(answer, mergeRecords(state.get().records, answer.records));
      },
      true,
      records.length + limit,
    );
  }

  /** The page at an offset, or the last one that there is. */
  function showFrom(offset: number, isSameList = false): Promise<void> {
    place = offset;
    return ask(
      async (signal, isNewest) => {
        const answer = await readPage(offset, signal, isSameList ? resultPageSize1500 : FIRST_ROWS);
        if (!isNewest()) return;
        if (offset > 0 && answer.total > 0 && offset >= answer.total) {
          void showFrom(Math.floor((answer.total - 1) / resultPageSize1500) * resultPageSize1500);
          return;
        }
        state.set({ offset, ...(!isSameList && { listStarts: state.get().listStarts + 1 }) });
        take(answer, answer.records);
        // Whoever hears of the list may ask for it anew.
        if (isNewest()) completePage();
      },
      isSameList,
      resultPageSize1500,
    );
  }

  /** Everything that is loaded, read anew and replaced at once, so that nothing jumps. */
  function refreshLoaded(loaded: number): Promise<void> {
    return ask(
      async (signal, isNewest) => {
        let answer = await readPage(0, signal, Math.min(loaded, LARGEST_PAGE));
        let records: readonly MusicRecord1500[] = answer.records;
        while (records.length < loaded && records.length < answer.total && answer.records.length > 0) {
          answer = await readPage(records.length, signal, LARGEST_PAGE);
          if (!isNewest()) return;
          records = mergeRecords(records, answer.records);
        }
        if (isNewest()) take(answer, records);
      },
      true,
      loaded,
    );
  }

  return {
    showResults(isReadAnew) {
      // Rows of an earlier list may still stand there.
      const isSameList = isReadAnew && leaving === undefined;
      const { list, records } = state.get();
      const beginning = known.take();
      if (!isReadAnew) place = 0;
      if (page.nothingSelected()) {
        running?.abort();
        sequence += 1;
        stopLeaving();
        const none = { listLeaving: false, offset: 0, records: [], suggestions: [], total: 0 };
        state.set({ ...none, listLoading: false, listFailed: false });
      } else if (list.mode === "infinite" && isSameList && records.length > 0) {
        void refreshLoaded(Math.max(records.length, coming));
      } else if (beginning && !isSameList) showKnown(beginning);
      else void showFrom(place, isSameList);
    },

    expectList: known.expect,

    leaveResults() {
      stopLeaving();
      state.set({ listLeaving: true });
      leaving = setTimeout(leave, LEAVING_MS);
    },

    loadMore() {
      const { list, listLoading } = state.get();
      if (listLoading) return;
      if (list.mode === "infinite") readOn();
      else completePage();
    },

    goToOffset: (offset) => void showFrom(offset),

    stopResults() {
      stopLeaving();
      running?.abort();
    },
  };
}
