import { isPlainRecord } from "../shared/json";
import { derived } from "./derived";
import { placeKey } from "./location";
import type { MediaRecord } from "./record";
import { validateMediaRecord } from "./validate";

const MOST_RECORDS = 100_000;

/** An unchanged record isn't looked at again with each save of its collection. */
const faultOf = derived((record: object): string => validateMediaRecord(record)[0] ?? "");

/** What is wrong with the record; empty for a valid one. */
export function checkRecord(record: unknown): string {
  return isPlainRecord(record) ? faultOf(record) : "Ungültiger Eintrag";
}

/** Works out once what every look at the collection needs of a record, which takes long for all of them together. */
export function prepareRecord(record: unknown): void {
  if (checkRecord(record) === "") placeKey(record as MediaRecord);
}

/** Fails with the first message unless the value is a list of valid records with ids of their own. */
export function validateCollectionItems(value: unknown): asserts value is MediaRecord[] {
  if (!Array.isArray(value) || value.length > MOST_RECORDS) throw new Error("Ungültiger Datenbestand");
  const ids = new Set<unknown>();
  for (const record of value) {
    const fault = checkRecord(record);
    if (fault !== "") throw new Error(fault);
    if (ids.has(record.id)) throw new Error("Doppelte interne Kennung");
    ids.add(record.id);
  }
}
