import { foldText } from "../shared/text";
import { normalizeCondition } from "./condition";
import { derived } from "./derived";
import { type KindOrRecord, kindOf } from "./kinds";
import type { MediaRecord } from "./record";

/** The German name of the shelf field for books. */
export const bookShelfLabel = "Regalbrett-Nummer";

/** The German name of the shelf field, which screens translate. */
export function shelfLabel(kindOrRecord: KindOrRecord): string {
  return kindOf(kindOrRecord) === "Buch" ? bookShelfLabel : "Fach";
}

/** The number shown for a medium's place: for a book that has one its volume, as printed. */
export function locationNumber(record: MediaRecord): string {
  const volume = record.kind === "Buch" ? record.book?.volume_label : undefined;
  return volume?.trim() ? volume : record.position;
}

/** The same for two media that claim one place; empty for a medium without a place. */
export const placeKey = derived(({ kind, shelf, position }: MediaRecord): string =>
  shelf.trim() && position.trim() ? `${kind}\0${foldText(shelf)}\0${foldText(position)}` : "",
);

/** Marks present media of one kind that have the same place. What needs no change stays the same object. */
export function markLocationConflicts(records: readonly MediaRecord[]): MediaRecord[] {
  const takenPlaces = new Set<string>();
  const sharedPlaces = new Set<string>();
  const keys = records.map(presentPlaceKey);
  for (const key of keys) {
    if (takenPlaces.has(key)) sharedPlaces.add(key);
    takenPlaces.add(key);
  }
  sharedPlaces.delete("");
  return records.map((record, index) => {
    const quality = normalizeCondition(record.quality);
    const conflict = sharedPlaces.has(keys[index] ?? "");
    return record.quality === quality && record.location_conflict === conflict
      ? record
      : { ...record, quality, location_conflict: conflict };
  });
}

/** Another present medium that has the place of this one already. */
export function findAtSamePlace(
  records: readonly MediaRecord[],
  record: MediaRecord,
): MediaRecord | undefined {
  const key = presentPlaceKey(record);
  return key === ""
    ? undefined
    : records.find((other) => other.id !== record.id && presentPlaceKey(other) === key);
}

function presentPlaceKey(record: MediaRecord): string {
  return record.availability === "missing" ? "" : placeKey(record);
}
