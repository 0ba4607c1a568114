/** The page's store of everything that belongs to the collection: one object store, one transaction a purpose. */
import type { CatalogRow, ReleaseDetails } from "../../exchange/catalogue-kinds";
import type { MediaRecord } from "../collection/rules/record";

/** The value under the key `collection`. */
export interface StoredCollection {
  initialized: true;
  items: MediaRecord[];
  /** When it was last written, as ISO time. */
  modified: string;
  schema: 2;
  /** Raised by one with each change of the content. */
  revision: number;
  /** The revision that the last full backup holds; 0 without one. */
  backedUpRevision: number;
  lastBackupAt: string | null;
}

export interface CollectionRevision {
  revision: number;
  backedUpRevision: number;
  lastBackupAt: string | null;
  /** The collection holds changes that no full backup holds. */
  dirty: boolean;
}

export interface SaveCollectionOptions {
  /**
   * The list that the new one was made from, as `loadCollection` or `saveCollection` gave it. Unless the store still
   * holds that list, nothing is written; so a page that couldn't read its collection never replaces it.
   */
  replaces?: readonly MediaRecord[];
  /** Save only into a collection without media; otherwise fails with the code `not-empty`. */
  onlyIfEmpty?: boolean;
  /** Switches the Discogs catalogue off and removes it. */
  clearCatalog?: boolean;
  /** Switches the Discogs catalogue on; without new data the shipped one applies again. */
  restoreCatalog?: boolean;
  catalog?: CatalogRow[];
  releaseDetails?: ReleaseDetails;
}

export interface PageStore {
  /** The current records; the first call on a new store creates the collection. */
  loadCollection(): Promise<MediaRecord[]>;
  /** Stores a new list of records and gives it as it was stored. */
  saveCollection(items: readonly MediaRecord[], options: SaveCollectionOptions): Promise<MediaRecord[]>;
  readCollectionRevision(): Promise<CollectionRevision>;
  /** Notes that a full backup of the given revision was written. */
  markBackedUp(revision: number): Promise<CollectionRevision>;
  /** The shared connection to the database. */
  openPageStore(): Promise<IDBDatabase>;
  readPageStoreKey(key: string): Promise<unknown>;
}

export interface PageStoreOptions {
  /** Name of the database. */
  name?: string;
}

export declare function createPageStore(options?: PageStoreOptions): PageStore;

/** The backup bookkeeping of a stored collection, or of none. */
export declare function collectionRevisionState(collection: unknown): CollectionRevision;
