/** The page's two stores: short texts in the local storage, everything else in an object database. */

/** The stored text; null when there is none or the storage can't be read. */
export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Begins the names of texts that are stored only to show something at once. Nobody misses them, so they don't count as stored below. */
export const PASSING = "kf-music-last-";

/** Whether the text is stored now. */
export function writeStored(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
  } catch {
    return false;
  }
  if (!key.startsWith(PASSING)) for (const listener of storeListeners) listener();
  return true;
}

/** Everything in the local storage. */
export function storedTexts(): Record<string, string> {
  return Object.fromEntries(Object.entries(localStorage).filter(([key]) => !key.startsWith(PASSING)));
}

const storeListeners = new Set<() => void>();

/** Calls the listener after each change of the local storage, also by another window, until the returned function is called. */
export function whenStored(listener: () => void): () => void {
  storeListeners.add(listener);
  window.addEventListener("storage", listener);
  return () => {
    storeListeners.delete(listener);
    window.removeEventListener("storage", listener);
  };
}

interface DatabaseOptions {
  name: string;
  version: number;
  /** The one object store, whose keys are given with each value. */
  store: string;
  /** The browser found the database damaged, threw it away, and made this empty store in its place. */
  onLoss?(store: IDBObjectStore): void;
}

/**
 * Work within one transaction. It may await nothing but requests of its own store (`settled`): at any other
 * `await` the browser ends the transaction, and what was written until then stays.
 */
type StoreWork<Result> = (store: IDBObjectStore) => Result | Promise<Result>;

interface Database {
  /** The shared connection. One that failed or was closed from outside is opened anew. */
  open(): Promise<IDBDatabase>;
  read<Result>(work: StoreWork<Result>): Promise<Result>;
  /** Settles when everything lies on the disk. A failure of the work or of any write undoes all of it. */
  write<Result>(work: StoreWork<Result>): Promise<Result>;
}

export function createDatabase(options: DatabaseOptions): Database {
  let connection: Promise<IDBDatabase> | undefined;

  function open(): Promise<IDBDatabase> {
    if (connection) return connection;
    const opening = connect(options, forget);
    connection = opening;
    opening.catch(forget);
    return opening;

    function forget(): void {
      if (connection === opening) connection = undefined;
    }
  }

  async function run<Result>(mode: "readonly" | "readwrite", work: StoreWork<Result>): Promise<Result> {
    const database = await open();
    const transaction = database.transaction(options.store, mode, { durability: "strict" });
    const completed = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
    });
    // A failure of the work is reported first; the abort that follows from it is then no news.
    completed.catch(() => undefined);
    try {
      const result = await work(transaction.objectStore(options.store));
      // What was read is there, and a value that couldn't be is no reason to refuse the others.
      if (mode === "readwrite") await completed;
      return result;
    } catch (error) {
      undo(transaction);
      // When the browser gave up, its requests only say that it did.
      throw isAbort(error) ? (transaction.error ?? error) : error;
    }
  }

  return {
    open,
    read: (work) => run("readonly", work),
    write: (work) => run("readwrite", work),
  };
}

/** The result of one request of the object database. */
export function settled<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = (event) => {
      // Whoever waits decides what the failure means; else it would end all requests of the transaction.
      event.preventDefault();
      reject(request.error);
    };
  });
}

/** So few that the page can draw in between: the browser hands over all that has arrived in one go. */
const AT_ONCE = 4;

/** Reads one value after the other; one that can't be read is absent. */
export async function readEach(
  store: IDBObjectStore,
  keys: readonly string[],
  take: (value: unknown) => void,
): Promise<void> {
  const read = (key: string) => settled<unknown>(store.get(key)).catch(() => undefined);
  const coming = keys.slice(0, AT_ONCE).map(read);
  for (let next = AT_ONCE; coming.length > 0; next += 1) {
    const value = await coming.shift();
    const key = keys[next];
    if (key !== undefined) coming.push(read(key));
    take(value);
  }
}

/** All that begin with the prefix. */
export const keysFrom = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

export async function findKeys(store: IDBObjectStore, prefix: string): Promise<string[]> {
  return (await settled(store.getAllKeys(keysFrom(prefix)))) as string[];
}

async function connect(options: DatabaseOptions, onClosed: () => void): Promise<IDBDatabase> {
  const { name, version, store } = options;
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = (event: IDBVersionChangeEvent & { dataLoss?: "none" | "total" }) => {
    if (request.result.objectStoreNames.contains(store)) return;
    const created = request.result.createObjectStore(store);
    if (event.dataLoss === "total") options.onLoss?.(created);
  };
  const database = await settled(request);
  database.onversionchange = () => {
    database.close();
    onClosed();
  };
  database.onclose = onClosed;
  return database;
}

function isAbort(error: unknown): boolean {
  return error instanceof DOMException && error.name === "AbortError";
}

function undo(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // It has ended already.
  }
}
