/** The page's object database: values under keys that the program chooses, in one object store. */
import { COLLECTION_KEY, createCollectionEntry } from "./collection-entry";
import type { StoredCollection } from "./page-store";
import { createDatabase, settled } from "./storage";

/** The entries within one transaction. Await nothing but them, or the browser ends the transaction. */
export interface StateEntries {
  get(key: string): Promise<unknown>;
  put(key: string, value: unknown): Promise<void>;
  delete(key: string): void;
}

export type StateWork<Result> = (entries: StateEntries) => Promise<Result>;

export interface StateDatabase {
  open(): Promise<IDBDatabase>;
  read<Result>(work: StateWork<Result>): Promise<Result>;
  /** All of it happens or nothing. The message is for an end that the database gives no reason for. */
  write<Result>(work: StateWork<Result>, abortMessage: string): Promise<Result>;
}

export function createStateDatabase(name = "klangfach-public-demo"): StateDatabase {
  const database = createDatabase({ name, version: 1, store: "state" });
  const collection = createCollectionEntry();

  function entriesOf(store: IDBObjectStore): StateEntries {
    return {
      get: (key) => (key === COLLECTION_KEY ? collection.read(store) : settled(store.get(key))),
      async put(key, value) {
        if (key === COLLECTION_KEY) await collection.write(store, value as StoredCollection);
        else store.put(value, key);
      },
      delete: (key) => void store.delete(key),
    };
  }

  return {
    open: database.open,
    read: (work) => database.read((store) => work(entriesOf(store))),
    async write(work, abortMessage) {
      try {
        return await database.write((store) => work(entriesOf(store)));
      } catch (error) {
        throw error ?? new Error(abortMessage);
      }
    },
  };
}
