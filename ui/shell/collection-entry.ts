/**
 * How the collection lies in the object database. Own photos make up nearly all of it, so each has an entry of its
 * own: a save then writes what it changed, not a hundred megabytes. Whoever reads the entry gets whole records.
 */
import { isPlainRecord } from "../../shared/json";
import type { MediaRecord } from "../collection/rules/record";
import type { StoredCollection } from "./page-store";
import { settled } from "./storage";

export const COLLECTION_KEY = "collection";
/** Changes with every write, so that a page knows whether the collection is still the one that it holds. */
const STAMP_KEY = "collection-stamp";
/** Begins the keys of photos, which stand in their records in place of the pictures. */
const PHOTO_PREFIX = "collection-photo:";
const SHORTEST_PHOTO = 10_000;

/** A record as it is stored, and its photos by their keys. */
interface StoredForm {
  record: MediaRecord;
  photos: ReadonlyMap<string, string>;
}

export interface CollectionEntry {
  /** The same value, with the same records, as long as nothing was written. It must not be changed. */
  read(store: IDBObjectStore): Promise<unknown>;
  write(store: IDBObjectStore, collection: StoredCollection): Promise<void>;
}

export function createCollectionEntry(): CollectionEntry {
  const photoRange = IDBKeyRange.bound(PHOTO_PREFIX, `${PHOTO_PREFIX}\uffff`);
  const storedForms = new WeakMap<object, StoredForm>();
  let known: { stamp: unknown; collection: unknown } | undefined;

  async function read(store: IDBObjectStore): Promise<unknown> {
    const stamp = await settled<unknown>(store.get(STAMP_KEY));
    if (known && known.stamp === stamp) return known.collection;
    const [stored, keys, photos] = await Promise.all([
      settled<unknown>(store.get(COLLECTION_KEY)),
      settled(store.getAllKeys(photoRange)),
      settled<string[]>(store.getAll(photoRange)),
    ]);
    const photosByKey = new Map(keys.map((key, index) => [String(key), photos[index] ?? ""]));
    const collection = restorePhotos(stored, photosByKey);
    // Without a stamp the collection was written by something else, which may do so again.
    known = stamp === undefined ? undefined : { stamp, collection };
    return collection;
  }

  function restorePhotos(collection: unknown, photosByKey: ReadonlyMap<string, string>): unknown {
    if (photosByKey.size === 0 || !isPlainRecord(collection) || !Array.isArray(collection.items)) {
      return collection;
    }
    const items = collection.items.map((stored) => {
      const photos = new Map<string, string>();
      const record = changeCovers(stored, (cover) => {
        if (!cover.startsWith(PHOTO_PREFIX)) return cover;
        const photo = photosByKey.get(cover) ?? "";
        photos.set(cover, photo);
        return photo;
      });
      if (photos.size > 0) storedForms.set(record, { record: stored, photos });
      return record;
    });
    return { ...collection, items };
  }

  function storedFormOf(record: MediaRecord): StoredForm {
    let form = storedForms.get(record);
    if (!form) {
      const photos = new Map<string, string>();
      const stored = changeCovers(record, (cover) => {
        if (cover.length < SHORTEST_PHOTO) return cover;
        const key = PHOTO_PREFIX + crypto.randomUUID();
        photos.set(key, cover);
        return key;
      });
      form = { record: stored, photos };
      storedForms.set(record, form);
    }
    return form;
  }

  async function write(store: IDBObjectStore, collection: StoredCollection): Promise<void> {
    const unused = new Set(await settled(store.getAllKeys(photoRange)));
    const items = collection.items.map((record) => {
      const form = storedFormOf(record);
      for (const [key, photo] of form.photos) {
        if (!unused.delete(key)) store.put(photo, key);
      }
      return form.record;
    });
    for (const key of unused) store.delete(key);
    const stamp = crypto.randomUUID();
    store.put({ ...collection, items }, COLLECTION_KEY);
    store.put(stamp, STAMP_KEY);
    // Should the transaction fail, the stored stamp is another one and the collection is read anew.
    known = { stamp, collection };
  }

  return { read, write };
}

/** Changes the covers of a record and of its tracks. What needs no change, or is no record, stays the same object. */
function changeCovers<Entry>(entry: Entry, change: (cover: string) => string): Entry {
  if (!isPlainRecord(entry)) return entry;
  const changes: Record<string, unknown> = {};
  for (const field of ["cover", "cover_back"]) {
    const cover = entry[field];
    if (typeof cover !== "string") continue;
    const changed = change(cover);
    if (changed !== cover) changes[field] = changed;
  }
  const { tracks } = entry;
  if (Array.isArray(tracks)) {
    const changed = tracks.map((track) => changeCovers(track, change));
    if (changed.some((track, index) => track !== tracks[index])) changes.tracks = changed;
  }
  return Object.keys(changes).length > 0 ? { ...entry, ...changes } : entry;
}
