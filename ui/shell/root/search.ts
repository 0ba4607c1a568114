/** The search in the collection. Its criteria stay when another page opens, and end with the program. */

import { normalizeVisibleKinds } from "../../../records/kinds";
import { listRows } from "../../../records/list-rows";
import type { MatchMode } from "../../../records/names";
import type { ListRow } from "../../../records/rows";
import { searchMatchReport } from "../../../records/search";
import { prepareQuestion } from "../../../records/spoken/names";
import { parseVoiceQuery } from "../../../records/spoken/query";
import { errorMessage } from "../../../shared/errors";
import { runWhenIdle } from "../base/idle";
import { createStore, type Store } from "../base/store";
import type { Announcements } from "./announcements";
import { displaySort } from "./display-sort";
import { findVisibleItems, searchFilters } from "./found-media";
import { noCriteria, type SearchCriteria } from "./search-criteria";
import { isOccupied, type Root } from "./types";

interface SearchState {
  criteria: SearchCriteria;
  /** The spoken question behind the criteria. A place that it named has no field of its own. */
  heardQuestion: string;
  /** How many rows are drawn. */
  shown: number;
  /** The texts find different media as beginnings of names and as words, so the user is asked; the counts are rows. */
  searchModeChoice: { startCount: number; textCount: number } | undefined;
}

export type SearchField = "artist" | "track" | "album";

/** The search page while it is drawn. */
interface SearchView {
  showFirstResults(): void;
  focusResults(): void;
  focusFirstField(): void;
}

export interface Search {
  readonly state: Store<SearchState>;
  /** Changes some criteria; the results follow by themselves. */
  setCriteria(change: Partial<SearchCriteria>): void;
  /** Searches as it stands, or with changed criteria; asks first how the texts are meant when that matters. */
  startSearch(change?: Partial<SearchCriteria>): void;
  runSearch(mode: MatchMode): void;
  submitSearchForm(form: HTMLFormElement): void;
  resetSearch(): void;
  /** Listens to one question, such as where an album stands, and searches for what it asks. */
  askSpokenSearch(): Promise<void>;
  dictateSearchField(field: SearchField): Promise<void>;
  showMoreRows(): void;
  setView(view: SearchView | undefined): void;
}

type SearchServices = Pick<
  Root,
  "state" | "voice" | "locale" | "showError" | "dictateText" | "runVoiceTurn" | "stopVoiceActivity"
>;

const ROWS_AT_ONCE = 30;

/** Another text may be meant in another way. */
const texts = ["query", "artist", "track", "album"] as const satisfies readonly (keyof SearchCriteria)[];
/** When one of these changes, the list begins anew. */
const restarting = [
  ...texts,
  "includeCompilations",
  "kind",
  "genre",
  "yearFrom",
  "yearTo",
  "onlyAvailable",
] as const satisfies readonly (keyof SearchCriteria)[];

