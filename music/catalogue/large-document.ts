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

interface ListBounds {
  readonly start: number;
  readonly end: number;
  /** The list's brackets and the commas between its items. */
  readonly marks: readonly number[];
}

/** What is looked through between two turns of other work: a few milliseconds. */
const SLICE_BYTES = 4 * 1024 * 1024;

const [QUOTE, BACKSLASH, COMMA] = [0x22, 0x5c, 0x2c];
const [LIST_START, LIST_END, OBJECT_START, OBJECT_END] = [0x5b, 0x5d, 0x7b, 0x7d];

/** Reads an object with the named list, or a document that is nothing but the list. */
export async function parseLargeDocument(bytes: Buffer, listName: string): Promise<LargeDocument> {
  const list = await findList(bytes, listName);
  if (!list) return { fields: JSON.parse(bytes.toString()), items: [] };
  const rest = JSON.parse(`${bytes.toString("utf8", 0, list.start)}[]${bytes.toString("utf8", list.end)}`);
  return { fields: Array.isArray(rest) ? {} : rest, items: parseItems(bytes, list.marks) };
}

/** Finds the items without a look at what they hold; nothing when the list isn't there or has no end. */
async function findList(bytes: Buffer, listName: string): Promise<ListBounds | undefined> {
  const marks: number[] = [];
  let depth = 0;
  let listDepth = 0;
  let turnAt = SLICE_BYTES;
  let isNamed = false;
  for (let at = 0; at < bytes.length; at++) {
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
      if (depth === listDepth) {
        marks.push(at);
        return { start: marks[0] ?? at, end: at + 1, marks };
      }
      depth--;
    } else if (byte === COMMA) {
      if (depth === listDepth) marks.push(at);
      isNamed = false;
    }
    if (at >= turnAt) {
      await sleepTurn();
      turnAt = at + SLICE_BYTES;
    }
  }
  return undefined;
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
