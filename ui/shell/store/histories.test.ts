/** Random years of a collection: after every step a new start finds what was saved, and nothing else stays stored. */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import { normalizePreferences } from "../../../records/settings/preferences";
import { medium } from "../../../records/testing/media";
import { randomCases } from "../../../shared/testing/random-cases";
import { createDatabase, settled } from "../base/storage";
import { readImportContext } from "./import";
import { createPageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "histories";
const openStore = () =>
  createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });

/** The first three are stored together. */
const IDS = ["Ap", "BQ", "C2", "x"];
/**
 * An entry listed twice is drawn twice as often: "save" and "replace" each come up in two of nine
 * steps on average.
 */
const STEPS = [
  "save",
  "save",
  "remove",
  "replace",
  "replace",
  "confirm",
  "take back",
  "restart",
  "write for an earlier program",
] as const;
/**
 * Three of four steps have no limit on average. The others may make between 0 and 15 requests
 * before their write is aborted.
 */
const anyStep = fc.record({
  what: fc.constantFrom(...STEPS),
  id: fc.constantFrom(...IDS),
  /** How many requests its write comes to, as on a disk that is full by then. */
  requests: fc.oneof({ weight: 3, arbitrary: fc.constant(Infinity) }, { weight: 1, arbitrary: fc.nat(15) }),
});
type Step = typeof anyStep extends fc.Arbitrary<infer One> ? One : never;

/** Gives nothing when the work failed because a write had no more requests. */
async function withRequests<Result>(most: number, work: () => Promise<Result>): Promise<Result | undefined> {
  // The originals are kept because the prototype is shared by every object store here, so the
  // limit would otherwise outlast this one step.
  const { get, put } = IDBObjectStore.prototype;
  let count = 0;
  const limited = (request: typeof get | typeof put) =>
    function (this: IDBObjectStore, ...values: [never, never]) {
      const asked = request.apply(this, values);
      // Only requests in write transactions count, over all transactions of the work. With a limit
      // of 2 the counter passes 0 and 1, and the third request aborts its transaction once it has
      // succeeded. Infinity is never reached.
      if (this.transaction.mode === "readwrite" && count++ === most) {
        asked.addEventListener("success", () => this.transaction.abort());
      }
      return asked;
    };
  Object.assign(IDBObjectStore.prototype, { get: limited(get), put: limited(put) });
  try {
    return await work();
  } catch (error) {
    // A count above the limit shows that the abort was triggered, so the failure was expected.
    // Otherwise the error has another cause and must fail the test.
    if (count <= most) throw error;
    return undefined;
  } finally {
    Object.assign(IDBObjectStore.prototype, { get, put });
  }
}

/** The lists and blocks of records that nothing refers to. */
async function findLeft(): Promise<string[]> {
  // Both requests run in one transaction and answer in key order, so a key and its value have the
  // same index.
  const [keys, values] = await createDatabase({ name, version: 1, store: "state" }).read((entries) =>
    Promise.all([settled(entries.getAllKeys()), settled(entries.getAll())]),
  );
  const left = new Set(keys.map(String).filter((key) => key.startsWith("record-")));
  for (const value of values) {
    // A safety copy refers to its list under backup.albums, the collection under items. Other
    // entries give undefined, which removes nothing and finds no list at index -1.
    const key = (value?.backup?.albums ?? value?.items)?.recordList;
    left.delete(key);
    for (const block of values[keys.indexOf(key)]?.blocks.values() ?? []) left.delete(block.key);
  }
  return [...left];
}

async function play(steps: readonly Step[]): Promise<void> {
  // All histories use one database name, so each must start empty. Otherwise a failing history
  // couldn't be repeated or shortened.
  await settled(indexedDB.deleteDatabase(name));
  let store = openStore();
  let items = await store.loadCollection();
  // Remembers the latest replacement for a later "confirm" or "take back". The copies below are
  // kept for every replacement, since each must stay readable whatever follows.
  let change = { journalId: "", revision: -1, before: items };
  const copies = new Map<string, MediaRecord[]>();

  /** Gives the collection as it is afterwards. */
  async function take({ id, what }: Step, record: MediaRecord): Promise<MediaRecord[]> {
    const { revision } = await store.readCollectionRevision();
    const others = items.filter((other) => other.id !== id);
    if (what === "restart") store = openStore();
    else if (what === "write for an earlier program") await store.writeEarlierForm();
    else if (what === "save") return store.saveCollection([...others, record], { replaces: items });
    else if (what === "remove") return store.saveCollection(others, { replaces: items });
    else if (what === "take back") {
      return (await store.rollBackCollectionTransaction(change.journalId)) ? change.before : items;
    } else if (what === "confirm" && change.revision === revision) {
      // Reached only while the revision is still the one the replacement gave. After a later save
      // the step does nothing and the items stay as they are.
      await store.confirmCollectionTransaction(change.journalId, revision);
    } else if (what === "replace") {
      const { backup: priorBackup } = await readImportContext(store, normalizePreferences({}));
      const request = { expectedRevision: revision, priorBackup, reason: "sync" } as const;
      const applied = await store.applyCollectionTransaction([record, ...others], request);
      // Runs only after the transaction has succeeded, so a failed one leaves the expected copies
      // and the latest change untouched. At this point items still holds the collection before the
      // step.
      copies.set(applied.journalId, items);
      change = { ...applied, before: items };
      return applied.items;
    }
    return items;
  }

  async function check(): Promise<void> {
    // The running store may hold something in memory that the database doesn't, so both it and a
    // new start must give the same records in the same order.
    for (const one of [store, openStore()]) expect(await one.loadCollection()).toEqual(items);
    for (const [id, albums] of copies) expect(await store.readSafetyCopy(id)).toMatchObject({ albums });
    expect(await findLeft()).toEqual([]);
  }

  for (const [number, step] of steps.entries()) {
    const record = medium(step.id, { title: `${number}` });
    const saved = await withRequests(step.requests, () => take(step, record));
    // A failed step must leave the collection exactly as it was. An empty collection is still an
    // array and counts as saved.
    items = saved ?? items;
    await check();
    if (saved) continue;
    // Repeats the failed step with the same record and no limit, to show that an aborted write
    // doesn't block the next one.
    items = await take(step, record);
    await check();
  }
}

test("whatever is saved, fails or is taken back, a new start finds the collection and every copy", async () => {
  // Without this size fast-check would mostly make histories shorter than the allowed 20 steps.
  const histories = fc.array(anyStep, { maxLength: 20, size: "max" });
  await fc.assert(fc.asyncProperty(histories, play), randomCases(12));
});
