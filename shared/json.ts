export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The text that a foreign value is; empty for anything else. */
export function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

/** The object that a foreign value is; an empty one for anything else. */
export function objectOf(value: unknown): Record<string, unknown> {
  return isPlainRecord(value) ? value : {};
}

/** The objects in a foreign list. */
export function recordsOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isPlainRecord) : [];
}

/*
 * Three equalities, because an absent value means something else in each place: a release's field that is absent
 * differs from one that is null, data that is sent writes an absent value as null, and stored data leaves it out.
 */

/** The form in which two values are compared field by field; an absent one equals nothing else. */
export function sortedKeyJson(value: unknown): string {
  return sortedJson(value, "undefined");
}

/** The one JSON text of a value, on which checksums rest; absent members and items are written as null. */
export function canonicalJson(value: unknown): string {
  // Most values were read from such a text, and the engine's own writer is many times as fast.
  return isInOrder(value) ? (JSON.stringify(value) ?? "null") : sortedJson(value, "null");
}

function isInOrder(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return true;
  if (Array.isArray(value)) return value.every(isInOrder);
  let previous: string | undefined;
  for (const key of Object.keys(value)) {
    const member = (value as Record<string, unknown>)[key];
    if ((previous !== undefined && key < previous) || !isWritten(member) || !isInOrder(member)) return false;
    previous = key;
  }
  return true;
}

function sortedJson(value: unknown, absent: string): string {
  if (Array.isArray(value)) return `[${Array.from(value, (item) => sortedJson(item, absent)).join(",")}]`;
  if (isPlainRecord(value)) {
    const members = Object.keys(value)
      .sort()
      .map((key) => `${JSON.stringify(key)}:${sortedJson(value[key], absent)}`);
    return `{${members.join(",")}}`;
  }
  return JSON.stringify(value) ?? absent;
}

/** Whether two values of stored data are equal: absent members don't count, and what JSON can't write is null. */
export function sameValue(first: unknown, second: unknown): boolean {
  // A list of pairs instead of recursion, so that no depth is too much.
  const pairs: object[] = [];
  /** Lists and objects wait until all simple values beside them are equal, since most differences show there. */
  function mayBeSame(one: unknown, other: unknown): boolean {
    const a = finiteOrNull(one);
    const b = finiteOrNull(other);
    if (a === b) return true;
    if (!a || !b || typeof a !== "object" || typeof b !== "object") return false;
    pairs.push(a, b);
    return true;
  }
  if (!mayBeSame(first, second)) return false;
  while (pairs.length > 0) {
    const b = pairs.pop();
    const a = pairs.pop();
    if (Array.isArray(a) || Array.isArray(b)) {
      if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
      for (let index = 0; index < a.length; index += 1) {
        if (!mayBeSame(a[index] ?? null, b[index] ?? null)) return false;
      }
      continue;
    }
    const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
    const keys = writtenKeys(left);
    if (keys.length !== writtenKeys(right).length) return false;
    for (const key of keys) {
      if (!Object.hasOwn(right, key) || !isWritten(right[key]) || !mayBeSame(left[key], right[key]))
        return false;
    }
  }
  return true;
}

function finiteOrNull(value: unknown): unknown {
  return typeof value === "number" && !Number.isFinite(value) ? null : value;
}

function writtenKeys(value: Record<string, unknown>): string[] {
  return Object.keys(value).filter((key) => isWritten(value[key]));
}

function isWritten(value: unknown): boolean {
  return value !== undefined && typeof value !== "function" && typeof value !== "symbol";
}
