import { afterEach, expect, test } from "vitest";
import type { CatalogRow } from "../../exchange/catalogue-kinds";
import { createPageStore } from "./page-store";
import { createStateDatabase } from "./state-database";
import { createDatabase, settled } from "./storage";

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
const release = (id: number) => ({ id, formats: [{ name: "CD" }], tracklist: [] });

test("a save can switch the catalogue off and on, and bring a new one", async () => {
  let missing = true;
  const store = createPageStore({
    state: createStateDatabase(name),
    readShippedText: async () =>
      missing ? Promise.reject(new Error("missing")) : JSON.stringify([row("shipped")]),
  });
  const titles = async () => (await store.loadDiscogsCatalog()).map(({ Title }) => Title);
  const keys = () =>
    createDatabase({ name, version: 1, store: "state" }).read((entries) => settled(entries.getAllKeys()));

  await expect(titles()).rejects.toThrow("Discogs-Katalog fehlt");
  missing = false;
  expect(await titles()).toEqual(["shipped"]);

  const gallery = { ...release(12), kf_gallery: ["inside"] };
  await store.saveCollection([], { catalog: [row("own")], releaseDetails: { 3: release(3), 12: gallery } });
  expect(await titles()).toEqual(["own"]);
  expect(await store.readPageStoreKey("details")).toEqual({ 3: release(3), 12: gallery });
  expect(await store.readPageStoreKey("release-display1210:12")).toEqual(release(12));
  expect(await store.readPageStoreKey("release-gallery1210:12")).toEqual(["inside"]);

  await store.saveCollection([], { releaseDetails: { 3: release(3) } });
  expect((await keys()).filter((key) => String(key).startsWith("release-"))).toEqual([
    "release-display-index1210",
    "release-display1210:3",
  ]);

  await store.saveCollection([], { clearCatalog: true });
  expect([await titles(), await store.readPageStoreKey("catalogEnabled")]).toEqual([[], false]);
  await store.saveCollection([], { restoreCatalog: true });
  expect([await titles(), await store.readPageStoreKey("catalogEnabled")]).toEqual([["shipped"], true]);
  expect(await keys()).toEqual(["catalogEnabled", "collection", expect.stringMatching("record-list:")]);
  expect((await store.readCollectionRevision()).revision).toBe(4);
});
