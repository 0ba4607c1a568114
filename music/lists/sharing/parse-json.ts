/** Reads JSON in short steps: `JSON.parse` of lists with 100,000 titles would hold up the host. */
import type { Steps } from "../../../shared/steps";

const VALUES_PER_STEP = 4000;
const BYTE_ORDER_MARK = "\uFEFF";
const [SPACE, QUOTE, COMMA, COLON, BACKSLASH] = [0x20, 0x22, 0x2c, 0x3a, 0x5c];
const [LIST_START, LIST_END, OBJECT_START, OBJECT_END] = [0x5b, 0x5d, 0x7b, 0x7d];
const WHITE: ReadonlySet<number | undefined> = new Set([SPACE, 0x09, 0x0a, 0x0d]);
/** What may follow a number or a word. */
const ENDS: ReadonlySet<number | undefined> = new Set([...WHITE, COMMA, LIST_END, OBJECT_END, undefined]);

/** Gives what `JSON.parse` would give for the text, which may begin with a byte-order mark, and fails like it. */
export function* parseJson(bytes: Buffer): Steps<unknown> {
  const mark = Buffer.from(BYTE_ORDER_MARK);
  let at = bytes.subarray(0, mark.length).equals(mark) ? mark.length : 0;
  let values = 0;

  /** The next byte that says something. */
  function next(): number | undefined {
    while (WHITE.has(bytes[at])) at++;
    return bytes[at];
  }

  function take(expected: number): void {
    if (next() !== expected) throw new SyntaxError(`Unexpected JSON at byte ${at}`);
    at++;
  }

  function readText(): string {
    take(QUOTE);
    const start = at;
    let isPlain = true;
    for (; bytes[at] !== QUOTE; at++) {
      const byte = bytes[at];
      // Whether an escape or a control character is allowed, the platform knows.
      if (byte === undefined) throw new SyntaxError("A text has no end");
      if (byte < SPACE || byte === BACKSLASH) isPlain = false;
      if (byte === BACKSLASH) at++;
    }
    at++;
    return isPlain
      ? bytes.toString("utf8", start, at - 1)
      : (JSON.parse(bytes.toString("utf8", start - 1, at)) as string);
  }

  function readWord(): unknown {
    const start = at;
    while (!ENDS.has(bytes[at])) at++;
    return JSON.parse(bytes.toString("utf8", start, at));
  }

  /** Reads from the opening bracket to the closing one. */
  function* readItems(end: number, readItem: () => Steps<void>): Steps<void> {
    at++;
    for (let isFirst = true; next() !== end || !isFirst; isFirst = false) {
      if (++values % VALUES_PER_STEP === 0) yield;
      yield* readItem();
      if (next() !== COMMA) break;
      at++;
    }
    take(end);
  }

  function* readValue(): Steps<unknown> {
    const first = next();
    if (first === QUOTE) return readText();
    if (first === LIST_START) {
      const items: unknown[] = [];
      yield* readItems(LIST_END, function* () {
        items.push(next() === QUOTE ? readText() : yield* readValue());
      });
      return items;
    }
    if (first !== OBJECT_START) return readWord();
    const members: [string, unknown][] = [];
    yield* readItems(OBJECT_END, function* () {
      next();
      const name = readText();
      take(COLON);
      members.push([name, yield* readValue()]);
    });
    return Object.fromEntries(members);
  }

  const value = yield* readValue();
  if (next() !== undefined) throw new SyntaxError("The text goes on after its value");
  return value;
}
