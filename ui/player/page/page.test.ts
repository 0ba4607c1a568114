/*
 * Runs the whole music page against a test host that answers in the library's place, from the
 * first list to what the next start finds. Many tests start a page, let it follow browsing, wait
 * until nothing loads, change the library's titles or one of the host's answers, and then compare
 * the page's state with the library. `host.asked` collects the questions for tests that look at
 * what was asked. An answer that is replaced stays so until something puts it back, so the steps
 * within a test depend on their order.
 */
import { afterEach, expect, test } from "vitest";
import { CURRENT_QUEUE_ID } from "../../../shared/music";
import { waitUntil } from "../../../shared/testing/wait";
import { failure, testStatus } from "../testing/music-host";
import { makeTitles, startTestPage, type TestPage, type TestPageOptions } from "../testing/test-page";
import { createMusicPage } from "./create-page";
import { readLastList } from "./last-list";

let current: TestPage;

/**
 * Only the page started last is stopped after the test. A test that starts several has to take the
 * earlier ones apart itself.
 */
function start(options?: TestPageOptions): TestPage {
  current = startTestPage(options);
  return current;
}

afterEach(() => current.stop());

const ids = (records: readonly { id: string }[]) => records.map(({ id }) => id);
/**
 * Holds as well while nothing has begun to load, so it belongs after the call that starts the
 * loading.
 */
const loaded = () => waitUntil(() => !current.page.state.get().listLoading);

// The list grows by 200 rows at a time: the failed call adds none, and the two after it bring 400
// and then 600.
test("rows that didn't come are asked for again, and a refresh leaves no gap between pages", async () => {
  const { host, library, page } = start({ titles: makeTitles(650) });
  const end = page.followBrowsing();
  await loaded();
  // Kept so that the host can answer properly again after the failure.
  const answer = host.answers.query;
  host.answers.query = () => {
    throw failure("io");
  };
  page.loadMore();
  await loaded();
  expect(page.state.get()).toMatchObject({ listFailed: true, errorNotice: page.text("requestError") });
  host.answers.query = answer;
  page.loadMore();
  await loaded();
  page.loadMore();
  await loaded();
  expect(ids(page.state.get().records)).toEqual(ids(library.titles.slice(0, 600)));

  const starts = page.state.get().listStarts;
  // Every row behind t10 moves up by one, so the 600 rows that ended with t599 now end with t600.
  // Reading only the first 200 anew would show t200 twice.
  library.titles = library.titles.filter(({ id }) => id !== "t10");
  expect(page.state.get().errorNotice).toBe("");
  // A notice that has nothing to do with the list must outlive a refresh that succeeds.
  page.state.set({ errorNotice: "Of something else" });
  page.refreshMusicList1500();
  await loaded();
  expect(ids(page.state.get().records)).toEqual(ids(library.titles.slice(0, 600)));
  const errorNotice = "Of something else";
  // `listStarts` is the same as before: a refresh renews the rows but doesn't count as the start
  // of another list.
  expect(page.state.get()).toMatchObject({ total: 649, listStarts: starts, errorNotice });
  end();
});

test("pages that are gone give way to the last one, and a search outlives a failure and a new reading of the list", async () => {
  const { host, library, page } = start({ titles: makeTitles(450) });
  page.setListPreferences({ mode: "pages" });
  const end = page.followBrowsing();
  await loaded();
  page.goToOffset(400);
  await loaded();
  // Nothing is left at offset 400. The last page of 210 titles begins at 200 and holds ten rows.
  library.titles = library.titles.slice(0, 210);
  page.refreshMusicList1500();
  await waitUntil(() => page.state.get().offset === 200);
  expect(ids(page.state.get().records)).toEqual(ids(library.titles.slice(200)));

  const answer = host.answers.query;
  host.answers.query = () => {
    throw failure("io");
  };
  const search = () => {
    page.state.set({ searchField: "17" });
    return page.searchMusic1500();
  };
  // This search fails. The same text is searched again below, and must be asked for anew instead
  // of being taken for done.
  await search();
  await loaded();
  host.answers.query = answer;
  // Not awaited, so that the refresh falls between the question and its answer.
  const searching = search();
  // As when a scan ends just now.
  page.refreshMusicList1500();
  await searching;
  await loaded();
  // Twelve of the 210 titles: 17, 117 and 170 to 179.
  const found = library.titles.filter(({ title }) => title.includes("17"));
  expect(ids(page.state.get().records)).toEqual(ids(found));
  end();
});

