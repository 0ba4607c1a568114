/** A stored state that can't be read as a whole: what is left of it, and how it is kept when a backup replaces it. */
import { validateDiscogsCatalog, validateReleaseDetails } from "../../../documents/backup-document";
import { checkRecord } from "../../../records/collection-items";
import type { MediaRecord } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { forEachInSlices } from "../../../shared/slices";
import type { StateDatabase, StateEntries } from "./state-database";
import { COLLECTION_CHANGED, collectionRevisionState, type StoredCollection } from "./stored-collection";

export interface DamagedState {
  /** As it lies in the database. What can't be read is absent. */
  stored: { collection?: unknown; catalog?: unknown; details?: unknown; catalogEnabled?: unknown };
  /** The records that can still be read and used. */
  items: MediaRecord[];
}

/** Nothing while all that belongs to the collection can be read and is valid. */
export async function findDamage(state: StateDatabase): Promise<DamagedState | undefined> {
  const { stored, records, isRead } = await state.read(async (entries) => {
    let isRead = true;
    const orAbsent = (reading: Promise<unknown>) =>
      reading.catch(() => {
        isRead = false;
      });
    const stored = {
      collection: await orAbsent(entries.getDocument()),
      catalog: await orAbsent(entries.get("catalog")),
      details: await orAbsent(entries.get("details")),
      catalogEnabled: await orAbsent(entries.get("catalogEnabled")),
    };
    const { records, isWhole } = await entries.readRemains(stored.collection);
    return { stored, records, isRead: isRead && isWhole };
  });
  const items = new Map<string, MediaRecord>();
  await forEachInSlices(records as MediaRecord[], (record) => {
    if (checkRecord(record) === "" && !items.has(record.id)) items.set(record.id, record);
  });
  const isWhole = isRead && items.size === records.length && isCatalogValid(stored);
  return isWhole ? undefined : { stored, items: [...items.values()] };
}

function isCatalogValid({ catalog, details }: DamagedState["stored"]): boolean {
  try {
    if (catalog !== undefined) validateDiscogsCatalog(catalog);
    if (details !== undefined) validateReleaseDetails(details);
    return true;
  } catch {
    return false;
  }
}

/**
 * Makes the rest the current collection, and keeps the damaged one as it lies there: its records stay under their keys,
 * because what can't be read can't be copied either.
 */
export async function setDamageAside(
  entries: StateEntries,
  { stored, items }: DamagedState,
  { id, time }: { id: string; time: string },
): Promise<void> {
  // Reading what can't be read would end the transaction.
  if (stored.collection !== undefined && !sameValue(await entries.getDocument(), stored.collection)) {
    throw new Error(COLLECTION_CHANGED);
  }
  await entries.put(`damaged-state:${id}`, {
    format: "KlangfachInternalDamagedState",
    version: 1,
    createdAt: time,
    state: stored,
  });
  const { dirty: _, ...marks } = collectionRevisionState(stored.collection);
  entries.delete("collection");
  await entries.put("collection", {
    initialized: true,
    items,
    modified: time,
    schema: 2,
    ...marks,
  } satisfies StoredCollection);
}
