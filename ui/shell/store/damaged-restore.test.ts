/** A backup is needed most when the stored collection can't be read any more. */
import { afterEach, expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import { normalizePreferences } from "../../../records/settings/preferences";
import { medium } from "../../../records/testing/media";
import { createDatabase, findKeys, settled } from "../base/storage";
import { createPageStore } from "./page-store";
import { applyRestore, previewRestore } from "./restore";
import { createStateDatabase } from "./state-database";

const name = "damaged-restore-test";
const preferences = normalizePreferences({});
/**
 * Records 2 and 3 share a kind that 1 and 4 don't have, so a restore limited to one kind replaces
 * some records and must leave others.
 */
const media = [medium("1"), medium("2", { kind: "VC" }), medium("3", { kind: "VC" }), medium("4")];
const backup = { format: "Klangfach", schemaVersion: 1, albums: [medium("1", { title: "Früher" })] };

/**
 * Reaches the same entries as the page store but past its checks, so a test can break single
 * entries and compare raw values.
 */
const database = createDatabase({ name, version: 1, store: "state" });
afterEach(async () => {
  await settled(indexedDB.deleteDatabase(name));
});

/**
 * Each call builds a new store on the same database, as a new start of the program would, so what
 * a test then reads has to come from what is stored.
 */
function openStore() {
  return createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
}

async function put(key: string, value: unknown): Promise<void> {
  await database.write((entries) => void entries.put(value, key));
}

/** Deletes the first entry of a kind, as a lost file does. */
async function lose(prefix: string): Promise<void> {
  await database.write(async (entries) => {
    const [key = ""] = await findKeys(entries, prefix);
    entries.delete(key);
  });
}

function readAll(): Promise<Map<string, unknown>> {
  // One transaction reads all the entries, so the map shows them as they were at one moment and
  // two such maps can be compared.
  return database.read(async (entries) => {
    const keys = await findKeys(entries, "");
    return new Map(
      await Promise.all(keys.map(async (key) => [key, await settled(entries.get(key))] as const)),
    );
  });
}

const ids = (items: readonly MediaRecord[]) => items.map(({ id }) => id).sort();
/**
 * Puts the records into the collection entry itself instead of a reference to a record list, which
 * lets a test store records that a normal save might refuse.
 */
const inline = (items: unknown) => ({ initialized: true, items, revision: 1 });

// The last value is what the preview must still find. It is a count for the lost block, because
// the block's key decides which record goes with it: one of four is lost, three are left. Broken
// details leave all four records readable, yet the state still counts as damaged, since findDamage
// also validates the catalogue and the details.
test.each<[string, () => Promise<void>, string[] | number]>([
  ["a block of its records is lost", () => lose("record-block:"), 3],
  ["the list of its records is lost", () => lose("record-list:"), ["1", "2", "3", "4"]],
  [
    "a record fails its check",
    () => put("collection", inline([...media, { id: "5" }])),
    ["1", "2", "3", "4"],
  ],
  ["two records have one id", () => put("collection", inline([media[0], media[0]])), ["1"]],
  ["all of it reads as nothing", () => put("collection", null), []],
  ["its Discogs releases are no releases", () => put("details", { 3: {} }), ["1", "2", "3", "4"]],
])("a backup can be restored when %s", async (_, damage, left) => {
  await openStore().saveCollection(media);
  await damage();
  // Taken after the damage and before any store looks at it, so it is the measure for both later
  // comparisons.
  const stored = await readAll();

  // Looking at it changes nothing, and nothing else replaces it.
  const store = openStore();
  const preview = await previewRestore(store, backup, undefined, preferences);
  // This save claims to replace an empty collection. If it went through, it would overwrite what
  // can still be rescued.
  await expect(openStore().saveCollection([medium("5")], { replaces: [] })).rejects.toThrow();
  expect(await readAll()).toEqual(stored);
  const rest = ids(preview.before.albums);
  expect(typeof left === "number" ? rest.length : rest).toEqual(left);

  await applyRestore(store, preview, preferences, () => true);
  expect(await openStore().loadCollection()).toEqual(backup.albums);
  // The id of the safety copy also ends the key of the damaged state, so one id leads to both the
  // readable rest and the raw values.
  const [copy] = await openStore().listSafetyCopies();
  expect(ids((await openStore().readSafetyCopy(copy?.id ?? "")).albums)).toEqual(rest);
  const kept = await readAll();
  const { state } = kept.get(`damaged-state:${copy?.id}`) as {
    state: { collection: unknown; details: unknown };
  };
  expect([state.collection, state.details]).toEqual([stored.get("collection"), stored.get("details")]);
  // The damaged state keeps the collection entry as it was, and that entry may only refer to its
  // records by key. Tidying up these lists and blocks after the restore would leave it pointing at
  // nothing.
  for (const [key, value] of stored) if (key.startsWith("record-")) expect(kept.get(key)).toEqual(value);
});

test("of media whose former versions lie in copies, the last ones are left", async () => {
  const store = openStore();
  await store.saveCollection(media);
  // Each round restores the untitled media, which puts the collection of the round before into a
  // safety copy, and then saves a new title. At the end "Eins" and "Zwei" lie in copies and "Drei"
  // is current.
  for (const title of ["Eins", "Zwei", "Drei"]) {
    const restore = await previewRestore(store, { ...backup, albums: media }, undefined, preferences);
    const { items: replaces } = await applyRestore(store, restore, preferences, () => true);
    await store.saveCollection(
      media.map((record) => ({ ...record, title })),
      { replaces },
    );
  }
  await database.write(async (entries) => {
    const { items } = await settled(entries.get("collection"));
    // Only the current list goes. The blocks of all versions are still there, so the rescue has to
    // tell the current ones from those that belong to copies.
    entries.delete(items.recordList);
  });
  const { before } = await previewRestore(openStore(), undefined, undefined, preferences);
  expect(before.albums.map(({ title }) => title)).toEqual(media.map(() => "Drei"));
});

test("what is left of a damaged collection can go on without a backup, or beside one of other kinds", async () => {
  await openStore().saveCollection(media);
  await put("collection", inline([...media, { id: "5" }]));
  const store = openStore();
  // Both previews start from the same damaged state. Applying the first one changes that state, so
  // the second is out of date and must be refused.
  const rest = await previewRestore(store, undefined, undefined, preferences);
  const films = await previewRestore(store, backup, ["CD"], preferences);
  await applyRestore(store, rest, preferences, () => true);
  expect(await openStore().loadCollection()).toEqual(media);
  await expect(applyRestore(store, films, preferences, () => true)).rejects.toThrow(
    "Daten haben sich geändert",
  );
  // Record 1 comes from the backup, 2 and 3 stay because their kind isn't restored, and 4 goes
  // because the backup doesn't have it. The invalid record 5 doesn't return.
  expect(ids(films.plan.items)).toEqual(["1", "2", "3"]);
});
