import { isPlainRecord } from "../../../shared/json";
import { derived } from "./derived";
import type { MediaRecord } from "./record";
import { validateMediaRecord } from "./validate";

const MOST_RECORDS = 100_000;

/** Empty for a valid record. An unchanged record isn't looked at again with each save of its collection. */
const firstFault = derived((record: object): string => validateMediaRecord(record)[0] ?? "");

/** Fails with the first message unless the value is a list of valid records with ids of their own. */
export function validateCollectionItems(value: unknown): asserts value is MediaRecord[] {
  if (!Array.isArray(value) || value.length > MOST_RECORDS) throw new Error("Ungültiger Datenbestand");
  const ids = new Set<unknown>();
  for (const record of value) {
    const fault = isPlainRecord(record) ? firstFault(record) : "Ungültiger Eintrag";
    if (fault !== "") throw new Error(fault);
    if (ids.has(record.id)) throw new Error("Doppelte interne Kennung");
    ids.add(record.id);
  }
}
