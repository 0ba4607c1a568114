/**
 * How the collection lies in the object database. Own photos make up nearly all of it, so they have entries of their
 * own, and a save writes what it changed instead of a hundred megabytes. Whoever reads the collection gets it whole.
 */
import { isPlainRecord } from "../../shared/json";
import { derived } from "../collection/rules/derived";
import type { MediaRecord } from "../collection/rules/record";
import type { StoredCollection } from "./page-store";
import { settled } from "./storage";

export const COLLECTION_KEY = "collection";
/** Changes with every write, so that a page knows whether the collection is still the one that it holds. */
const STAMP_KEY = "collection-stamp";
/**
 * Begins the keys of the photos' entries. Each holds the photos of the records that fall to it: so few are read in one
 * go, and so little is written when one changes.
 */
const PHOTOS_PREFIX = "collection-photos:";
const PHOTO_ENTRIES = 128;
/** Stands in a stored record in place of a photo, with the photo's place in the record's list of them. */
const PHOTO_MARK = "collection-photo:";
const SHORTEST_PHOTO = 10_000;

/** The photos of records, by the record's id. */
type Photos = ReadonlyMap<string, readonly string[]>;

export interface CollectionEntry {
  /** The same value, with the same records, as long as nothing was written. It must not be changed. */
  read(store: IDBObjectStore): Promise<unknown>;
  write(store: IDBObjectStore, collection: StoredCollection): Promise<void>;
}

export function createCollectionEntry(): CollectionEntry {
  let known: { stamp: unknown; collection: unknown; photos: Photos } | undefined;

  /** What this page holds, if it is what is stored. */
  function knownAt(stamp: unknown): typeof known {
    // Without a stamp the collection was written by something else, which may do so again.
    return stamp !== undefined && known?.stamp === stamp ? known : undefined;
  }

  async function read(store: IDBObjectStore): Promise<unknown> {
    const stamp = await settled<unknown>(store.get(STAMP_KEY));
    const current = knownAt(stamp);
    if (current) return current.collection;
    const [stored, entries] = await Promise.all([
      settled<unknown>(store.get(COLLECTION_KEY)),
      settled<Photos[]>(store.getAll(IDBKeyRange.bound(PHOTOS_PREFIX, `${PHOTOS_PREFIX}\uffff`))),
    ]);
    const photos = new Map(entries.flatMap((entry) => [...entry]));
    known = { stamp, collection: restorePhotos(stored, photos), photos };
    return known.collection;
  }

  async function write(store: IDBObjectStore, collection: StoredCollection): Promise<void> {
    const before = knownAt(await settled<unknown>(store.get(STAMP_KEY)))?.photos;
    const forms = collection.items.map(storedFormOf);
    const photos: Photos = new Map(
      forms.flatMap(({ record, photos }) => (photos.length > 0 ? [[record.id, photos]] : [])),
    );
    writePhotos(store, photos, before);
    const stamp = crypto.randomUUID();
    store.put({ ...collection, items: forms.map(({ record }) => record) }, COLLECTION_KEY);
    store.put(stamp, STAMP_KEY);
    // Should the transaction fail, the stored stamp is another one and the collection is read anew.
    known = { stamp, collection, photos };
  }

  return { read, write };
}

/** A record without its photos, and these. */
const storedFormOf = derived((record: MediaRecord) => {
  const photos: string[] = [];
  const stored = changeCovers(record, (cover) =>
    cover.length < SHORTEST_PHOTO ? cover : PHOTO_MARK + (photos.push(cover) - 1),
  );
  return { record: stored, photos };
});

function restorePhotos(collection: unknown, photos: Photos): unknown {
  if (photos.size === 0 || !isPlainRecord(collection) || !Array.isArray(collection.items)) return collection;
  const items = collection.items.map((record) => {
    const own = isPlainRecord(record) ? photos.get(String(record.id)) : undefined;
    if (!own) return record;
    return changeCovers(record, (cover) =>
      cover.startsWith(PHOTO_MARK) ? (own[Number(cover.slice(PHOTO_MARK.length))] ?? "") : cover,
    );
  });
  return { ...collection, items };
}

/** Writes the entries that differ from before, or all when that isn't known. */
function writePhotos(store: IDBObjectStore, photos: Photos, before: Photos | undefined): void {
  const entries = Array.from({ length: PHOTO_ENTRIES }, () => new Map<string, readonly string[]>());
  const changed = new Set(before ? [] : entries.keys());
  for (const [id, own] of photos) {
    const entry = photoEntryOf(id);
    entries[entry]?.set(id, own);
    const earlier = before?.get(id);
    if (own.length !== earlier?.length || own.some((photo, index) => photo !== earlier[index])) {
      changed.add(entry);
    }
  }
  for (const id of before?.keys() ?? []) if (!photos.has(id)) changed.add(photoEntryOf(id));
  for (const entry of changed) {
    const key = PHOTOS_PREFIX + entry;
    if (entries[entry]?.size) store.put(entries[entry], key);
    else store.delete(key);
  }
}

function photoEntryOf(id: string): number {
  let sum = 0;
  for (let index = 0; index < id.length; index += 1) sum = (sum * 31 + id.charCodeAt(index)) % PHOTO_ENTRIES;
  return sum;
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
