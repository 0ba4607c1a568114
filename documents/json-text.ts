/** Looks at JSON texts without parsing them. */
import { exchangeFailure } from "../shared/exchange-failures";

const QUOTE = 34;
const BACKSLASH = 92;

/** Far more than any device writes, and far less than what code that follows the levels can take. */
const DEEPEST = 100;

/** Where the JSON text or object that begins here ends. */
export function endOfValue(text: string, start: number, end: number): number {
  let depth = 0;
  for (let place = start; place < end; place += 1) {
    const code = text.charCodeAt(place);
    if (code === QUOTE) {
      do place = text.indexOf('"', place + 1);
      while (place > 0 && isEscaped(text, place));
      if (place < 0) return end;
    } else if (code === 0x7b || code === 0x5b) depth += 1;
    else if (code === 0x7d || code === 0x5d) depth -= 1;
    if (depth === 0) return place + 1;
    if (depth > DEEPEST) throw exchangeFailure("damaged", "Invalid nesting");
  }
  return end;
}

function isEscaped(text: string, place: number): boolean {
  let start = place;
  while (text.charCodeAt(start - 1) === BACKSLASH) start -= 1;
  return (place - start) % 2 === 1;
}

/** Fails when it is so deep that working with its values would fail. */
export function checkDepth(text: string): void {
  const start = text.search(/[[{]/);
  if (start >= 0) endOfValue(text, start, text.length);
}