test("a search shows the answers that told how it is meant, and then the rest of them", async () => {
  const { host, library, page } = start({ titles: makeTitles(450) });
  const end = page.followBrowsing();
  await loaded();
  // "Titel 42" finds 42 and 420 to 429, eleven titles, which the two first questions bring in
  // full. "Titel 3" finds 3, 30 to 39 and 300 to 399, which makes 111, so a third question at
  // offset 100 fetches the last eleven.
  for (const [searchField, offsets] of [
    ["Titel 42", [0, 0]],
    ["Titel 3", [0, 0, 100]],
  ] as const) {
    // Emptied in place, so the host goes on writing to the same array.
    host.asked.length = 0;
    page.state.set({ searchField });
    await page.searchMusic1500();
    await loaded();
    expect(host.asked.map(({ fields }) => fields.offset)).toEqual(offsets);
    const found = library.titles.filter(({ title }) => title.includes(searchField));
    expect(ids(page.state.get().records)).toEqual(ids(found));
  }
  end();
});

test("while somebody types, the library looks for the text at which he stops, and the list stays", async () => {
  const { host, page } = start({ titles: makeTitles(50) });
  const end = page.followBrowsing();
  await loaded();
  const { records } = page.state.get();
  host.asked.length = 0;
  // Nothing is awaited between the texts, so there is no pause before the last one, and the three
  // before it are never asked for.
  for (const searchField of ["T", "Ti", "Titel", "Titel 4"]) {
    page.state.set({ searchField });
    page.searchAhead();
  }
  await waitUntil(() => host.asked.length === 2);
  const asked = host.asked.map(({ fields: { limit, matchMode, q } }) => [q, matchMode, limit]);
  // The text is tried in two meanings, each with a limit of one row: this only prepares the
  // search.
  expect(asked).toEqual([
    ["Titel 4", "start", 1],
    ["Titel 4", "text", 1],
  ]);
  // Typing alone changes neither the rows nor `query`; that takes `searchMusic1500`.
  expect(page.state.get()).toMatchObject({ records, query: "", listLoading: false });
  end();
});

test("a search gets its answer, however many texts somebody typed before while the library was busy", async () => {
  const { host, library, page } = start({ titles: makeTitles(50) });
  const end = page.followBrowsing();
  await loaded();
  const answer = host.answers.query;
  const { promise, resolve } = Promise.withResolvers<void>();
  // Holds back every answer until `resolve` is called, as a busy library would.
  host.answers.query = async (query) => {
    await promise;
    return answer?.(query) as never;
  };
  for (const searchField of ["Ti", "Tit", "Tite", "Titel", "Titel 4"]) {
    page.state.set({ searchField });
    page.searchAhead();
    // Waits until each text has really been asked for, so that five of them hang unanswered when
    // the search begins. They must neither block it nor turn into a notice.
    await waitUntil(() => host.asked.at(-1)?.fields.q === searchField);
  }
  const searching = page.searchMusic1500();
  resolve();
  await searching;
  await loaded();
  expect(page.state.get()).toMatchObject({ query: "Titel 4", errorNotice: "" });
  expect(ids(page.state.get().records)).toEqual(
    ids(library.titles.filter(({ title }) => title.includes("Titel 4"))),
  );
  end();
});

test("a search whose text is gone before its answer comes changes nothing", async () => {
  const { page } = start({ titles: makeTitles(50) });
  const end = page.followBrowsing();
  await loaded();
  page.state.set({ searchField: "Titel 4" });
  const searching = page.searchMusic1500();
  // The field is emptied while the search is under way, so its answer belongs to a text that is no
  // longer there.
  page.state.set({ searchField: "" });
  await searching;
  expect(page.state.get()).toMatchObject({ query: "", total: 50 });
  end();
});

