/** Reads JSON that comes from elsewhere: what `JSON.parse` would quietly accept, such as a repeated key, fails here. */
import { checkFileSize } from "./file-size";

const DEEPEST = 64;
const MOST_VALUES = 4_000_000;
const UNSAFE_KEYS: ReadonlySet<string> = new Set(["__proto__", "prototype", "constructor"]);
/** A text, with the colon behind it if it is a key; a bracket; or any other value. */
const PART = /("[^"\\]*(?:\\.[^"\\]*)*")(\s*:)?|[{}[\]]|[^\s,:"{}[\]]+/gs;

export function parseStrictJson(given: string): unknown {
  checkFileSize(given);
  const text = given.startsWith("\ufeff") ? given.slice(1) : given;
  try {
    checkParts(text);
    return JSON.parse(text);
  } catch (error) {
    if (error instanceof SyntaxError) throw new Error("Ungültiges JSON");
    if (error instanceof RangeError) throw new Error("JSON ist zu groß oder zu tief verschachtelt");
    throw error;
  }
}

/** Goes through the text once and keeps nothing but the keys of the objects that are still open. */
function checkParts(text: string): void {
  const open: Set<string>[] = [];
  let values = 0;
  for (const [part, string = "", colon] of text.matchAll(PART)) {
    if (colon) {
      const key: string = JSON.parse(string);
      const keys = open.at(-1);
      if (keys?.has(key) || UNSAFE_KEYS.has(key)) throw new Error("Doppelte oder unsichere JSON-Eigenschaft");
      keys?.add(key);
    } else if (part === "}" || part === "]") {
      open.pop();
    } else {
      values += 1;
      if (open.length > DEEPEST || values > MOST_VALUES) throw new RangeError();
      if (part === "{" || part === "[") open.push(new Set());
    }
  }
}
