/** What the user looks for: view, search and filters, and how they become a question to the library. */

import { buildMatchReport } from "../../../records/names";
import type {
  MediaFilter1503,
  MusicQuery1500,
  MusicQueryResult1500,
  MusicRecord1500,
  MusicSortKey,
  MusicSourceId,
} from "../../../shared/music";
import { musicBridgeAvailable1500, queryMusic1500, requestMusic1500 } from "../request";
import {
  type MusicFilters,
  type MusicListPreferences,
  readMusicFilters1602,
  readMusicListPreferences1604,
  saveMusicFilters,
  saveMusicListPreferences1604,
} from "./list-preferences";
import { createCollectionTeller } from "./media-collection";
import { initialResults, type ResultsState } from "./results";
import { createSearchAhead } from "./search-ahead";
import type { MusicPage, MusicPageState } from "./state";

export type MusicView = "tracks" | "albums" | "az" | "favourites" | "top110" | "playlists";
export const managementViews: readonly MusicView[] = ["tracks", "albums", "az"];

export interface BrowsingState extends ResultsState {
  view: MusicView;
  /** What the user types; `query` is what is searched for. */
  searchField: string;
  query: string;
  matchMode: "start" | "text" | undefined;
  /** A search that waits for the user to say how it is meant. */
  pendingSearch: string;
  filters: MusicFilters;
  letter: string;
  playlist: string;
  /** A medium of the collection whose recordings alone are listed. */
  albumFilter: string | undefined;
  yearFrom: string;
  yearTo: string;
  source: MusicSourceId | "";
  list: MusicListPreferences;
  /** The user sorted the albums, or the playlist, that the list shows. */
  sorted: boolean;
  /** The list of the last time stands there until the library is ready. */
  isLastList: boolean;
}

export interface Browsing {
  nothingSelected(): boolean;
  /** What the library is asked for; with a change, what it will be asked for after that. */
  musicQueryArguments1500(change?: Partial<BrowsingState>): MusicQuery1500;
  /** Whether the next start begins with the list of the moment. */
  isFirstList(): boolean;
  /** Asks for recordings of the list that the user looks for. */
  queryList1500(more: MusicQuery1500, signal?: AbortSignal): Promise<MusicQueryResult1500>;
  /** Makes the library ready for filters by media. */
  tellCollection(): Promise<void>;
  /** Changes what is listed and goes to its beginning. */
  browse(change: Partial<BrowsingState>): void;
  setFilters(change: Partial<MusicFilters>): void;
  setListPreferences(change: Partial<MusicListPreferences>): void;
  /** Sorts the list by a key or in a direction; without a key a playlist goes back to its own order. */
  sortList(order: Partial<ListOrder>): void;
  /** Hears that the search field has another text, which may be asked for soon. */
  searchAhead(): void;
  searchMusic1500(): Promise<void>;
  chooseSearchMode(mode: "start" | "text"): void;
  clearMusicFilters1500(): void;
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
    sorted: false,
    isLastList: false,
    ...initialResults,
  };
}

interface ListOrder {
  /** Nothing stands for a playlist's own order. */
  sortBy: MusicSortKey | undefined;
  direction: MusicListPreferences["direction"];
}

/** Albums and playlists have an order of their own, until the user asks for another. */
export function listOrder({ list, sorted, view }: BrowsingState): ListOrder {
  if (sorted || (view !== "albums" && view !== "playlists")) return list;
  return { sortBy: view === "albums" ? "album" : undefined, direction: "asc" };
}

const MODE_SAMPLE = 100;

