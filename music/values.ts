/** Small rules for values that come from tags, files and requests. */
import { setImmediate } from "node:timers/promises";
import { sha256Hex } from "../host/files/sha256";
import type { Steps } from "../shared/steps";

const LONGEST_TEXT = 500;
const ITEMS_PER_TURN = 128;

const knownLists = new Map<string, string[]>();
const MOST_KNOWN_LISTS = 20_000;

/** Gives the same list for equal texts, which nobody may change: a large library has a million of them. */
export function sharedList(texts: string[]): string[] {
  const key = texts.join("\0");
  const known = knownLists.get(key);
  if (known && isSameList(known, texts)) return known;
  if (knownLists.size >= MOST_KNOWN_LISTS) knownLists.clear();
  knownLists.set(key, texts);
  return Object.freeze(texts) as string[];
}

/** Most lists have no more than one text, and are told at once from those that came before. */
function knownList(list: readonly unknown[]): string[] | undefined {
  const [text = ""] = list;
  const known = list.length <= 1 && typeof text === "string" ? knownLists.get(text) : undefined;
  return known && isSameList(known, list) ? known : undefined;
}

/** The texts of a list, trimmed, each once; anything else is an empty list. Equal ones are one and the same. */
export function arr(value: unknown, limit = 1000): string[] {
  if (!Array.isArray(value)) return [];
  const known = knownList(value);
  if (known) return known;
  const texts = new Set<string>();
  for (const item of value) {
    if (texts.size === limit) break;
    const text = typeof item === "string" ? item.trim().slice(0, LONGEST_TEXT) : "";
    if (text !== "") texts.add(text);
  }
  return sharedList([...texts]);
}

export function positive(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) && value > 0 ? value : null;
}

/** The number by which tracks sort, from a number or a tag's text such as "3/12"; tracks without one come last. */
export function trackOrdinal(value: unknown): number {
  const number = Number.parseInt(String(value), 10);
  return number > 0 ? number : Number.MAX_SAFE_INTEGER;
}

/** The id that a text stands for, always the same. */
export function idFor(text: string): string {
  return `m1500-${sha256Hex(text).slice(0, 24)}`;
}

/** The part of a list that a request asks for. */
export function pageOf<Item>(
  items: readonly Item[],
  { limit, offset }: { readonly limit?: unknown; readonly offset?: unknown },
  usual: number,
  most: number,
): Item[] {
  const start = Math.max(0, Math.trunc(Number(offset)) || 0);
  const length = Math.min(most, Math.max(1, Math.trunc(Number(limit)) || usual));
  return items.slice(start, start + length);
}

/** A copy that shares nothing with the value, as it would come back from a file. */
export function clone<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value));
}

/** Whether two lists hold the same texts in the same order. */
export function isSameList(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((item, index) => item === b[index]);
}

/** Forgets the entries that came first until no more than `most` are left. */
export function dropOldest(entries: Map<string, unknown> | Set<string>, most: number): void {
  for (const key of entries.keys()) {
    if (entries.size <= most) return;
    entries.delete(key);
  }
}

/**
 * Gives what a function gave for the same value before, for work on many texts, or lists of `sharedList`, of which most
 * come again. All is forgotten when more than `mostKeys` came.
 */
export function remember<Value, Key = string>(
  work: (key: Key) => Value,
  mostKeys = Number.POSITIVE_INFINITY,
): (key: Key) => Value {
  const known = new Map<Key, Value>();
  return (key) => {
    let value = known.get(key);
    if (value === undefined) {
      value = work(key);
      if (known.size >= mostKeys) known.clear();
      known.set(key, value);
    }
    return value;
  };
}

/** Visits every item of a long list and gives other work a turn before each small part of it. */
export async function visitInTurns<Item>(
  items: Iterable<Item>,
  turn: () => Promise<void>,
  visit: (item: Item) => void,
): Promise<void> {
  let count = 0;
  for (const item of items) {
    if (count % ITEMS_PER_TURN === 0) await turn();
    visit(item);
    count++;
  }
}

/** Takes long work step by step, and gives other work a turn between the steps. */
export async function takeInTurns<Result>(steps: Steps<Result>, turn = sleepTurn): Promise<Result> {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
    await turn();
  }
}

/** Lets all other pending work of the host run once. */
export function sleepTurn(): Promise<void> {
  return setImmediate();
}
