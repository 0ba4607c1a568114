/** What the list shows: view, search and filters, and the recordings that fit. */
import type {
  MediaFilter1503,
  MusicGenre1500,
  MusicQuery1500,
  MusicRecord1500,
  MusicSourceId,
} from "../../../shared/music";
import { buildMatchReport } from "../../collection/rules/names";
import type { MediaRecord } from "../../collection/rules/record";
import { musicLanguageTags1500, resultPageSize1500, uniqueNonEmpty } from "../list-values";
import { mediaFilterCollection1503 } from "../media-filter";
import { musicBridgeAvailable1500, queryMusic1500, requestMusic1500 } from "../request";
import {
  type MusicFilters1602,
  type MusicListPreferences1604,
  readMusicFilters1602,
  readMusicListPreferences1604,
  saveMusicFilters1602,
  saveMusicListPreferences1604,
} from "./list-preferences";
import type { MusicPage, MusicPageState } from "./state";

export type MusicView = "tracks" | "albums" | "az" | "favourites" | "top110" | "playlists";

export interface BrowsingState {
  view: MusicView;
  /** What the user types; `query` is what is searched for. */
  searchField: string;
  query: string;
  matchMode: "start" | "text" | undefined;
  /** A search that waits for the user to say how it is meant. */
  pendingSearch: string;
  filters: MusicFilters1602;
  letter: string;
  playlist: string;
  /** A medium of the collection whose recordings alone are listed. */
  albumFilter: string | undefined;
  yearFrom: string;
  yearTo: string;
  source: MusicSourceId | "";
  list: MusicListPreferences1604;
  /** The first row of the page that is shown, where the list has pages. */
  offset: number;
  records: readonly MusicRecord1500[];
  total: number;
  suggestions: readonly string[];
  genres: readonly MusicGenre1500[];
  languages: readonly string[];
  listLoading: boolean;
}

export interface Browsing {
  effectiveView(): MusicView;
  nothingSelected(): boolean;
  musicQueryArguments1500(): MusicQuery1500;
  /** Changes what is listed and goes to its beginning. */
  browse(change: Partial<BrowsingState>): void;
  setFilters(change: Partial<MusicFilters1602>): void;
  setListPreferences(change: Partial<MusicListPreferences1604>): void;
  searchMusic1500(): Promise<void>;
  chooseSearchMode(mode: "start" | "text"): void;
  clearMusicFilters1500(): void;
  /** The next rows; after a failure the same ones again. */
  loadMore(): void;
  goToOffset(offset: number): void;
  replaceRecord(record: MusicRecord1500): void;
  /** Keeps the list as it should be, until the returned function is called. */
  followBrowsing(): () => void;
}

export function initialBrowsing(): BrowsingState {
  return {
    view: "tracks",
    searchField: "",
    query: "",
    matchMode: undefined,
    pendingSearch: "",
    filters: readMusicFilters1602(),
    letter: "",
    playlist: "",
    albumFilter: undefined,
    yearFrom: "",
    yearTo: "",
    source: "",
    list: readMusicListPreferences1604(),
    offset: 0,
    records: [],
    total: 0,
    suggestions: [],
    genres: [],
    languages: musicLanguageTags1500,
    listLoading: false,
  };
}

const MODE_SAMPLE = 100;
const MOST_SUGGESTIONS = 6;

/** Later answers win, each recording keeps its first place. */
function mergeRecords(
  loaded: readonly MusicRecord1500[],
  added: readonly MusicRecord1500[],
): MusicRecord1500[] {
  return [...new Map([...loaded, ...added].map((record) => [record.id, record])).values()];
}

