/**
 * Reads a JSON document of which one list is very large. `JSON.parse` of the whole would hold up the host for seconds
 * and need the text and all of its values at the same time, so the list's items are parsed one by one.
 */
import { sleepTurn } from "../values";

export interface LargeDocument {
  /** All members but the large list. */
  readonly fields: Readonly<Record<string, unknown>>;
  /** The large list; each item is parsed when its turn comes. */
  readonly items: Iterable<unknown>;
}

/** How far the search for the list has come. */
interface ListSearch {
  at: number;
  depth: number;
  /** The depth of the list's items; 0 until the list is found. */
  listDepth: number;
  /** Whether the value that comes next has the list's name. */
  isNamed: boolean;
  isComplete: boolean;
  /** The list's brackets and the commas between its items. */
  readonly marks: number[];
}

/** What is looked through between two turns of other work, a millisecond's worth. */
const SLICE_BYTES = 256 * 1024;

const [QUOTE, BACKSLASH, COMMA] = [0x22, 0x5c, 0x2c];
const [LIST_START, LIST_END, OBJECT_START, OBJECT_END] = [0x5b, 0x5d, 0x7b, 0x7d];

/** Reads an object with the named list, or a document that is nothing but the list. */
export async function parseLargeDocument(bytes: Buffer, listName: string): Promise<LargeDocument> {
  const marks = await findList(bytes, listName);
  const [start] = marks;
  const end = marks.at(-1);
  if (start === undefined || end === undefined) return { fields: JSON.parse(bytes.toString()), items: [] };
  const rest = JSON.parse(`${bytes.toString("utf8", 0, start)}[]${bytes.toString("utf8", end + 1)}`);
  return { fields: Array.isArray(rest) ? {} : rest, items: parseItems(bytes, marks) };
}

/** Finds the items without a look at what they hold; nothing when the list isn't there or has no end. */
async function findList(bytes: Buffer, listName: string): Promise<readonly number[]> {
  const search = { at: 0, depth: 0, listDepth: 0, isNamed: false, isComplete: false, marks: [] };
  while (search.at < bytes.length) {
    searchSlice(bytes, listName, search);
    if (search.isComplete) return search.marks;
    await sleepTurn();
  }
  return [];
}

function searchSlice(bytes: Buffer, listName: string, search: ListSearch): void {
  const { marks } = search;
  let { at, depth, isNamed, listDepth } = search;
  const end = Math.min(bytes.length, at + SLICE_BYTES);
  for (; at < end; at++) {
    const byte = bytes[at];
    if (byte === QUOTE) {
      const start = at + 1;
      for (at++; at < bytes.length && bytes[at] !== QUOTE; at++) if (bytes[at] === BACKSLASH) at++;
      if (depth === 1 && listDepth === 0) isNamed = bytes.toString("latin1", start, at) === listName;
    } else if (byte === LIST_START || byte === OBJECT_START) {
      depth++;
      const isList = byte === LIST_START && (depth === 1 || (depth === 2 && isNamed));
      if (listDepth === 0 && isList) {
        listDepth = depth;
        marks.push(at);
      }
    } else if (byte === LIST_END || byte === OBJECT_END) {
      if (listDepth > 0 && depth === listDepth) {
        marks.push(at);
        search.isComplete = true;
        return;
      }
      depth--;
    } else if (byte === COMMA) {
      if (listDepth > 0 && depth === listDepth) marks.push(at);
      isNamed = false;
    }
  }
  Object.assign(search, { at, depth, isNamed, listDepth });
}

function* parseItems(bytes: Buffer, marks: readonly number[]): Iterable<unknown> {
  let previous = marks[0] ?? 0;
  for (const mark of marks.slice(1)) {
    const text = bytes.toString("utf8", previous + 1, mark);
    if (marks.length === 2 && text.trim() === "") return;
    yield JSON.parse(text);
    previous = mark;
  }
}
