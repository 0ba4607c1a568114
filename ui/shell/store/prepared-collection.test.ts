/*
 * Starts the page root over a page store whose build brings a collection along, and follows that
 * collection from the shipped text into the database. Before each test a source store writes two
 * albums, turns them into a backup text and is deleted again, so the tests begin with an empty
 * database. Within a test, a further start works on the same database and stands for the next
 * visit. What one start leaves behind, the seed entry above all, decides what the next one does.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { normalizePreferences } from "../../../records/settings/preferences";
import { medium } from "../../../records/testing/media";
import { settled } from "../base/storage";
import { PREFERENCES_KEY, readPreferences } from "../preferences/stored-preferences";
import { startTestRoot, type TestRoot } from "../root/testing/start-root";
import { buildBackup } from "./build-backup";
import { createPageStore } from "./page-store";
import { type PrivateStartup1501, readPrivateStartup1501 } from "./prepared-collection";
import { createStateDatabase } from "./state-database";

const name = "prepared-collection-test";
/**
 * The count has to equal the length of `media`, or the file is refused as incomplete.
 */
const startup = { id: "shelf-1", url: "data/prepared.json", albumCount: 2 };
const media = [medium("1", { title: "Kreise" }), medium("2", { kind: "VC" })];
const preferences = normalizePreferences({ theme: "black", counterMC: true });

/**
 * Looked up when the file is asked for, not when a start is set up, so a test can swap the text
 * between two starts.
 */
let prepared: string;
let programs: TestRoot[];
beforeEach(async () => {
  programs = [];
  localStorage.clear();
  const source = createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
  // Catalogue and release details are given although empty, because installing refuses a backup
  // that lacks either.
  await source.saveCollection(media, { catalog: [], restoreCatalog: true, releaseDetails: {} });
  prepared = JSON.stringify(await buildBackup(source, await source.loadCollection(), preferences));
  // IndexedDB holds back a deletion while a connection is open, so this one is closed first.
  (await source.openPageStore()).close();
  await settled(indexedDB.deleteDatabase(name));
});
afterEach(async () => {
  for (const program of programs) program.stop();
  localStorage.clear();
  await settled(indexedDB.deleteDatabase(name));
});

async function start(given: PrivateStartup1501 | undefined = startup) {
  const readShippedText = vi.fn(async (path: string) => (path === startup.url ? prepared : "[]"));
  const store = createPageStore({ state: createStateDatabase(name), readShippedText, startup: given });
  const program = await startTestRoot({ store });
  programs.push(program);
  await expect.poll(() => program.root.state.get().backupStatus).toBeDefined();
  // Each start has its own mock, so this tells whether this very start asked for the file.
  const isFetched = () => readShippedText.mock.calls.some(([path]) => path === startup.url);
  return { ...program, store, isFetched, state: program.root.state.get };
}

/**
 * Gives back a function, so that `expect.poll` can read the entry again until it fits.
 */
const seedOf =
  ({ store }: Awaited<ReturnType<typeof start>>) =>
  () =>
    store.readPageStoreKey("private-collection-seed:shelf-1");

test("a prepared collection becomes the owner's once, with its preferences", async () => {
  const first = await start();
  expect(first.state().items).toEqual(media);
  expect(first.state().backupStatus).toMatchObject({ revision: 0, dirty: false });
  await expect.poll(seedOf(first)).toMatchObject({ preferencesPending: false, albumCount: 2 });
  expect(first.state().preferences).toEqual(preferences);
  first.root.savePreference("counterTB", true);
  expect(readPreferences()).toEqual({ ...preferences, counterTB: true });

  // The emptied collection is still a stored one and the seed remains, so the next start returns
  // before it fetches anything.
  await first.store.saveCollection([], { replaces: first.state().items });
  const second = await start();
  expect([second.state().items, second.isFetched()]).toEqual([[], false]);

  await second.root.openPreparedCollectionRestore();
  expect(second.state().confirmation).toMatchObject({ type: "restore", restore: { plan: { items: media } } });
});

test("preferences that couldn't be stored are taken over at the next start", async () => {
  // The seed lives in IndexedDB and the preferences in localStorage, so a failing `setItem` stops
  // only the latter.
  const write = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("No room");
  });
  const first = await start();
  await expect.poll(() => first.state().errorText).toContain("Seine Starteinstellungen");
  expect(first.state().items).toEqual(media);
  write.mockRestore();
  expect(localStorage.getItem(PREFERENCES_KEY)).toBeNull();

  const second = await start();
  await expect.poll(seedOf(second)).toMatchObject({ preferencesPending: false });
  // The preferences come out of the pending seed this time; the file isn't fetched again.
  expect([readPreferences(), second.isFetched()]).toEqual([preferences, false]);
});

test("a prepared collection that isn't whole is never installed, and nothing can be saved in its place", async () => {
  const whole = prepared;
  // Leaves one album where the start script promises two.
  prepared = JSON.stringify({ ...JSON.parse(whole), albums: media.slice(1) });
  const first = await start();
  expect(first.state().startFailure).toBe("Der vorbereitete Bestand ist unvollständig.");
  await expect(first.root.saveCollectionItems(media)).rejects.toThrow("unvollständig");
  prepared = whole;
  // The failed start wrote neither seed nor collection, so the whole file is installed now.
  expect((await start()).state().items).toEqual(media);
});

test.each([
  ["the exact form", startup, startup],
  ["a public build", null, undefined],
  ["another field", { ...startup, more: 1 }, undefined],
  ["no media", { ...startup, albumCount: 0 }, undefined],
  ["a file elsewhere", { ...startup, url: "../prepared.json" }, undefined],
  ["a computed field", Object.defineProperty({ ...startup }, "id", { get: () => "shelf-1" }), undefined],
])("the start script may name a prepared collection: %s", (_, value, expected) => {
  expect(readPrivateStartup1501({ __KF_PRIVATE_STARTUP_1501__: value })).toEqual(expected);
});