test("a page stays the one that shows or was asked for, also when its search is repeated or the library changes", async () => {
  const { library, page } = start({ titles: makeTitles(450) });
  page.setListPreferences({ mode: "pages" });
  const end = page.followBrowsing();
  await loaded();
  page.goToOffset(200);
  await loaded();
  // The second page of 200, which is t200 to t399.
  const second = { offset: 200, records: library.titles.slice(200, 400) };
  // The search field hasn't changed, so this repeats the search that shows, and must not lead back
  // to the first page.
  await page.searchMusic1500();
  expect(page.state.get()).toMatchObject(second);
  page.refreshMusicList1500();
  await loaded();
  expect(page.state.get()).toMatchObject(second);
  page.goToOffset(400);
  // Follows at once, while page 400 is only asked for and 200 still shows. The refresh has to keep
  // to the page that was asked for.
  page.refreshMusicList1500();
  await loaded();
  expect(page.state.get()).toMatchObject({ offset: 400, records: library.titles.slice(400) });
  // Another order starts at the beginning, and the refresh right after it must not bring offset
  // 400 back.
  page.sortList({ direction: "desc" });
  page.refreshMusicList1500();
  await loaded();
  expect(page.state.get().offset).toBe(0);
  end();
});

test("the rest of a page that didn't come is asked for again", async () => {
  const { host, library, page } = start({ titles: makeTitles(450) });
  page.setListPreferences({ mode: "pages" });
  const end = page.followBrowsing();
  await loaded();
  const answer = host.answers.query;
  host.answers.query = (query) => {
    // Only the question for the beginning of the page gets an answer. The rest is asked for at
    // another offset and fails, so the page stands there in part.
    if (query.offset !== 200) throw failure("io");
    return answer?.(query) as never;
  };
  page.goToOffset(200);
  await loaded();
  expect(page.state.get().listFailed).toBe(true);
  host.answers.query = answer;
  // In pages this fetches the rows that the page still lacks. It neither moves on to offset 400
  // nor lets the list grow beyond 200 rows.
  page.loadMore();
  await loaded();
  expect(page.state.get()).toMatchObject({ offset: 200, records: library.titles.slice(200, 400) });
  end();
});

// Two moments for the same refresh: within the very state change that brings the first rows, and
// in a microtask, after the code that set them has gone on.
test.each([
  ["comes", (refresh: () => void) => refresh()],
  ["has come, and the rest is on its way", queueMicrotask],
])("a list is whole, also when the library changes as its beginning %s", async (_when, run) => {
  const { library, page } = start({ titles: makeTitles(450) });
  const end = page.followBrowsing();
  await loaded();
  const forget = page.state.subscribe(() => {
    if (page.state.get().query === "" || page.state.get().records.length === 0) return;
    // Has to come before the refresh, which changes the state itself and would call this listener
    // again and again.
    forget();
    run(page.refreshMusicList1500);
  });
  // Without this the rows of the old list would still be there when `query` changes, and the
  // refresh would come before the new list has any.
  page.state.set({ records: [] });
  page.browse({ query: "Titel" });
  await loaded();
  expect(ids(page.state.get().records)).toEqual(ids(library.titles.slice(0, 200)));
  end();
});

test("an emptied search is back at the whole list before the library answers, with all that changed since", async () => {
  const { host, library, page } = start({ titles: makeTitles(450) });
  const end = page.followBrowsing();
  await loaded();
  page.state.set({ searchField: "Titel 42" });
  await page.searchMusic1500();
  page.rateMusicRecord1500(library.titles[0] as never, "favourite");
  await waitUntil(() => page.recordOf("t0")?.favourite);
  // The page isn't told of this, so the list that it remembers still holds t1.
  library.titles = library.titles.filter(({ id }) => id !== "t1");

  const answer = host.answers.query;
  const { promise, resolve } = Promise.withResolvers<void>();
  host.answers.query = async (query) => {
    await promise;
    return answer?.(query) as never;
  };
  page.state.set({ searchField: "" });
  await page.searchMusic1500();
  const { records, total } = page.state.get();
  // The library is still held back, so these rows come from the page's memory: t1 is there and the
  // total is 450, but the new rating of t0 shows, because each remembered row is replaced by the
  // record known now.
  expect([ids(records).slice(0, 3), records[0]?.favourite, total]).toEqual([["t0", "t1", "t2"], true, 450]);
  resolve();
  await loaded();
  expect(ids(page.state.get().records)).toEqual(ids(library.titles.slice(0, 200)));
  // Only rows of other recordings are drawn anew.
  expect(page.state.get().records[1]).toBe(records[2]);
  // With t1 gone, t2 has moved from the third row to the second, and must be the same object as
  // before, not just an equal one.
  end();
});

