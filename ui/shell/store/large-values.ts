/**
 * Lists, maps and texts of many megabytes. Their parts have entries of their own, since one for all would stop the page
 * for as long as the browser copies it.
 */
import { isPlainRecord, sameValue } from "../../../shared/json";
import { isTextInParts } from "../../../shared/long-text";
import { readEach, settled } from "../base/storage";

/** Lies under the value's own key. */
interface PartsReference {
  partsOf: "text" | "list" | "map";
  count: number;
}

const PART_ITEMS = 100;

const partKey = (key: string, number: number) => `${key}#${number}`;

function isReference(value: unknown): value is PartsReference {
  return isPlainRecord(value) && typeof value.partsOf === "string" && typeof value.count === "number";
}

/** Nothing for a value that is written as it is. */
function split(
  value: unknown,
): { partsOf: PartsReference["partsOf"]; parts: readonly unknown[] } | undefined {
  if (isTextInParts(value)) return { partsOf: "text", parts: value };
  const items = Array.isArray(value) ? value : isPlainRecord(value) ? Object.entries(value) : [];
  if (items.length <= PART_ITEMS) return undefined;
  const parts: unknown[][] = [];
  for (let start = 0; start < items.length; start += PART_ITEMS) {
    parts.push(items.slice(start, start + PART_ITEMS));
  }
  return { partsOf: Array.isArray(value) ? "list" : "map", parts };
}

export async function writeLarge(store: IDBObjectStore, key: string, value: unknown): Promise<void> {
  deleteLarge(store, key);
  const { partsOf, parts } = split(value) ?? {};
  // One after the other, so that the page can draw in between.
  for (const [number, part] of parts?.entries() ?? []) await settled(store.put(part, partKey(key, number)));
  const entry = partsOf && parts ? ({ partsOf, count: parts.length } satisfies PartsReference) : value;
  await settled(store.put(entry, key));
}

export function deleteLarge(store: IDBObjectStore, key: string): void {
  store.delete(key);
  store.delete(IDBKeyRange.bound(partKey(key, 0), `${key}#\uffff`));
}

/** Where a part is lost, an item stands that nothing takes for a valid one. */
export async function readLarge(store: IDBObjectStore, key: string): Promise<unknown> {
  const value = await settled<unknown>(store.get(key));
  if (!isReference(value)) return value;
  const items: unknown[] = [];
  await readEach(store, partKeys(key, value), (part) => {
    if (value.partsOf === "text") items.push(part);
    else items.push(...(Array.isArray(part) ? part : [[""]]));
  });
  return value.partsOf === "map" ? Object.fromEntries(items as [string, unknown][]) : items;
}

/** Whether the database gives back exactly this value. */
export async function holdsLarge(store: IDBObjectStore, key: string, value: unknown): Promise<boolean> {
  const stored = await settled<unknown>(store.get(key));
  if (!isReference(stored)) return sameValue(stored, value);
  const { partsOf, parts } = split(value) ?? {};
  if (partsOf !== stored.partsOf || parts?.length !== stored.count) return false;
  let number = 0;
  let isSame = true;
  await readEach(store, partKeys(key, stored), (part) => {
    isSame &&= sameValue(part, parts[number]);
    number += 1;
  });
  return isSame;
}

function partKeys(key: string, { count }: PartsReference): string[] {
  return Array.from({ length: count }, (_, number) => partKey(key, number));
}
