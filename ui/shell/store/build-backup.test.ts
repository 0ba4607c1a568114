/*
 * Checks the way from a stored collection to a backup document and on to the text of its file, and
 * what makes each step refuse. The tests save records in a page store and hand the saved items to
 * buildBackup, which compares them with the stored ones. All stores use one database name, so the
 * database is deleted after each test.
 */
import { afterEach, expect, test } from "vitest";
import type { KlangfachBackup } from "../../../documents/backup-document";
import { medium } from "../../../records/testing/media";
import { joinText } from "../../../shared/long-text";
import { settled } from "../base/storage";
import { buildBackup, writeBackupText } from "./build-backup";
import { checkBackupText } from "./check-backup";
import { createPageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "build-backup-test";
afterEach(async () => {
  await settled(indexedDB.deleteDatabase(name));
});

const release = (id: number) => ({ id, formats: [{ name: "CD" }], tracklist: [] });

test("a backup holds the releases that come with the program until there are others", async () => {
  const shipped: Record<string, unknown> = {
    "data/discogs-index.json": [],
    "data/release-ids.json": [3, 12],
  };
  const store = createPageStore({
    state: createStateDatabase(name),
    // JSON.stringify gives undefined for a path that isn't in the object, and the promise then
    // rejects. Entries added to the object later are found by the next read.
    readShippedText: async (path) => JSON.stringify(shipped[path]) ?? Promise.reject(new Error(path)),
  });
  let items = await store.saveCollection([medium("1", { discogs_id: 99 })]);
  // Looks at the items at the time of the call, so each later save has to assign its result to
  // that variable, or buildBackup reports changed data.
  const releases = async () => Object.keys((await buildBackup(store, items, {})).releaseDetails ?? {});

  await expect(releases()).rejects.toThrow("Diese Discogs-Ausgabe ist noch nicht hinterlegt");
  for (const id of [3, 12]) shipped[`data/releases/${id}.json`] = release(id);
  expect(await releases()).toEqual(["3", "12"]);

  items = await store.saveCollection(items, { replaces: items, releaseDetails: { 4: release(4) } });
  expect(await releases()).toEqual(["4"]);
  // Clearing leaves no releases at all; the shipped 3 and 12 don't come back.
  items = await store.saveCollection(items, { replaces: items, clearCatalog: true });
  expect(await releases()).toEqual([]);

  // Somebody saves while the catalogue is being read.
  const { loadDiscogsCatalog } = store;
  // buildBackup compares the stored records before and after it reads the catalogue. This save
  // falls in between, so the second comparison fails.
  store.loadDiscogsCatalog = async () => {
    await store.saveCollection([], { replaces: items });
    return loadDiscogsCatalog();
  };
  await expect(releases()).rejects.toThrow("Daten haben sich während der Sicherung geändert.");
});

test("a collection that no file can hold is told so", async () => {
  // 260 texts of 1 MiB each exceed the limit of 256 MiB. All places share one object, so the text
  // is in memory only once.
  const albums = Array(260).fill({ text: "x".repeat(1024 * 1024) });
  const backup = { format: "Klangfach", schemaVersion: 2, albums } as unknown as KlangfachBackup;
  await expect(writeBackupText(backup)).rejects.toThrow("Textdatei ist größer als 256 MiB");
});

test("a long text is read again beside the page, and refused for the same reason", async () => {
  const createWorker = () => new Worker(new URL("./backup-worker.ts", import.meta.url), { type: "module" });
  const store = createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
  const notes = "ä".repeat(1000);
  const items = await store.saveCollection(
    Array.from({ length: 1500 }, (_, id) => medium(`${id}`, { notes })),
  );
  const text = joinText(await writeBackupText(await buildBackup(store, items, {}), createWorker));
  expect(JSON.parse(text).albums).toHaveLength(1500);
  // Only the first match is replaced, so the text is still valid JSON and the check of the records
  // has to refuse it. Cutting off the last character below breaks the JSON itself.
  const broken = text.replace('"kind":"CD"', '"kind":"XY"');
  await expect(checkBackupText(broken, createWorker)).rejects.toThrow("Medium");
  await expect(checkBackupText(text.slice(0, -1), createWorker)).rejects.toThrow();
});
