/** The collection as one document of the page's database. */

import { validateCollectionItems } from "../../../records/collection-items";
import { derived } from "../../../records/derived";
import { markLocationConflicts } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { canBeRaised, isWholeNumber } from "../../../shared/checks";
import { isPlainRecord, objectOf } from "../../../shared/json";
import type { StateEntries } from "./state-database";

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

export const COLLECTION_CHANGED = "Daten haben sich geändert. Bitte Vorschau neu laden.";
/** Where the program does that itself. */
export const PREVIEW_RENEWED =
  "Daten haben sich geändert. Die Vorschau ist neu geladen, deine Entscheidungen sind geblieben.";

/** The backup bookkeeping of a stored collection, or of none. */
export function collectionRevisionState(collection: unknown): CollectionRevision {
  const stored = objectOf(collection);
  const isCounted = canBeRaised(stored.revision);
  const revision = isCounted ? (stored.revision as number) : stored.initialized ? 1 : 0;
  // Of a count that begins anew nobody knows what a backup holds.
  const isKnown = isCounted || stored.revision === undefined;
  const backedUpRevision =
    isKnown && isWholeNumber(stored.backedUpRevision, 0) ? Math.min(stored.backedUpRevision, revision) : 0;
  const lastBackupAt = typeof stored.lastBackupAt === "string" ? stored.lastBackupAt : null;
  return { revision, backedUpRevision, lastBackupAt, dirty: revision > backedUpRevision };
}

export const COLLECTION_LOST = "Die Dateien deiner Sammlung waren beschädigt.";

/** Nothing while there is no collection. What it holds may be damaged. */
export async function readCollection(entries: StateEntries): Promise<StoredCollection | undefined> {
  const value = checkDocument(await entries.get("collection"));
  return value?.initialized ? (value as unknown as StoredCollection) : undefined;
}

export async function readRevision(entries: StateEntries): Promise<CollectionRevision> {
  return collectionRevisionState(checkDocument(await entries.getDocument()));
}

/** What got lost reads as null, and must not be taken for a collection that was never made. */
function checkDocument(value: unknown): Record<string, unknown> | undefined {
  if (value !== undefined && !isPlainRecord(value)) throw new Error(COLLECTION_LOST);
  return value;
}

/**
 * The records as the program works with them; fails for damaged ones. The database gives the same list until it holds
 * another one, and looking at all records takes long.
 */
export const checkedRecords = derived((items: StoredCollection["items"]): MediaRecord[] => {
  validateCollectionItems(items);
  return markLocationConflicts(items);
});

/** Nothing when they are damaged. */
export function currentRecords({ items }: StoredCollection): MediaRecord[] | undefined {
  try {
    return checkedRecords(items);
  } catch {
    return undefined;
  }
}

/** Whether the JSON texts are the same. Unchanged records are the same objects, which saves making the texts. */
export function haveSameContent(a: readonly MediaRecord[], b: readonly MediaRecord[]): boolean {
  return (
    a.length === b.length &&
    a.every((record, index) => record === b[index] || JSON.stringify(record) === JSON.stringify(b[index]))
  );
}