test("ticked titles stay ticked while the player's windows change, and go with another list", async () => {
  const { page } = start();
  const end = page.followBrowsing();
  await loaded();
  const selection = new Set(["t1"]);
  // Ticks t1 anew before each change, so every result stands for that change alone.
  const after = async (change: Parameters<typeof page.state.set>[0]) => {
    page.state.set({ selection });
    page.state.set(change);
    await loaded();
    return page.state.get().selection.size;
  };
  expect(await after({ separate: true })).toBe(1);
  expect(await after({ yearFrom: "1980" })).toBe(0);
  // The year counts only as long as its field shows.
  expect(await after({ separate: false })).toBe(0);
  // `yearFrom` is still set, but without the separate window it no longer counts. That makes it
  // another question, so the ticks go.
  end();
});

test("the saved queue returns in its order and waits, unless the user was faster", async () => {
  const titles = makeTitles(6).map((title) => ({ ...title, disliked: title.id === "t1" }));
  const saved = { id: CURRENT_QUEUE_ID, name: "Current queue", recordIds: ["t3", "t1", "t0", "t4"] };
  // t1 is disliked and drops out of the saved order t3, t1, t0, t4. The others keep their places,
  // and nothing starts to play.
  const { page, player, settle } = start({ titles, playlists: [{ ...saved, albumMode: false }] as never });
  const other = titles.at(-1);
  if (!other) throw new Error("No titles");
  // Before the queue is back, somebody dislikes a title that isn't in it.
  page.rateMusicRecord1500(other, "dislike");
  await waitUntil(() => page.recordOf(other.id)?.disliked);
  await page.restoreQueue();
  expect(player.getState()).toMatchObject({ queue: ["t3", "t0", "t4"], index: 0, playing: false });
  // The saved queue is stored like a playlist but must not show among them.
  expect(page.state.get().playlists).toEqual([]);

  page.changeQueue1500(player.clearQueue);
  // Not awaited: the user plays t2 while the saved queue is still on its way, and it must not
  // replace his when it comes.
  const restored = page.restoreQueue();
  await page.playMusicIds1500(["t2"]);
  await restored;
  await settle();
  expect(player.getState().queue).toEqual(["t2"]);
});

test("the saved queue comes back from a library that was too busy at first", async () => {
  const saved = { id: CURRENT_QUEUE_ID, name: "Current queue", recordIds: ["t1", "t0"], albumMode: false };
  const { host, page, player } = start({ playlists: [saved] as never });
  const { playlist } = host.answers;
  // Fails once only, since it puts the proper answer back before it throws. The queue then comes
  // from a second try, and the user hears nothing of the first.
  host.answers.playlist = () => {
    host.answers.playlist = playlist;
    throw failure("request_timeout");
  };
  await page.restoreQueue();
  expect(player.getState().queue).toEqual(saved.recordIds);
  expect(page.state.get().errorNotice).toBe("");

  // This one goes on failing, so the tries have to come to an end, with a notice.
  host.answers.playlist = () => {
    throw failure("request_timeout");
  };
  await page.restoreQueue();
  expect(page.state.get().errorNotice).not.toBe("");
});

test("top favourites come first, and excluded titles only when they are asked for once", async () => {
  const titles = makeTitles(4).map((title) => ({
    ...title,
    topFavourite110: title.id === "t2",
    disliked: title.id === "t1",
  }));
  const { page, player, settle } = start({ titles });
  page.state.set({ view: "favourites" });
  // Among the favourites t2 moves to the front as a top favourite, t1 is left out as disliked, and
  // t0 and t3 keep their order.
  await page.playMusicIds1500(["t0", "t1", "t2", "t3"]);
  // The library waits for no title to load.
  expect([page.state.get().busy, player.getState().loading]).toEqual([false, true]);
  await settle();
  expect(player.getState()).toMatchObject({ queue: ["t2", "t0", "t3"], playing: true });

  page.state.set({ view: "tracks", includeOnce: true });
  await page.playMusicIds1500(["t0", "t1"]);
  await page.appendMusicIds1500(["t1", "t2"]);
  // t1 stays in both calls although it is disliked, and stands there twice, because appending
  // drops no title that the queue already has. By then `includeOnce` is off again.
  expect(player.getState().queue).toEqual(["t0", "t1", "t1", "t2"]);
  expect(page.state.get()).toMatchObject({ includeOnce: false, following: true });
});

