/** What an import has to know of the collection, worked out once for each list of records. */
import { checkRecord, validateCollectionItems } from "../../../ui/collection/rules/collection-items";
import { derived } from "../../../ui/collection/rules/derived";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { importLocationKey, normalizeHeaderText } from "./fields";

export interface CollectionRegister {
  /** The place of each record in the list, by its id. */
  places: ReadonlyMap<string, number>;
  /** The keys of the locations at which media stand. */
  locations: ReadonlySet<string>;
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

export const hasPlace = ({ shelf, position }: MediaRecord) => shelf.trim() !== "" && position.trim() !== "";

/** The part of the work that can be done record by record. */
export function registerRecord(record: MediaRecord): void {
  checkRecord(record);
  albumKey(record);
  locationOf(record);
}

/** Fails for a list that is no collection. */
export const registerCollection = derived((items: readonly MediaRecord[]): CollectionRegister => {
  validateCollectionItems(items);
  return {
    places: new Map(items.map(({ id }, place) => [id, place])),
    locations: new Set(items.map(locationOf)),
    albums: new Set(items.map(albumKey)),
  };
});
