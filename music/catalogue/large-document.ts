/**
 * Reads a JSON document of which one list is very large. `JSON.parse` of the whole would hold up the host for seconds
 * and need the text and all of its values at the same time, so the list's items are parsed as the text comes in.
 */

export interface LargeDocument {
  /** The items of the large list, as many at once as came in together; to be read to their end first. */
  readonly items: AsyncIterable<readonly unknown[]>;
  /** The document with the large list empty. */
  rest(): unknown;
}

/** How far the search for the list's items has come. */
interface ItemSearch {
  /** Where in the text it goes on. */
  at: number;
  depth: number;
  isInText: boolean;
  /** Where the last text began that may be the list's name. */
  nameStart: number;
  /** Whether the value that comes next has the list's name. */
  isNamed: boolean;
  /** The depth of the list's items; 0 until the list is found. */
  listDepth: number;
  isComplete: boolean;
}

const LINE_END = ",\n";
const [QUOTE, BACKSLASH, COMMA] = [0x22, 0x5c, 0x2c];
const [LIST_START, LIST_END, OBJECT_START, OBJECT_END] = [0x5b, 0x5d, 0x7b, 0x7d];

/** Reads an object with the named list, or a document that is nothing but the list. */
export function readLargeDocument(chunks: AsyncIterable<Buffer>, listName: string): LargeDocument {
  const outside: Buffer[] = [];
  return {
    items: readItems(chunks, listName, outside),
    rest: () => JSON.parse(Buffer.concat(outside).toString()),
  };
}

/** Gives the list's items and puts the text around them aside. */
async function* readItems(
  chunks: AsyncIterable<Buffer>,
  listName: string,
  outside: Buffer[],
): AsyncIterable<readonly unknown[]> {
  const search: ItemSearch = {
    at: 0,
    depth: 0,
    isInText: false,
    nameStart: 0,
    isNamed: false,
    listDepth: 0,
    isComplete: false,
  };
  let text: Buffer = Buffer.alloc(0);
  let hasItems = false;
  let mayHaveLines = true;
  for await (const chunk of chunks) {
    if (search.isComplete) {
      outside.push(chunk);
      continue;
    }
    text = Buffer.concat([text, chunk]);
    const wasFound = search.listDepth > 0;
    const lineEnd = wasFound && mayHaveLines ? text.lastIndexOf(LINE_END) : 0;
    if (lineEnd > 0) {
      const some = parseLines(text.toString("utf8", 1, lineEnd));
      if (some) {
        yield some;
        hasItems = true;
        text = text.subarray(lineEnd);
        Object.assign(search, { at: 1, depth: search.listDepth, isInText: false });
      } else {
        mayHaveLines = false;
      }
    }
    const marks = findMarks(text, listName, search);
    let start = 0;
    if (!wasFound) {
      const isInName = search.isInText && search.depth === 1;
      start = marks.shift() ?? (isInName ? search.nameStart : Math.min(search.at, text.length));
      outside.push(text.subarray(0, start));
    }
    const end = marks.at(-1);
    if (end !== undefined) {
      // Each item begins with the bracket or comma before it.
      const some = text.toString("utf8", start + 1, end);
      const isEmptyList = search.isComplete && !hasItems && some.trim() === "";
      if (!isEmptyList) yield parseItems(some);
      hasItems = true;
      start = end;
    }
    text = text.subarray(start);
    search.at -= start;
    search.nameStart -= start;
    if (search.isComplete) outside.push(Buffer.from("["), text);
  }
  if (search.listDepth > 0 && !search.isComplete) throw new SyntaxError("The list has no end");
  if (search.listDepth === 0) outside.push(text);
}

/**
 * Looking at every byte takes as long as parsing, so lists that are written with a line for each item go without. No text
 * of a JSON document holds a line's end, and what ends within an item can't be parsed: then the lines aren't items.
 */
function parseLines(text: string): readonly unknown[] | undefined {
  try {
    return parseItems(text);
  } catch {
    return undefined;
  }
}

/** All at once, which takes much less time than one by one. */
function parseItems(text: string): readonly unknown[] {
  const items: unknown[] = JSON.parse(`[${text}]`);
  if (items.length === 0) throw new SyntaxError("An item is missing");
  return items;
}

/** Looks through the text that is new; gives where the list begins and ends, and the commas between its items. */
function findMarks(text: Buffer, listName: string, search: ItemSearch): number[] {
  const marks: number[] = [];
  let { at, depth, isInText, isNamed, listDepth, nameStart } = search;
  for (; at < text.length; at++) {
    const byte = text[at];
    if (isInText) {
      if (byte === BACKSLASH) at++;
      else if (byte === QUOTE) {
        isInText = false;
        if (depth === 1 && listDepth === 0) isNamed = text.toString("latin1", nameStart + 1, at) === listName;
      }
    } else if (byte === QUOTE) {
      isInText = true;
      nameStart = at;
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
        break;
      }
      depth--;
    } else if (byte === COMMA) {
      if (listDepth > 0 && depth === listDepth) marks.push(at);
      isNamed = false;
    }
  }
  Object.assign(search, { at, depth, isInText, isNamed, listDepth, nameStart });
  return marks;
}
