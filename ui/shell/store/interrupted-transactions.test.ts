/** Whatever ends a change of the whole collection, what stays is the old collection or the new one. */
import { expect, test, vi } from "vitest";
import { assembleBackup } from "../../../documents/backup-document";
import type { MediaRecord } from "../../../records/record";
import { medium } from "../../../records/testing/media";
import { settled } from "../base/storage";
import type { CollectionTransactionRequest } from "./collection-transactions";
import { createPageStore } from "./page-store";
import { createStateDatabase } from "./state-database";
import type { StoppingTask } from "./testing/stopping-worker";

function openStore(database: string) {
  return createPageStore({ state: createStateDatabase(database), readShippedText: async () => "[]" });
}

function requestFor(items: MediaRecord[]): CollectionTransactionRequest {
  const content = { preferences: {}, catalogEnabled: true, catalog: [], releaseDetails: {}, exportedAt: "" };
  const priorBackup = assembleBackup({ ...content, items, collectionRevision: 1 });
  return { expectedRevision: 1, priorBackup, reason: "sync", catalog: [], releaseDetails: {} };
}

const before = ["old", "old", "old"].map((title, index) => medium(String(index), { title }));
const after = ["new", "new"].map((title, index) => medium(String(index + 1), { title }));

/** The change runs in a thread of its own, which is killed. Gives what a new start finds, and how the change ended. */
async function killAt(requests: number, takeBack: boolean) {
  const database = `killed at ${requests} ${takeBack}`;
  const items = await openStore(database).saveCollection(before);
  const worker = new Worker(new URL("./testing/stopping-worker.ts", import.meta.url), { type: "module" });
  const answer = new Promise<number | "stopped">((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = reject;
  });
  const task: StoppingTask = { database, items: after, request: requestFor(items), takeBack, requests };
  worker.postMessage(task);
  const ended = await answer;
  worker.terminate();

  const restarted = openStore(database);
  const titles = (await restarted.loadCollection()).map(({ title }) => title).join();
  const copies = await restarted.listSafetyCopies();
  await settled(indexedDB.deleteDatabase(database));
  return { ended, found: `${titles} with ${copies.length} copies` };
}

test("a change that is killed between two steps counts whole or not at all", async () => {
  const [applied, takenBack] = await Promise.all([killAt(Infinity, false), killAt(Infinity, true)]);
  expect([applied.found, takenBack.found]).toEqual(["new,new with 1 copies", "old,old,old with 1 copies"]);
  // Each thread costs time, so they stop at every third request.
  const stops = Array.from({ length: Number(takenBack.ended) / 3 }, (_, index) => 3 * index);
  const killed = await Promise.all(stops.map((requests) => killAt(requests, true)));
  expect(killed.map(({ found }) => found)).toEqual(
    stops.map((stop) => (stop < Number(applied.ended) ? "old,old,old with 0 copies" : applied.found)),
  );
});

/** A part of the browser's storage that is limited like a disk. */
interface StorageBuckets {
  open(name: string, options: { quota: number }): Promise<{ indexedDB: IDBFactory }>;
  delete(name: string): Promise<void>;
}

test("a full disk ends a change with its message, and the collection stays", async () => {
  const { storageBuckets } = navigator as Navigator & { storageBuckets: StorageBuckets };
  const disk = await storageBuckets.open("full", { quota: 1_000_000 });
  vi.stubGlobal("indexedDB", disk.indexedDB);
  try {
    const store = openStore("full");
    const items = await store.saveCollection([medium("1")]);
    const photos = Array.from({ length: 20 }, (_, index) =>
      medium(`${index}`, { cover: `data:image/png;base64,${"A".repeat(100_000)}` }),
    );
    const full = "Der Speicherplatz reicht nicht aus. Es wurde nichts geändert.";
    await expect(store.applyCollectionTransaction(photos, requestFor(items))).rejects.toThrow(full);
    await expect(store.saveCollection(photos, { replaces: items })).rejects.toThrow(full);
    expect([await store.loadCollection(), await openStore("full").loadCollection()]).toEqual([items, items]);
    await store.applyCollectionTransaction([medium("2")], requestFor(items));
    expect(await openStore("full").loadCollection()).toEqual([medium("2")]);
  } finally {
    vi.unstubAllGlobals();
    await storageBuckets.delete("full");
  }
});
