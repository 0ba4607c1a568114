import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { medium } from "../../../records/testing/media";
import { createDatabase, settled } from "../base/storage";
import { createPageStore, type PageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "page-store-test";
const CHANGED = "Daten haben sich geändert. Bitte Vorschau neu laden.";

let shipped: Record<string, unknown>;
let store: PageStore;
beforeEach(() => {
  shipped = { "data/collection.json": [], "data/discogs-index.json": [] };
  store = openStore();
});
afterEach(async () => {
  await settled(indexedDB.deleteDatabase(name));
});

/** What a page does that starts anew. */
function openStore(): PageStore {
  return createPageStore({
    state: createStateDatabase(name),
    async readShippedText(path) {
      if (!(path in shipped)) throw new Error(`${path} is missing`);
      return JSON.stringify(shipped[path]);
    },
  });
}

/** Writes as another version of the program would, past all checks. */
function writeValue(key: string, value: unknown): Promise<void> {
  return createDatabase({ name, version: 1, store: "state" }).write(
    (entries) => void entries.put(value, key),
  );
}

const photo = (letter: string) => `data:image/jpeg;base64,${letter.repeat(40_000)}`;

test("what was saved is there after a restart, with all photos", async () => {
  const start = await store.loadCollection();
  expect([start, await store.readCollectionRevision()]).toEqual([
    [],
    { revision: 0, backedUpRevision: 0, lastBackupAt: null, dirty: false },
  ]);

  const track = { title: "Clip", position: "1", duration: "", cover: photo("C"), cover_back: "" };
  const first = medium("1", { cover: photo("A"), cover_back: photo("B") });
  const second = medium("2", { kind: "VC", cover: photo("A"), tracks: [track] });
  let items = await store.saveCollection([first, second], { replaces: start });
  expect(await openStore().loadCollection()).toEqual([first, second]);

  const renamed = { ...first, title: "Später", cover: photo("D") };
  items = await store.saveCollection([renamed, second], { replaces: items });
  items = await store.saveCollection([second], { replaces: items });
  const added = medium("3", { cover: photo("E") });
  await store.saveCollection([second, added], { replaces: items });

  const restarted = openStore();
  expect(await restarted.loadCollection()).toEqual([second, added]);
  expect((await restarted.readCollectionRevision()).revision).toBe(4);
});

test("an earlier program finds everything in one value each, and this one can go on", async () => {
  const row = { Artist: "", Title: "", Format: "CD", tracks: [] };
  const catalog = Array.from({ length: 101 }, (_, place) => ({ ...row, release_id: place + 1 }));
  const items = await store.saveCollection([medium("1"), medium("2")], { catalog });
  const snapshot = { records: {} };
  const base = [JSON.stringify({ snapshot }).padEnd(300_000), " "];
  await createStateDatabase(name).write(async (entries) => {
    await entries.putLarge("cloud-sync-base:default", base);
    await entries.putLarge("cloud-sync-base:incomplete", base);
    entries.delete("cloud-sync-base:incomplete#1");
  }, "");
  await store.writeEarlierForm();

  const stored = await createDatabase({ name, version: 1, store: "state" }).read((entries) =>
    Promise.all([settled(entries.getAllKeys()), settled(entries.getAll())]),
  );
  expect(stored).toEqual([
    ["catalog", "cloud-sync-base:default", "collection"],
    [catalog, snapshot, expect.objectContaining({ initialized: true, items, revision: 1 })],
  ]);

  const more = await store.saveCollection([...items, medium("3")], { replaces: items });
  expect(await openStore().loadCollection()).toEqual(more);
});

test("the revision rises with each change, and a backup is noted for the one that it holds", async () => {
  let items = await store.saveCollection([medium("1")]);
  items = await store.saveCollection([medium("1", { title: "Neu" })], { replaces: items });
  const sameContent = items.map((record) => ({ ...record }));
  items = await store.saveCollection(sameContent, { replaces: items });
  expect((await store.readCollectionRevision()).revision).toBe(2);

  expect(await store.markBackedUp(1)).toMatchObject({ revision: 2, backedUpRevision: 1, dirty: true });
  expect(await store.markBackedUp(2)).toMatchObject({ backedUpRevision: 2, dirty: false });
  expect(await store.markBackedUp(0)).toMatchObject({
    backedUpRevision: 2,
    lastBackupAt: expect.any(String),
  });
  for (const revision of [3, -1, 0.5]) {
    await expect(store.markBackedUp(revision)).rejects.toThrow("Ungültiger Sicherungsstand");
  }

  await store.saveCollection(items, { replaces: items, clearCatalog: true });
  expect(await openStore().readCollectionRevision()).toMatchObject({ revision: 3, backedUpRevision: 2 });
});

test("a page that couldn't read its collection never replaces it", async () => {
  const damaged = { initialized: true, items: [medium("1"), medium("2", { artist: "" })], revision: 7 };
  await writeValue("collection", damaged);
  await expect(store.loadCollection()).rejects.toThrow("Interpret fehlt");
  await expect(store.saveCollection([medium("3")], { replaces: [] })).rejects.toThrow(CHANGED);
  await expect(store.saveCollection([medium("3")], { onlyIfEmpty: true })).rejects.toMatchObject({
    code: "not-empty",
  });
  expect(await openStore().readPageStoreKey("collection")).toEqual(damaged);

  // Whatever repairs it, the list of a failed start is still none that it came from.
  await writeValue("collection", { ...damaged, items: [medium("1")] });
  expect(await store.loadCollection()).toHaveLength(1);
  await expect(store.saveCollection([medium("3")], { replaces: [] })).rejects.toThrow(CHANGED);
});

test("a change that another operation stored in the meantime isn't lost", async () => {
  const items = await store.saveCollection([medium("1")]);
  const other = openStore();
  const theirs = await other.saveCollection([medium("1"), medium("2")], {
    replaces: await other.loadCollection(),
  });
  await expect(store.saveCollection([medium("1", { title: "Neu" })], { replaces: items })).rejects.toThrow(
    CHANGED,
  );
  expect(await store.loadCollection()).toEqual(theirs);
});

test("a failed save leaves everything as it was", async () => {
  const items = await store.saveCollection([medium("1", { cover: photo("A") })]);
  const unstorable = { Artist: () => "" } as never;
  const releaseDetails = { 3: { id: 3, formats: [{ name: "CD" }], tracklist: [], images: [], unstorable } };
  await expect(
    store.saveCollection([medium("2", { cover: photo("B") })], { replaces: items, releaseDetails }),
  ).rejects.toThrow("Speichern abgebrochen");
  expect(await store.loadCollection()).toEqual(items);

  const next = await store.saveCollection([...items, medium("2")], { replaces: items });
  expect(await openStore().loadCollection()).toEqual(next);
});

test("media that share a place are marked when they are stored", async () => {
  const stale = medium("3", { position: "3", location_conflict: true });
  const items = await store.saveCollection([medium("1"), medium("2", { position: "1" }), stale]);
  expect(items.map((record) => record.location_conflict)).toEqual([true, true, false]);
});

test("records of the time before conditions get theirs once, and the old collection is kept", async () => {
  const { quality: _, ...old } = medium("1");
  const before = { initialized: true, items: [old, medium("2", { quality: "M" })], backedUpRevision: 1 };
  await writeValue("collection", before);

  const items = await store.loadCollection();
  expect(items.map((record) => record.quality)).toEqual(["VG+", "M"]);
  expect(await store.readCollectionRevision()).toMatchObject({ revision: 2, backedUpRevision: 1 });
  const reads = vi.spyOn(IDBObjectStore.prototype, "get");
  await openStore().loadCollection();
  // With many photos that alone takes seconds.
  expect(reads).not.toHaveBeenCalledWith("quality1020-original");
  reads.mockRestore();
  expect(await store.readCollectionRevision()).toMatchObject({ revision: 2 });
  expect(await store.readPageStoreKey("quality1020-original")).toEqual({
    format: "KlangfachPreQuality1020",
    createdAt: expect.any(String),
    collection: before,
  });
});

test("a new store takes the shipped collection, or stays empty when there is a fault", async () => {
  delete shipped["data/collection.json"];
  await expect(store.loadCollection()).rejects.toThrow("Startbestand fehlt");
  shipped["data/collection.json"] = [medium("1"), medium("1")];
  await expect(store.loadCollection()).rejects.toThrow("Doppelte interne Kennung");
  expect(await store.readPageStoreKey("collection")).toBeUndefined();

  shipped["data/collection.json"] = [medium("1")];
  const [first, second] = await Promise.all([store.loadCollection(), openStore().loadCollection()]);
  expect([first, second]).toEqual([[medium("1")], [medium("1")]]);
  expect(await store.readCollectionRevision()).toMatchObject({ revision: 0, dirty: false });
});

test("a shipped correction is applied once", async () => {
  const digest = "0f".repeat(32);
  const imported = [1, 2, 3].map((row) =>
    medium(String(row), { source: "Liste.xlsx", source_sheet: "CD", source_row: row }),
  );
  const identities = imported.map(
    ({ id, kind, artist, title, shelf, position, source, source_sheet, source_row }) => ({
      id,
      kind,
      artist,
      title,
      shelf,
      position,
      source,
      source_sheet,
      source_row,
    }),
  );
  const sourceProof = {
    source: "Liste.xlsx",
    priorCollectionSha256: digest,
    workbooks: [{ file: "Liste.xlsx", sha256: digest }],
    minimumMatches: 3,
    anchors: identities,
  };
  const fields = [{ id: "1", identity: identities[0], key: "year", before: "", after: "1987" }];
  shipped["data/excel-corrections.json"] = {
    format: "KlangfachExcelCorrections",
    version: 1,
    patches: [{ id: "patch", sourceProof, fields, additions: [] }],
  };
  await store.saveCollection(imported);

  const items = await store.loadCollection();
  expect([items[0]?.year, (await store.readCollectionRevision()).revision]).toEqual(["1987", 2]);
  await store.saveCollection(imported, { replaces: items });
  expect((await openStore().loadCollection())[0]?.year).toBe("");
  expect(await store.readPageStoreKey("excel-correction-snapshot:patch")).toMatchObject({
    collection: { items: imported, revision: 1 },
  });
});

test("a collection that can't be written now can be read, and a shipped one that is no list is refused", async () => {
  shipped["data/collection.json"] = {};
  await expect(store.loadCollection()).rejects.toThrow("Ungültiger Datenbestand");

  const record = medium("1");
  await store.saveCollection([record]);
  const state = createStateDatabase(name);
  const write = () => Promise.reject(new Error("The folder is read-only"));
  expect(await createPageStore({ state: { ...state, write } }).loadCollection()).toEqual([record]);
});