test("albums and playlists keep their order until the user sorts them, and from then on his", () => {
  const { page } = start();
  const order = () => {
    const { sortBy, sortDirection, view } = page.musicQueryArguments1500();
    return [view, sortBy, sortDirection];
  };
  page.setListPreferences({ sortBy: "year" });
  page.browse({ view: "playlists", playlist: "p" });
  // A playlist is asked for as tracks without any order, although "year" was chosen for the list
  // before.
  expect(order()).toEqual(["tracks", undefined, undefined]);
  page.sortList({ sortBy: "title" });
  expect(order()).toEqual(["tracks", "title", "asc"]);
  // An undefined `sortBy` gives the playlist its own order back.
  page.sortList({ sortBy: undefined });
  expect(order()).toEqual(["tracks", undefined, undefined]);
  page.browse({ view: "albums" });
  expect(order()).toEqual(["albums", "album", "asc"]);
  page.sortList({ direction: "desc" });
  expect(order()).toEqual(["albums", "album", "desc"]);
  page.browse({ view: "tracks" });
  // The order chosen among the albums goes along to the titles: the question still has the view
  // "albums", sorted by album and descending.
  expect(order()).toEqual(["albums", "album", "desc"]);
});

test("a playlist that is changed keeps repeated titles, and those that the library found since", async () => {
  const album = { id: "album", name: "Sommer", recordIds: ["t0", "t1"], albumMode: true };
  const { library, page } = start({ playlists: [album] as never });
  page.takePlaylists(library.playlists);
  // The page last saw t0 and t1, while the library has t0 a second time by now. Writing back what
  // the page knows would lose that.
  library.playlists = [{ ...album, recordIds: ["t0", "t1", "t0"] }];
  await page.addToPlaylist("album", ["t1", "t2"]);
  // Of t1 and t2 only t2 is new and goes to the end; the repeated t0 stays where it is.
  const recordIds = ["t0", "t1", "t0", "t2"];
  expect(library.playlists).toEqual([{ ...album, recordIds }]);
  // Gives the old two titles along with the new name. The name is taken, but the four titles of
  // the library stay.
  await page.savePlaylist("Herbst", album.recordIds, "album");
  expect(library.playlists).toEqual([{ ...album, name: "Herbst", recordIds }]);
  expect(page.state.get().successNotice).not.toBe("");
  // "Saved" would be wrong by then.
  await page.deletePlaylist("album");
  expect(page.state.get()).toMatchObject({ playlists: [], successNotice: "" });
});

test("titles of the queue that a scan found under other names are called so, whatever the list shows", async () => {
  const { library, page, player } = start();
  const end = page.followLibrary();
  // Only titles that the page knows already are looked up again after a scan, so they have to be
  // known first.
  page.addRecords(library.titles);
  player.setQueue(["t0", "t1"]);
  library.titles = library.titles.map((title) => ({ ...title, title: `${title.title} (live)` }));
  // Tells that a scan has ended. The page doesn't follow browsing here, so the new names can only
  // come from looking up the queue.
  window.dispatchEvent(new CustomEvent("kf-music1500-progress", { detail: { running: false } }));
  await waitUntil(() => page.recordOf("t1")?.title === "Titel 1 (live)");
  expect(page.recordOf("t0")?.title).toBe("Titel 0 (live)");
  end();
});

test("the exit saves what is left of a queue that moved on, and nothing else", async () => {
  const { host, library, page, player } = start();
  const end = page.followExit();
  // Whoever has something to finish puts a promise into `detail`, and the exit waits for all of
  // them. Their number tells whether anything was saved.
  const exit = async () => {
    const detail: Promise<unknown>[] = [];
    window.dispatchEvent(new CustomEvent("kf-before-exit110", { detail }));
    await Promise.all(detail);
    return detail.length;
  };
  player.setQueue(["t0", "t1", "t2"]);
  // The queue still stands at its beginning, so there is nothing to save.
  expect(await exit()).toBe(0);
  await player.playIndex(1);
  expect(await exit()).toBe(1);
  // Playing index 1 leaves t0 behind, so only t1 and t2 are saved.
  expect(library.playlists).toMatchObject([{ id: CURRENT_QUEUE_ID, recordIds: ["t1", "t2"] }]);
  host.answers.playlist = () => {
    throw failure("disk_full");
  };
  // A failed save has to reach whoever waits for the exit, not vanish.
  await expect(exit()).rejects.toThrow("disk_full");
  end();
});