export function createBrowsing(page: MusicPage, isSeparate: () => boolean): Browsing {
  const { state } = page;
  let running: AbortController | undefined;
  let sequence = 0;
  let collectionOf: { records: readonly MediaRecord[]; list: MediaFilter1503["collection"] } | undefined;

  function effectiveView(): MusicView {
    const { mode, view } = state.get();
    return mode === "management" && !["tracks", "albums", "az"].includes(view) ? "tracks" : view;
  }

  function nothingSelected(): boolean {
    const { filters, playlist } = state.get();
    const isEmpty = Object.values(filters).some((chosen) => chosen?.length === 0);
    return isEmpty || (effectiveView() === "playlists" && playlist === "");
  }

  /** The collection as the library needs it, made once for each collection. */
  function filterCollection() {
    const records = page.collection();
    if (collectionOf?.records !== records) {
      collectionOf = { records, list: mediaFilterCollection1503(records) };
    }
    return collectionOf.list;
  }

  function musicQueryArguments1500(): MusicQuery1500 {
    const current = state.get();
    const { filters, letter, list, matchMode, playlist, query, source } = current;
    const view = effectiveView();
    const [yearFrom110, yearTo110] = [Number(current.yearFrom), Number(current.yearTo)];
    return {
      sortBy: list.sortBy,
      sortDirection: list.direction,
      q: query,
      ...(matchMode && { matchMode }),
      genres: [...(filters.genres ?? [])],
      languages: [...(filters.languages ?? [])],
      ...(filters.media && {
        mediaFilter: {
          formats: filters.media as MediaFilter1503["formats"],
          collection: filterCollection(),
        },
      }),
      view: view === "albums" || view === "az" ? view : "tracks",
      ...((view === "favourites" || view === "top110") && { favourite: true }),
      ...(view === "top110" && { topFavourite110: true }),
      ...(isSeparate() && {
        ...(yearFrom110 && { yearFrom110 }),
        ...(yearTo110 && { yearTo110 }),
        ...(source && { source110: source }),
      }),
      ...(view === "playlists" && playlist && { playlistId: playlist }),
      ...(view === "az" && letter && { letter }),
      ...(current.mode === "management" && current.albumFilter && { albumId: current.albumFilter }),
    };
  }

  /** Asks for rows and shows them, unless something newer was asked for meanwhile. */
  async function ask(run: (signal: AbortSignal, isNewest: () => boolean) => Promise<void>): Promise<void> {
    running?.abort();
    const controller = new AbortController();
    running = controller;
    sequence += 1;
    const own = sequence;
    state.set({ listLoading: true, errorNotice: "" });
    try {
      await run(controller.signal, () => own === sequence);
    } catch (error) {
      if (own === sequence) page.showFailure(error);
    }
    if (own === sequence) state.set({ listLoading: false });
  }

  async function readPage(offset: number, signal: AbortSignal) {
    const limit = resultPageSize1500;
    const answer = await queryMusic1500({ ...musicQueryArguments1500(), offset, limit }, signal);
    page.addRecords(answer.records);
    return answer;
  }

  function take(answer: Awaited<ReturnType<typeof readPage>>, records: readonly MusicRecord1500[]): void {
    const { genres, languages = [], stats, suggestions = [], total } = answer;
    const { status } = state.get();
    state.set({
      records,
      total,
      suggestions: suggestions.slice(0, MOST_SUGGESTIONS),
      ...(genres && { genres }),
      languages: uniqueNonEmpty([...musicLanguageTags1500, ...languages]),
      ...(stats && status && { status: { ...status, stats } }),
    });
  }

  function empty(): void {
    running?.abort();
    sequence += 1;
    state.set({ records: [], suggestions: [], total: 0, listLoading: false });
  }

  /** The page at an offset, or the last one that there is. */
  function showFrom(offset: number): Promise<void> {
    return ask(async (signal, isNewest) => {
      const answer = await readPage(offset, signal);
      if (!isNewest()) return;
      if (offset > 0 && answer.total > 0 && offset >= answer.total) {
        const last = Math.floor((answer.total - 1) / resultPageSize1500) * resultPageSize1500;
        state.set({ offset: last });
        void showFrom(last);
        return;
      }
      take(answer, answer.records);
    });
  }

  /** Everything that is loaded, read anew and replaced at once, so that nothing jumps. */
  function refreshLoaded(): Promise<void> {
    const loaded = state.get().records.length;
    return ask(async (signal, isNewest) => {
      let records: readonly MusicRecord1500[] = [];
      let answer = await readPage(0, signal);
      records = answer.records;
      while (records.length < loaded && records.length < answer.total && answer.records.length > 0) {
        answer = await readPage(records.length, signal);
        if (!isNewest()) return;
        records = mergeRecords(records, answer.records);
      }
      if (isNewest()) take(answer, records);
    });
  }

  function show(refreshes: boolean): void {
    if (nothingSelected()) empty();
    else if (state.get().list.mode === "pages") void showFrom(state.get().offset);
    else if (refreshes && state.get().records.length > 0) void refreshLoaded();
    else void showFrom(0);
  }

  function browse(change: Partial<BrowsingState>): void {
    state.set({ ...change, offset: 0 });
  }

  return {
    effectiveView,
    nothingSelected,
    musicQueryArguments1500,
    browse,

    setFilters(change) {
      const filters = { ...state.get().filters, ...change };
      saveMusicFilters1602(filters);
      browse({ filters });
    },

    setListPreferences(change) {
      const list = { ...state.get().list, ...change };
      saveMusicListPreferences1604(list);
      browse({ list });
    },

    async searchMusic1500() {
      const { matchMode, searchField } = state.get();
      const query = searchField.trim();
      if (!page.isReady()) return;
      if ([...query].length === 1) browse({ query, matchMode: "start" });
      else if (query === "" || matchMode || nothingSelected()) browse({ query });
      else {
        await page.runMusicTask1500(async () => {
          const own = sequence;
          const common = { ...musicQueryArguments1500(), q: query, offset: 0, limit: MODE_SAMPLE };
          const [start, text] = await Promise.all([
            queryMusic1500({ ...common, matchMode: "start" }),
            queryMusic1500({ ...common, matchMode: "text" }),
          ]);
          if (own !== sequence) return;
          const ids = ({ records }: { records: readonly MusicRecord1500[] }) => records.map(({ id }) => id);
          const report = buildMatchReport(query, ids(start), ids(text), start.total, text.total);
          if (report.ambiguous) state.set({ pendingSearch: query });
          else browse({ query, matchMode: report.mode });
        });
      }
    },

    chooseSearchMode(matchMode) {
      browse({ matchMode, query: state.get().pendingSearch, pendingSearch: "" });
    },

    clearMusicFilters1500() {
      const filters = { genres: null, languages: null, media: null };
      saveMusicFilters1602(filters);
      browse({
        filters,
        yearFrom: "",
        yearTo: "",
        source: "",
        searchField: "",
        query: "",
        matchMode: undefined,
        letter: "",
        albumFilter: undefined,
        view: "tracks",
        playlist: "",
      });
      state.set({ selection: new Set(), errorNotice: "" });
    },

    loadMore() {
      const { list, listLoading, records, total } = state.get();
      if (list.mode !== "infinite" || listLoading || records.length >= total) return;
      void ask(async (signal, isNewest) => {
        const answer = await readPage(records.length, signal);
        if (isNewest()) take(answer, mergeRecords(state.get().records, answer.records));
      });
    },

    goToOffset(offset) {
      state.set({ offset });
      void showFrom(offset);
    },

    replaceRecord(record) {
      page.addRecords([record]);
      const { records } = state.get();
      if (!records.some(({ id }) => id === record.id)) return;
      state.set({ records: records.map((row) => (row.id === record.id ? record : row)) });
    },

    followBrowsing() {
      if (!musicBridgeAvailable1500()) return () => {};
      const ofList = ({ list, mode, visible, ...rest }: MusicPageState) =>
        [
          visible && page.isReady(),
          list.sortBy,
          list.direction,
          list.mode,
          mode,
          rest.view,
          rest.query,
          rest.matchMode,
          rest.filters,
          rest.letter,
          rest.playlist,
          rest.albumFilter,
          rest.yearFrom,
          rest.yearTo,
          rest.source,
          rest.filters.media && page.collection(),
        ] as const;
      let shown: readonly unknown[] = [];
      let refreshed = -1;
      const follow = () => {
        const current = state.get();
        const wanted = ofList(current);
        if (!wanted[0]) return;
        const isSame = wanted.every((value, index) => Object.is(value, shown[index]));
        if (isSame && refreshed === current.refreshes) return;
        // A new order keeps what was chosen; anything else lists other recordings.
        const isOtherList = wanted.some((value, index) => index > 3 && !Object.is(value, shown[index]));
        if (current.refreshes !== refreshed) void loadGenres();
        shown = wanted;
        refreshed = current.refreshes;
        if (isOtherList) state.set({ selection: new Set(), records: [], offset: 0 });
        if (!isSame) state.set({ following: false });
        show(isSame);
      };
      const forget = state.subscribe(follow);
      follow();
      return () => {
        forget();
        running?.abort();
      };
    },
  };

  async function loadGenres(): Promise<void> {
    const answer = await requestMusic1500("genres", { operation: "list" }).catch(() => undefined);
    if (answer) state.set({ genres: answer.genres });
  }
}
