/** Reads JSON that comes from elsewhere: what `JSON.parse` would quietly accept, such as a repeated key, fails here. */
import { checkFileSize } from "./file-size";

const DEEPEST = 64;
const MOST_VALUES = 4_000_000;
const UNSAFE_KEYS: ReadonlySet<string> = new Set(["__proto__", "prototype", "constructor"]);
const SIMPLE = /true|false|null|-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/y;

const QUOTE = 34;
const BACKSLASH = 92;
const FIRST_PLAIN = 32;

export function parseStrictJson(given: string): unknown {
  checkFileSize(given);
  const text = given.startsWith("\ufeff") ? given.slice(1) : given;
  checkJson(text);
  try {
    return JSON.parse(text);
  } catch {
    throw invalid();
  }
}

const invalid = () => new Error("Ungültiges JSON");

/** Goes through the text once and keeps nothing but the keys of the objects that are still open. */
function checkJson(text: string): void {
  let index = 0;
  let values = 0;

  function skipSpace(): void {
    while (" \t\r\n".includes(text.charAt(index)) && index < text.length) index += 1;
  }

  /** The string that begins here, with its quotes. */
  function readString(): string {
    const start = index;
    for (index += 1; index < text.length; index += 1) {
      const code = text.charCodeAt(index);
      if (code === QUOTE) {
        index += 1;
        return text.slice(start, index);
      }
      if (code === BACKSLASH) index += 1;
      else if (code < FIRST_PLAIN) break;
    }
    throw invalid();
  }

  function readKey(keys: Set<string>): void {
    skipSpace();
    if (text[index] !== '"') throw invalid();
    let key: string;
    try {
      key = JSON.parse(readString());
    } catch {
      throw invalid();
    }
    if (keys.has(key) || UNSAFE_KEYS.has(key)) {
      throw new Error("Doppelte oder unsichere JSON-Eigenschaft");
    }
    keys.add(key);
    skipSpace();
    if (text[index] !== ":") throw invalid();
    index += 1;
  }

  /** The entries of a list or an object, from its bracket to the closing one. */
  function readEntries(end: string, readEntry: () => void): void {
    index += 1;
    skipSpace();
    if (text[index] === end) {
      index += 1;
      return;
    }
    for (;;) {
      readEntry();
      skipSpace();
      const sign = text[index];
      index += 1;
      if (sign === end) return;
      if (sign !== ",") throw invalid();
    }
  }

  function readValue(depth: number): void {
    values += 1;
    if (depth > DEEPEST || values > MOST_VALUES) {
      throw new Error("JSON ist zu groß oder zu tief verschachtelt");
    }
    skipSpace();
    const sign = text[index];
    if (sign === '"') {
      readString();
    } else if (sign === "{") {
      const keys = new Set<string>();
      readEntries("}", () => {
        readKey(keys);
        readValue(depth + 1);
      });
    } else if (sign === "[") {
      readEntries("]", () => readValue(depth + 1));
    } else {
      SIMPLE.lastIndex = index;
      if (!SIMPLE.test(text)) throw invalid();
      index = SIMPLE.lastIndex;
    }
  }

  readValue(0);
  skipSpace();
  if (index < text.length) throw invalid();
}