// In the first sample t3 is disliked, so the queue is t0, t1, t2, t4 and index 2 is t2. In the
// second, index 2 is the second of three t0, so the place can't be found by the id alone: the
// first t0 would bring t1 back as well.
test.each([
  { albumMode: false, saved: ["t0", "t1", "t2", "t3", "t4"], index: 2, rest: ["t2", "t4"] },
  { albumMode: true, saved: ["t0", "t1", "t0", "t2", "t0", "t4"], index: 2, rest: ["t0", "t2", "t0", "t4"] },
])("a queue returns at the title that a sudden end cut off (album: $albumMode)", async (sample) => {
  const { albumMode, index, rest, saved } = sample;
  const titles = makeTitles(5).map((title) => ({ ...title, disliked: title.id === "t3" }));
  const playlists = [{ id: CURRENT_QUEUE_ID, name: "Current queue", recordIds: saved, albumMode }];
  const first = start({ titles, playlists });
  const end = first.page.followExit();
  await first.page.restoreQueue();
  await first.player.playIndex(index);
  // No exit event is sent, so nothing is saved as on an orderly end. The next start gets the same
  // full list and has to know the place from elsewhere.
  end();
  first.player.dispose();
  first.host.remove();

  const { page, player } = start({ titles, playlists });
  await page.restoreQueue();
  expect(player.getState()).toMatchObject({ queue: rest, index: 0 });
});

test("titles of the queue that are out of reach at one start are back at the next", async () => {
  // A place kept by an earlier test would cut this queue short.
  localStorage.clear();
  const recordIds = ["t0", "t1", "t2"];
  const playlists = [{ id: CURRENT_QUEUE_ID, name: "Current queue", recordIds, albumMode: false }];
  const queues: (readonly string[])[] = [];
  // At the first start t0 is disliked and left out; the empty id fits no title, so at the second
  // one all three are back. That t0 was left out must not be taken for t0 having been played.
  for (const lost of ["t0", ""]) {
    const titles = makeTitles(3).map((title) => ({ ...title, disliked: title.id === lost }));
    const { host, page, player } = start({ titles, playlists });
    const end = page.followExit();
    await page.restoreQueue();
    queues.push(player.getState().queue);
    end();
    player.dispose();
    host.remove();
  }
  expect(queues).toEqual([["t1", "t2"], recordIds]);
});

test("ratings show at once, reach the library in their order, and go back when it refuses", async () => {
  const { host, library, page, player } = start();
  const [title] = library.titles;
  if (!title) throw new Error("No titles");
  const stages: number[] = [];
  // Each click goes one stage on: favourite counts 1, top favourite 2, and the third click goes
  // back to 0. Nothing is awaited, so `rated` has to know the stage before the library answers.
  for (let click = 0; click < 3; click++) {
    page.rateMusicRecord1500(title, "favourite");
    const { favourite, topFavourite110 } = page.rated(title);
    stages.push(Number(favourite) + Number(topFavourite110));
  }
  expect(stages).toEqual([1, 2, 0]);
  const sent = () => host.asked.filter(({ action }) => action === "update").map(({ fields }) => fields);
  await waitUntil(() => sent().length === 3);
  expect(sent().map(({ favouriteStage110 }) => favouriteStage110)).toEqual([1, 2, 0]);

  player.setQueue(["t1", "t0", "t2", "t0"]);
  page.rateMusicRecord1500(title, "dislike");
  await waitUntil(() => player.getState().queue.length === 2);
  // A dislike takes both places of t0 out of the queue.
  expect(player.getState().queue).toEqual(["t1", "t2"]);

  host.answers.update = () => {
    throw failure("io");
  };
  const known = page.recordOf("t0");
  if (!known) throw new Error("Not known");
  page.rateMusicRecord1500(known, "favourite");
  // The favourite lifts the dislike at once. When the library refuses, both have to go back, so t0
  // is disliked again below.
  expect(page.rated(known)).toMatchObject({ favourite: true, disliked: false });
  await waitUntil(() => page.state.get().errorNotice);
  await waitUntil(() => !page.rated(known).favourite);
  expect(page.rated(known).disliked).toBe(true);
});

