/** What an import has to know of the collection, worked out once for each list of records. */

import { checkRecord, validateCollectionItems } from "../../../records/collection-items";
import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { type Steps, takeAllSteps } from "../../../shared/steps";
import { importLocationKey, normalizeHeaderText } from "../understand/fields";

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

const registers = new WeakMap<readonly MediaRecord[], CollectionRegister>();

/** Fails for a list that is no collection. */
export function registerCollection(items: readonly MediaRecord[]): CollectionRegister {
  return registers.get(items) ?? takeAllSteps(registerInSteps(items));
}

export function* registerInSteps(items: readonly MediaRecord[]): Steps<CollectionRegister> {
  for (const record of items) {
    checkRecord(record);
    yield;
  }
  validateCollectionItems(items);
  yield;
  const places = new Map<string, number>();
  const locations = new Set<string>();
  const albums = new Set<string>();
  for (const [place, record] of items.entries()) {
    // Programs make a number of an id such as "0815".
    const number = record.id.replace(/^0+(?=\d+$)/, "");
    if (!places.has(number)) places.set(number, place);
    places.set(record.id, place);
    locations.add(locationOf(record));
    albums.add(albumKey(record));
    yield;
  }
  const register = { places, locations, albums };
  registers.set(items, register);
  return register;
}
