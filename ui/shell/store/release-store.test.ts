/*
 * Saves catalogues and releases through the page store, then checks both what the store gives back
 * and which entries lie in the database. The shipped files are played by a `readShippedText` whose
 * answers a test can change midway. Within a test the steps build on each other: caches, revision
 * and entries carry over from one save to the next. The database is deleted after each test.
 */
import { afterEach, expect, test } from "vitest";
import type { CatalogRow } from "../../../records/catalogue-kinds";
import { createDatabase, settled } from "../base/storage";
import { createPageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "release-store-test";
afterEach(async () => {
  await settled(indexedDB.deleteDatabase(name));
});

const row = (title: string): CatalogRow => ({
  Artist: "",
  Title: title,
  Format: "CD",
  release_id: 3,
  tracks: [],
});
/**
 * The format isn't decoration: a release with an empty `formats` list is refused when it is
 * loaded.
 */
const release = (id: number) => ({ id, formats: [{ name: "CD" }], tracklist: [] });

test("a save can switch the catalogue off and on, and bring a new one", async () => {
  let missing = true;
  const store = createPageStore({
    state: createStateDatabase(name),
    readShippedText: async () =>
      missing ? Promise.reject(new Error("missing")) : JSON.stringify([row("shipped")]),
  });
  const titles = async () => (await store.loadDiscogsCatalog()).map(({ Title }) => Title);
  // Lists the raw keys past the page store, in ascending order, so leftover entries show up as
  // well.
  const keys = () =>
    createDatabase({ name, version: 1, store: "state" }).read((entries) => settled(entries.getAllKeys()));

  await expect(titles()).rejects.toThrow("Discogs-Katalog fehlt");
  missing = false;
  // The failed reading before was not remembered, so the same store now finds the file.
  expect(await titles()).toEqual(["shipped"]);

  const gallery = { ...release(12), kf_gallery: ["inside"] };
  await store.saveCollection([], { catalog: [row("own")], releaseDetails: { 3: release(3), 12: gallery } });
  expect(await titles()).toEqual(["own"]);
  // The whole map keeps the release as given, while its single entry goes without the gallery,
  // which has a key of its own.
  expect(await store.readPageStoreKey("details")).toEqual({ 3: release(3), 12: gallery });
  expect(await store.readPageStoreKey("release-display1210:12")).toEqual(release(12));
  expect(await store.readPageStoreKey("release-gallery1210:12")).toEqual(["inside"]);

  await store.saveCollection([], { releaseDetails: { 3: release(3), 12: release(12) } });
  // The old entries are removed by prefix before the new ones are written; otherwise the gallery
  // would outlive the release data it came with.
  expect(await store.readPageStoreKey("release-gallery1210:12")).toBeUndefined();
  await store.saveCollection([], { releaseDetails: { 3: release(3) } });
  expect((await keys()).filter((key) => String(key).startsWith("release-"))).toEqual([
    "release-display-index1210",
    "release-display1210:3",
  ]);

  await store.saveCollection([], { clearCatalog: true });
  expect([await titles(), await store.readPageStoreKey("catalogEnabled")]).toEqual([[], false]);
  await store.saveCollection([], { restoreCatalog: true });
  // Catalogue "own" is gone for good: switching on again leads back to the shipped file.
  expect([await titles(), await store.readPageStoreKey("catalogEnabled")]).toEqual([["shipped"], true]);
  expect(await keys()).toEqual(["catalogEnabled", "collection", expect.stringMatching("record-list:")]);
  // One for each of the five saves above, including those that only touch the catalogue.
  expect((await store.readCollectionRevision()).revision).toBe(5);
});

test("a release is read by itself, from the whole map, or from what comes with the program", async () => {
  const shipped: Record<string, unknown> = {};
  // Shared with the store, so the test can change entries behind its back.
  const state = createStateDatabase(name);
  const put = (key: string, value: unknown) => state.write((entries) => entries.put(key, value), "");
  const store = createPageStore({
    state,
    // `JSON.stringify` gives undefined for an unknown path, which turns into a rejection like that
    // of a missing file.
    readShippedText: async (path) => JSON.stringify(shipped[path]) ?? Promise.reject(new Error(path)),
  });
  const missing = "Diese Discogs-Ausgabe ist noch nicht hinterlegt";
  for (const id of [0, 2.5]) {
    await expect(store.loadRelease(id)).rejects.toThrow("Ungültige Discogs-Nummer");
  }
  await expect(store.loadRelease(3)).rejects.toThrow(missing);
  shipped["data/releases/3.json"] = release(3);
  expect(await store.loadRelease(3)).toEqual(release(3));

  const gallery = { ...release(12), kf_gallery: ["inside"] };
  await store.saveCollection([], { releaseDetails: { 4: release(4), 12: gallery } });
  // Display entry and gallery are read separately and joined again.
  expect(await store.loadRelease(12)).toEqual(gallery);
  // Release 3 was loaded a moment ago and its file is still there. Once an index exists, here with
  // 4 and 12, a number outside it counts as not stored and the shipped file isn't asked.
  await expect(store.loadRelease(3)).rejects.toThrow(missing);

  // The whole map helps out when a single entry is lost.
  await state.write(async (entries) => entries.delete("release-display1210:4"), "");
  expect(await store.loadRelease(4)).toEqual(release(4));
  // Release 4 is remembered by now, and writing past the store doesn't empty its caches.
  store.resetCatalogCaches();
  await put("release-display1210:4", { ...release(4), formats: [] });
  // The entry has the right id, so it is used and fails validation; the intact copy in the whole
  // map doesn't step in.
  await expect(store.loadRelease(4)).rejects.toThrow("Ungültige Discogs-Ausgabe");
  await put("release-display1210:4", release(4));
  expect(await store.loadRelease(4)).toEqual(release(4));

  await store.saveCollection([], { clearCatalog: true });
  // The switch is read at each call ahead of the cache, so even a remembered release would be
  // refused.
  await expect(store.loadRelease(4)).rejects.toThrow("Discogs-Katalog wurde geleert");
});