test("one wish at a time is counted for a title", async () => {
  const { host, library, page } = start();
  let count = 0;
  host.answers.wishes120 = (fields) => {
    // Only an added wish counts; any other operation gets an empty list.
    if (fields.operation !== "add") return { entries: [], total: 0 };
    count += 1;
    return { id: fields.id, count };
  };
  const [title] = library.titles;
  if (!title) throw new Error("No titles");
  // The second wish comes while the first is under way, and must not count again.
  await Promise.all([page.wishMusicRecord120(title), page.wishMusicRecord120(title)]);
  expect(page.state.get()).toMatchObject({ wishStatus: "Titel 0 · Plattenwünsche 1", countedWishes: 1 });
  expect(page.state.get().wishCounts.get("t0")).toBe(1);
  host.answers.wishes120 = () => {
    throw failure("io");
  };
  await page.wishMusicRecord120(title);
  expect(page.state.get()).toMatchObject({ wishStatus: page.text("requestError"), wishFailed: true });
  // A failed wish leaves the count as it was.
  expect(page.state.get().wishCounts.get("t0")).toBe(1);
});

test("the list of the last time stands there until the library is ready, and then changes without a gap", async () => {
  const { library, page: before } = start({ titles: makeTitles(100) });
  const end = before.followBrowsing();
  await loaded();
  await waitUntil(() => readLastList(before.musicQueryArguments1500()) !== undefined);
  // A search is the last thing this page shows, but the next start begins with the whole list, so
  // the search must not take its place in the store.
  before.browse({ query: "Titel 9" });
  await loaded();
  end();

  // Makes a second page as a new start would, with the same player and what lies in the store.
  const again = () => createMusicPage({ player: current.player, language: () => "de", collection: () => [] });
  const page = again();
  // Collects every length that the list has at a change of state. A moment without rows would add
  // 0.
  const lengths = new Set<number>();
  page.state.subscribe(() => lengths.add(page.state.get().records.length));
  const endAgain = page.followBrowsing();
  page.state.set({ visible: true });
  expect(page.state.get()).toMatchObject({
    isLastList: true,
    total: 100,
    records: library.titles.slice(0, 60),
  });
  library.titles = library.titles.slice(1);
  page.state.set({ status: testStatus() });
  await waitUntil(() => page.state.get().total === 99);
  // Now the rows are the library's own, t1 to t60, and still 60 of them.
  expect(page.state.get()).toMatchObject({ isLastList: false, records: library.titles.slice(0, 60) });
  expect([...lengths]).toEqual([60]);
  endAgain();

  // Whoever asks for something else meanwhile waits for the library.
  const other = again();
  // The stored rows belong to another question, so they go at once and nothing stands in for them.
  other.browse({ view: "favourites" });
  expect(other.state.get()).toMatchObject({ isLastList: false, records: [], total: 0 });
});

test("a search before the library is ready is answered once it is", async () => {
  const { library, page } = start({ titles: makeTitles(100) });
  // Without a status the library doesn't count as ready, so the search can't be answered yet.
  page.state.set({ status: undefined, searchField: "Titel 42" });
  const end = page.followBrowsing();
  // Comes to an end without an answer. The text has to be remembered until the status arrives
  // below.
  await page.searchMusic1500();
  page.state.set({ status: testStatus() });
  await waitUntil(() => page.state.get().total === 1);
  expect(page.state.get().records).toEqual([library.titles[42]]);
  end();
});

test("of a list in pages only the first one stands there at the next start", async () => {
  const { page } = start({ titles: makeTitles(500) });
  const end = page.followBrowsing();
  page.setListPreferences({ mode: "pages" });
  await loaded();
  await waitUntil(() => readLastList(page.musicQueryArguments1500()) !== undefined);
  // The rows from t200 on must not replace the stored first page, or the next start would begin in
  // the middle.
  page.goToOffset(200);
  await loaded();
  end();
  const next = createMusicPage({ player: current.player, language: () => "de", collection: () => [] });
  expect(next.state.get().records[0]?.id).toBe("t0");
});
