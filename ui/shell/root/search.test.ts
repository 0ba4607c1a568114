/*
 * Drives the search service of a started root through four media and reads the outcome from its
 * state store. Two things are followed: how the match mode is asked for, kept and dropped, and
 * when the list falls back to its first 30 rows. Preferences take part as well, since the search
 * subscribes to the root's state and reacts to a new order or a hidden kind. Each test gets a new
 * root, while the view's spies are shared.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRecord, type MediaRecord } from "../../../records/record";
import { saveDisplaySort } from "./display-sort";
import { findMedia, searchFilters } from "./found-media";
import { startTestRoot, type TestRoot } from "./testing/start-root";
import type { Root } from "./types";

/**
 * For "help", two titles begin with the word and a third has it later, which makes the counts 2
 * and 3 differ. The fourth doesn't match and is the only Schallplatte.
 */
const titles = ["Help!", "Help Me", "Cry for Help", "Abbey Road"];
const items: MediaRecord[] = titles.map((title, index) => ({
  ...createRecord(),
  id: title,
  kind: index === 3 ? "Schallplatte" : "CD",
  title,
  shelf: "1",
  position: String(index + 1),
}));

let program: TestRoot;
let root: Root;
const view = { showFirstResults: vi.fn(), focusResults: vi.fn(), focusFirstField: vi.fn() };
beforeEach(async () => {
  program = await startTestRoot({ items });
  root = program.root;
  root.search.setView(view);
  // The spies in `view` outlive a test, so their calls are forgotten here; otherwise
  // `toHaveBeenCalledOnce` would count those of earlier tests.
  vi.clearAllMocks();
});
afterEach(() => program.stop());

/**
 * Reads anew at each call, because every change puts a new criteria object into the state.
 */
const criteria = () => root.search.state.get().criteria;

test("A text that is found in two ways waits for the user's answer, which holds until another text comes", () => {
  const { search } = root;
  search.startSearch({ album: "help" });
  expect(search.state.get().searchModeChoice).toEqual({ startCount: 2, textCount: 3 });
  expect(criteria().matchMode).toBeUndefined();
  search.runSearch("start");
  expect(search.state.get()).toMatchObject({ searchModeChoice: undefined, criteria: { matchMode: "start" } });
  // Not one of the texts, so the answer stays. The next change alters `album` and thereby unsets
  // the mode.
  search.setCriteria({ onlyAvailable: true });
  expect(criteria().matchMode).toBe("start");
  search.setCriteria({ album: "hel" });
  expect(criteria().matchMode).toBeUndefined();
});

test("Half a word finds each name that has a word beginning with it, also once the search is started", () => {
  const found = () => {
    const { items, preferences } = root.state.get();
    return findMedia(items, searchFilters(criteria(), preferences)).rows.map(({ album }) => album.title);
  };
  root.search.setCriteria({ album: "hel" });
  const whileTyping = found();
  expect(whileTyping.toSorted()).toEqual(["Cry for Help", "Help Me", "Help!"]);
  // Where no text hits are counted, `startSearch` runs with "half" and asks nothing, so starting
  // the search can't take away what typing had found.
  root.search.startSearch();
  expect(root.search.state.get().searchModeChoice).toBeUndefined();
  expect(found()).toEqual(whileTyping);
});

test.each<[change: Parameters<Root["search"]["setCriteria"]>[0], shown: number]>([
  [{ artist: "a" }, 30],
  [{ includeCompilations: false }, 30],
  [{ genre: "missing" }, 30],
  [{ yearTo: "1999" }, 30],
  [{ artist: "" }, 90],
  [{ shelf: "4" }, 90],
])("After %j the list shows %i rows", (change, shown) => {
  // Two steps of 30 on top of the first 30 give 90. Only a changed value of a restarting criterion
  // returns to 30: `artist: ""` equals what is there already, and `shelf` isn't among them.
  root.search.showMoreRows();
  root.search.showMoreRows();
  root.search.setCriteria(change);
  expect(root.search.state.get().shown).toBe(shown);
});

test("Another order begins the list anew", () => {
  root.search.showMoreRows();
  saveDisplaySort(root, [{ key: "title", direction: "asc" }]);
  expect(root.search.state.get().shown).toBe(30);
  expect(view.showFirstResults).toHaveBeenCalledOnce();
  // This replaces the preferences too, but the sort compares equal as JSON, so the list isn't sent
  // back to its start again.
  root.savePreference("theme", "white");
  expect(view.showFirstResults).toHaveBeenCalledOnce();
});

test("A record's format and a hidden kind are no longer searched for", () => {
  root.search.setCriteria({ kind: "Schallplatte", recordFormat: "maxi" });
  // Hiding the kind sets it to "all", and `setCriteria` then drops the format, which it keeps for
  // Schallplatte alone.
  root.savePreference("visibleKinds", ["CD", "MC"]);
  expect(criteria()).toMatchObject({ kind: "all", recordFormat: "all" });
});

test("A new search forgets every criterion and waits for the first text", () => {
  // Safe to keep for the comparison, since later changes build new objects and leave this one as
  // it was.
  const unused = criteria();
  root.search.startSearch({ album: "road", kind: "Schallplatte", genre: "missing", yearFrom: "1969" });
  root.search.resetSearch();
  expect(criteria()).toEqual(unused);
  expect(view.focusFirstField).toHaveBeenCalledOnce();
});
