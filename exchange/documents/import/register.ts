/** What an import has to know of the collection, worked out once for each list of records. */
import { checkRecord, validateCollectionItems } from "../../../ui/collection/rules/collection-items";
import { derived } from "../../../ui/collection/rules/derived";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { importLocationKey, normalizeHeaderText } from "./fields";

export interface CollectionRegister {
  /** The place of each record in the list, by its id. */
  places: ReadonlyMap<string, number>;
  /** The ids of the media that stand at a location, by its key. */
  locations: ReadonlyMap<string, readonly string[]>;
  /** Kind, artist and title of all media. */
  albums: ReadonlySet<string>;
}

/** Equal for two copies of one album. */
export const albumKey = derived(
  ({ kind, artist, title }: MediaRecord) =>
    `${kind}|${normalizeHeaderText(artist)}|${normalizeHeaderText(title)}`,
);

/** The same for media that claim one place. */
export const locationOf = derived(importLocationKey);

/** Works out what is asked of a record again and again. */
export function keyRecord(record: MediaRecord): void {
  albumKey(record);
  locationOf(record);
}

/** The part of the work that can be done record by record. */
export function registerRecord(record: MediaRecord): void {
  checkRecord(record);
  keyRecord(record);
}

/** Fails for a list that is no collection. */
export const registerCollection = derived((items: readonly MediaRecord[]): CollectionRegister => {
  validateCollectionItems(items);
  const locations = new Map<string, string[]>();
  for (const record of items) {
    const key = locationOf(record);
    const ids = locations.get(key);
    if (ids) ids.push(record.id);
    else locations.set(key, [record.id]);
  }
  return {
    places: new Map(items.map(({ id }, place) => [id, place])),
    locations,
    albums: new Set(items.map(albumKey)),
  };
});
