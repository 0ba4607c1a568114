/** Makes the text of a large document bit by bit, so that it never holds up the host. */
import { isPlainRecord } from "../../shared/json";

/** About a millisecond of work. The engine treats values of more than 128 KB apart, and then a save takes half as long again. */
const PIECE_CHARACTERS = 48 * 1024;

/** Changes that belong together came while the text was made: it could hold one half of them. */
export const TORN = Symbol("torn");

/** Joins texts to pieces that are worth a write; between them other work gets its turn. */
export async function* pieces(texts: Iterable<string>, isTorn = () => false): AsyncIterable<Buffer> {
  let piece = "";
  for (const text of texts) {
    piece += text;
    if (piece.length < PIECE_CHARACTERS) continue;
    yield Buffer.from(piece);
    if (isTorn()) throw TORN;
    piece = "";
  }
  yield Buffer.from(piece);
  if (isTorn()) throw TORN;
}

/** The JSON text of a value in parts: what holds no other values can't be long. */
export function* jsonTexts(value: unknown): Iterable<string> {
  let separator = "";
  if (Array.isArray(value)) {
    yield "[";
    for (const item of value) {
      yield separator;
      yield* jsonTexts(item);
      separator = ",";
    }
    yield "]";
  } else if (isPlainRecord(value) && Object.values(value).some(isFilled)) {
    yield "{";
    for (const [name, item] of Object.entries(value)) {
      if (item === undefined) continue;
      yield `${separator}${JSON.stringify(name)}:`;
      yield* jsonTexts(item);
      separator = ",";
    }
    yield "}";
  } else {
    yield JSON.stringify(value) ?? "null";
  }
}

const isFilled = (value: unknown) => Array.isArray(value) || isPlainRecord(value);