export function createSearch(
  root: SearchServices,
  announcements: Pick<Announcements, "announceResults">,
): Search {
  const state = createStore<SearchState>({
    criteria: noCriteria,
    heardQuestion: "",
    shown: ROWS_AT_ONCE,
    searchModeChoice: undefined,
  });
  let view: SearchView | undefined;
  let { preferences } = root.state.get();
  root.state.subscribe(followPreferences);

  function followPreferences(): void {
    const last = preferences;
    preferences = root.state.get().preferences;
    if (preferences === last) return;
    const { kind } = state.get().criteria;
    if (kind !== "all" && !normalizeVisibleKinds(preferences.visibleKinds).includes(kind)) {
      setCriteria({ kind: "all" });
    }
    if (JSON.stringify(displaySort(preferences)) !== JSON.stringify(displaySort(last))) beginAnew();
  }

  function beginAnew(): void {
    state.set({ shown: ROWS_AT_ONCE });
    view?.showFirstResults();
  }

  function setCriteria(change: Partial<SearchCriteria>): void {
    const { criteria, shown, searchModeChoice } = state.get();
    const changes = (name: keyof SearchCriteria) => name in change && change[name] !== criteria[name];
    const next = { ...criteria, ...change };
    const retyped = texts.some(changes);
    if (retyped) next.matchMode = change.matchMode;
    if (next.kind !== "Schallplatte") next.recordFormat = "all";
    state.set({
      criteria: next,
      shown: restarting.some(changes) ? ROWS_AT_ONCE : shown,
      searchModeChoice: retyped ? undefined : searchModeChoice,
    });
  }

  function startSearch(change: Partial<SearchCriteria> = {}): void {
    setCriteria({ ...change, matchMode: undefined });
    const visible = findVisibleItems(root.state.get().items, preferences);
    const filters = searchFilters(state.get().criteria, preferences);
    const { ambiguous, mode, textCount } = searchMatchReport(visible, filters.query ?? "", filters);
    if (ambiguous) {
      const startCount = findRows("start").length;
      state.set({ searchModeChoice: { startCount, textCount: findRows("text").length } });
    } else {
      // What half a word has found while it was typed stays found.
      runSearch(textCount > 0 ? mode : "half");
    }
  }

  function findRows(matchMode: MatchMode): readonly ListRow[] {
    const filters = searchFilters({ ...state.get().criteria, matchMode }, preferences);
    return listRows(findVisibleItems(root.state.get().items, preferences), { filters });
  }

  function runSearch(matchMode: MatchMode): void {
    // The question gives the focus back first, to the text that was asked about.
    if (state.get().searchModeChoice) setTimeout(() => view?.focusResults());
    state.set({ criteria: { ...state.get().criteria, matchMode }, searchModeChoice: undefined });
    beginAnew();
    void announcements.announceResults(() => findRows(matchMode));
  }

  async function askSpokenSearch(): Promise<void> {
    const { voice } = root;
    if (root.state.get().listening || isOccupied(root.state.get()) || voice.pendingVoiceCancel()) return;
    try {
      if (!voice.isVoiceEnabled1010()) voice.setVoiceEnabled1010(true);
    } catch (error) {
      root.showError(errorMessage(error));
      return;
    }
    await root.runVoiceTurn(async (isCurrent) => {
      const visibleItems = () => findVisibleItems(root.state.get().items, preferences);
      const endPreparation = runWhenIdle(prepareQuestion(visibleItems()));
      const heardQuestion = (await voice.listenOnce(root.locale()).finally(endPreparation)).trim();
      if (!isCurrent() || heardQuestion === "") return;
      const asked = parseVoiceQuery(heardQuestion, visibleItems());
      const isHidden =
        asked.kind !== "all" && !normalizeVisibleKinds(preferences.visibleKinds).includes(asked.kind);
      const { recordFormat } = state.get().criteria;
      state.set({ heardQuestion });
      view?.focusResults();
      const change = { ...noCriteria, recordFormat, ...asked, ...(isHidden && { kind: "all" as const }) };
      if (!/^\d{4}$/.test(asked.query)) return startSearch(change);
      // Whoever says a year doesn't ask for names that begin with it.
      setCriteria(change);
      runSearch("text");
    });
  }

  return {
    state,
    setCriteria,
    startSearch,
    runSearch,
    submitSearchForm(form) {
      const values = new FormData(form);
      const textOf = (field: SearchField) => String(values.get(field) ?? "");
      startSearch({ artist: textOf("artist"), track: textOf("track"), album: textOf("album") });
      if (!state.get().searchModeChoice) view?.focusResults();
    },
    resetSearch() {
      root.stopVoiceActivity();
      state.set({ criteria: noCriteria, heardQuestion: "", searchModeChoice: undefined });
      beginAnew();
      view?.focusFirstField();
    },
    askSpokenSearch,
    dictateSearchField: (field) => root.dictateText((text) => startSearch({ [field]: text })),
    showMoreRows: () => state.set({ shown: state.get().shown + ROWS_AT_ONCE }),
    setView(drawn) {
      view = drawn;
    },
  };
}
