/** The page's object database: values under keys that the program chooses, in one object store. */
import { DISK_FULL } from "../../../shared/errors";
import { createDatabase, findKeys, keysFrom, settled } from "../base/storage";
import { deleteLarge, holdsLarge, readLarge, writeLarge } from "./large-values";
import type { StoredCollection } from "./stored-collection";
import { COLLECTION_KEY, createStoredRecords, type Remains } from "./stored-records";

/** The entries within one transaction. Await nothing but them, or the browser ends the transaction. */
export interface StateEntries {
  get(key: string): Promise<unknown>;
  put(key: string, value: unknown): Promise<void>;
  /** For a value that may have many megabytes: a text in parts, a list or a map. */
  putLarge(key: string, value: unknown): Promise<void>;
  /** In one entry, however large it is. */
  putWhole(key: string, value: unknown): Promise<void>;
  delete(key: string): void;
  deleteLarge(key: string): void;
  /** All whose keys begin with the prefix, which takes hardly longer than one. */
  deleteAll(prefix: string): void;
  /** The keys that begin with the prefix. */
  keys(prefix: string): Promise<string[]>;
  /** Whether the database gives back exactly this value. */
  holds(key: string, value: unknown): Promise<boolean>;
  /** Keeps the collection's records for good, and gives what stands for them in a stored copy. */
  keepRecords(): Promise<unknown>;
  /** The records of a stored copy. */
  readRecords(reference: unknown): Promise<unknown>;
  /** The collection as it lies in the database, where its records have entries of their own. */
  getDocument(): Promise<unknown>;
  readRemains(document: unknown): Promise<Remains>;
}

type StateWork<Result> = (entries: StateEntries) => Promise<Result>;

/** The message is for an end that the database gives no reason for. */
export interface StateDatabase {
  open(): Promise<IDBDatabase>;
  read<Result>(work: StateWork<Result>, abortMessage?: string): Promise<Result>;
  /** All of it happens or nothing. */
  write<Result>(work: StateWork<Result>, abortMessage: string): Promise<Result>;
}

/** The Discogs catalogue and its releases. */
const LARGE_KEYS: readonly string[] = ["catalog", "details"];

export function createStateDatabase(name = "klangfach-public-demo"): StateDatabase {
  const database = createDatabase({
    name,
    version: 1,
    store: "state",
    // Else the user would find an empty collection, as after a first start.
    onLoss: (store) => void store.put(null, COLLECTION_KEY),
  });
  const records = createStoredRecords();

  function entriesOf(store: IDBObjectStore): StateEntries {
    return {
      get: (key) => (key === COLLECTION_KEY ? records.readCollection(store) : readLarge(store, key)),
      async put(key, value) {
        if (key === COLLECTION_KEY) await records.writeCollection(store, value as StoredCollection);
        else if (LARGE_KEYS.includes(key)) await writeLarge(store, key, value);
        else await settled(store.put(value, key));
      },
      putLarge: (key, value) => writeLarge(store, key, value),
      async putWhole(key, value) {
        if (key === COLLECTION_KEY) return records.writeWhole(store, value as StoredCollection);
        deleteLarge(store, key);
        await settled(store.put(value, key));
      },
      delete(key) {
        if (LARGE_KEYS.includes(key)) deleteLarge(store, key);
        else store.delete(key);
      },
      deleteLarge: (key) => deleteLarge(store, key),
      deleteAll: (prefix) => void store.delete(keysFrom(prefix)),
      keys: (prefix) => findKeys(store, prefix),
      async holds(key, value) {
        if (key === COLLECTION_KEY) return records.holdsCollection(store, value as StoredCollection);
        return holdsLarge(store, key, value);
      },
      keepRecords: () => records.keepRecords(store),
      readRecords: (reference) => records.readRecords(store, reference),
      getDocument: () => settled<unknown>(store.get(COLLECTION_KEY)),
      readRemains: (document) => records.readRemains(store, document),
    };
  }

  function run<Result>(
    mode: "read" | "write",
    work: StateWork<Result>,
    abortMessage: string,
  ): Promise<Result> {
    return database[mode]((store) => work(entriesOf(store))).catch((error: unknown) => {
      throw describeFailure(error, abortMessage);
    });
  }

  return {
    open: database.open,
    read: (work, abortMessage = "Lesen abgebrochen") => run("read", work, abortMessage),
    write: (work, abortMessage) => run("write", work, abortMessage),
  };
}

/** The database's own messages are English and speak of its insides. */
function describeFailure(error: unknown, abortMessage: string): unknown {
  if (error && !(error instanceof DOMException)) return error;
  return new Error(isDiskFull(error) ? DISK_FULL : abortMessage, { cause: error });
}

/** The browser has a name only for its own limit; a disk that is full shows in what it couldn't write. */
function isDiskFull(error: unknown): boolean {
  if (!(error instanceof DOMException)) return false;
  return error.name === "QuotaExceededError" || /NO_SPACE|Failed to write blobs/.test(error.message);
}