export function createBrowsing(page: MusicPage): Browsing {
  const { state } = page;
  /** Counts what the user asked of the list: a search that waited can tell whether something else is wanted by now. */
  let commands = 0;
  const tellCollection = createCollectionTeller(page.collection);

  function nothingSelected(): boolean {
    const { filters, playlist, view } = state.get();
    const isEmpty = Object.values(filters).some((chosen) => chosen?.length === 0);
    return isEmpty || (view === "playlists" && playlist === "");
  }

  function musicQueryArguments1500(change: Partial<BrowsingState> = {}): MusicQuery1500 {
    const current = { ...state.get(), ...change };
    const { filters, letter, matchMode, playlist, query, source, view } = current;
    const { direction, sortBy } = listOrder(current);
    const [yearFrom110, yearTo110] = [Number(current.yearFrom), Number(current.yearTo)];
    return {
      ...(sortBy && { sortBy, sortDirection: direction }),
      q: query,
      ...(matchMode && { matchMode }),
      genres: [...(filters.genres ?? [])],
      languages: [...(filters.languages ?? [])],
      ...(filters.media && { mediaFilter: { formats: filters.media as MediaFilter1503["formats"] } }),
      // Whoever sorts by albums wants to hear them from the first title to the last.
      view: sortBy === "album" ? "albums" : view === "albums" || view === "az" ? view : "tracks",
      ...((view === "favourites" || view === "top110") && { favourite: true }),
      ...(view === "top110" && { topFavourite110: true }),
      ...(current.separate && {
        ...(yearFrom110 && { yearFrom110 }),
        ...(yearTo110 && { yearTo110 }),
        ...(source && { source110: source }),
      }),
      ...(view === "playlists" && playlist && { playlistId: playlist }),
      ...(view === "az" && letter && { letter }),
      ...(current.mode === "management" && current.albumFilter && { albumId: current.albumFilter }),
    };
  }

  async function queryList1500(more: MusicQuery1500, signal?: AbortSignal): Promise<MusicQueryResult1500> {
    const query = { ...musicQueryArguments1500(), ...more };
    if (query.mediaFilter) await tellCollection();
    return queryMusic1500(query, signal);
  }

  function browse(change: Partial<BrowsingState>): void {
    commands += 1;
    const isOtherList = "view" in change || "playlist" in change;
    if (state.get().isLastList) state.set({ isLastList: false, records: [], total: 0 });
    state.set({ ...(isOtherList && { sorted: false }), ...change, following: false });
    // The same question again, after it got no answer.
    if (state.get().listFailed) page.refreshMusicList1500();
  }

  /** Waits for no other task: whoever searches while titles are fetched is no less in a hurry. */
  async function decideMode(query: string): Promise<void> {
    commands += 1;
    const own = commands;
    const { mode } = state.get();
    const common = { q: query, offset: 0, limit: MODE_SAMPLE };
    const [start, text] = await Promise.all([
      queryList1500({ ...common, matchMode: "start" }),
      queryList1500({ ...common, matchMode: "text" }),
    ]);
    const current = state.get();
    // Whoever has emptied the field meanwhile looks for nothing any more.
    if (own !== commands || mode !== current.mode || current.searchField.trim() === "") return;
    const ids = ({ records }: { records: readonly MusicRecord1500[] }) => records.map(({ id }) => id);
    const report = buildMatchReport(query, ids(start), ids(text), start.total, text.total);
    if (report.ambiguous) {
      state.set({ pendingSearch: query });
      return;
    }
    const found = { query, matchMode: report.mode };
    page.expectList(page.musicQueryArguments1500(found), report.mode === "start" ? start : text);
    browse(found);
  }

  return {
    nothingSelected,
    musicQueryArguments1500,
    isFirstList() {
      const { albumFilter, letter, offset, query, source, view, yearFrom, yearTo } = state.get();
      const narrowed = [albumFilter, letter, offset, query, source, yearFrom, yearTo];
      return view === "tracks" && !narrowed.some(Boolean);
    },
    queryList1500,
    tellCollection,
    browse,

    setFilters(change) {
      const filters = { ...state.get().filters, ...change };
      saveMusicFilters(filters);
      browse({ filters });
    },

    setListPreferences(change) {
      const list = { ...state.get().list, ...change };
      saveMusicListPreferences1604(list);
      browse({ list });
    },

    sortList(order) {
      const { direction, sortBy } = { ...listOrder(state.get()), ...order };
      if (!sortBy) {
        browse({ sorted: false });
        return;
      }
      const list = { ...state.get().list, direction, sortBy };
      saveMusicListPreferences1604(list);
      browse({ list, sorted: true });
    },

    searchAhead: createSearchAhead(page),

    async searchMusic1500() {
      const { matchMode: lastMode, query: lastQuery, searchField } = state.get();
      const query = searchField.trim();
      // The mode was chosen for one text; the next text decides anew.
      const matchMode = query === lastQuery ? lastMode : undefined;
      // Whoever searches before the library is ready gets the answer as soon as it is.
      if ([...query].length === 1) browse({ query, matchMode: "start" });
      else if (query === "" || matchMode || nothingSelected()) browse({ query, matchMode });
      else await decideMode(query).catch(page.showFailure);
    },

    chooseSearchMode(matchMode) {
      browse({ matchMode, query: state.get().pendingSearch, pendingSearch: "" });
    },

    clearMusicFilters1500() {
      const filters = { genres: null, languages: null, media: null };
      saveMusicFilters(filters);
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

    replaceRecord(record) {
      page.addRecords([record]);
      const { records } = state.get();
      if (!records.some(({ id }) => id === record.id)) return;
      state.set({ records: records.map((row) => (row.id === record.id ? record : row)) });
    },

    followBrowsing() {
      if (!musicBridgeAvailable1500()) return () => {};
      const ofList = ({ mode, visible, ...rest }: MusicPageState) =>
        [
          visible && page.isReady(),
          listOrder(rest).sortBy,
          listOrder(rest).direction,
          rest.list.mode,
          mode,
          rest.view,
          rest.query,
          rest.matchMode,
          rest.filters,
          rest.letter,
          rest.playlist,
          rest.albumFilter,
          // Elsewhere nobody can choose them, and the windows come and go while somebody ticks titles.
          ...(rest.separate ? [rest.yearFrom, rest.yearTo, rest.source] : ["", "", ""]),
        ] as const;
      let shown: readonly unknown[] = [];
      let refreshed = -1;
      const follow = () => {
        const current = state.get();
        const wanted = ofList(current);
        if (!wanted[0]) return;
        const isSame = current.isLastList || wanted.every((value, index) => Object.is(value, shown[index]));
        if (isSame && refreshed === current.refreshes) return;
        // A new order keeps what was chosen; anything else lists other recordings.
        const isOtherList =
          !isSame && wanted.some((value, index) => index > 3 && !Object.is(value, shown[index]));
        if (current.refreshes !== refreshed) void loadGenres();
        shown = wanted;
        refreshed = current.refreshes;
        if (current.isLastList) state.set({ isLastList: false });
        if (isOtherList) {
          page.stopFetchingResults();
          state.set({ selection: new Set() });
          page.leaveResults();
        }
        if (!isSame) state.set({ following: false });
        page.showResults(isSame);
      };
      const forget = state.subscribe(follow);
      follow();
      return () => {
        forget();
        page.stopResults();
      };
    },
  };

  async function loadGenres(): Promise<void> {
    const answer = await requestMusic1500("genres", { operation: "list" }).catch(() => undefined);
    if (answer) state.set({ genres: answer.genres });
  }
}
