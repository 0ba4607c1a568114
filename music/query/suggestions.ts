/** Names that the user may have meant when a search finds nothing. */
import { fieldsOf, type SearchRow } from "./search-data";

const MOST_SUGGESTIONS = 6;
const MOST_ROWS = 10_000;
const LONGEST_TEXT = 80;
const MOST_TYPING_ERRORS = 2;
const ROWS_PER_TURN = 128;

export async function suggestNames(
  rows: readonly SearchRow[],
  text: string,
  turn: () => Promise<void>,
): Promise<string[]> {
  const names = new Set<string>();
  if (text === "" || text.length > LONGEST_TEXT) return [];
  const letters = lettersOf(text);
  const isClose = (field: string) =>
    Math.abs(field.length - text.length) <= MOST_TYPING_ERRORS &&
    field !== "" &&
    // Each typing error brings or takes no more than one letter, and nearly all names differ in more.
    countLetters(lettersOf(field) & ~letters) <= MOST_TYPING_ERRORS &&
    countLetters(letters & ~lettersOf(field)) <= MOST_TYPING_ERRORS &&
    editDistance(field, text) <= MOST_TYPING_ERRORS;
  for (const [index, row] of rows.slice(0, MOST_ROWS).entries()) {
    if (index % ROWS_PER_TURN === 0) await turn();
    const [artist = "", title = ""] = fieldsOf(row);
    if (isClose(artist)) names.add(row.record.artist);
    if (isClose(title)) names.add(row.record.title);
    if (names.size >= MOST_SUGGESTIONS) break;
  }
  return [...names].slice(0, MOST_SUGGESTIONS);
}

/** Which letters a text has, as bits; letters of other scripts share some. */
function lettersOf(text: string): number {
  let letters = 0;
  for (let index = 0; index < text.length; index++) letters |= 1 << (text.charCodeAt(index) & 31);
  return letters;
}

function countLetters(letters: number): number {
  let count = 0;
  for (let left = letters; left !== 0; left &= left - 1) count++;
  return count;
}

/** How many letters must be added, removed or replaced to make one text of the other; `max` + 1 when more than `max`. */
export function editDistance(a: string, b: string, max = MOST_TYPING_ERRORS): number {
  if (Math.abs(a.length - b.length) > max) return max + 1;
  let previous = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let row = 1; row <= a.length; row++) {
    const current = [row];
    for (let column = 1; column <= b.length; column++) {
      const replaced = (previous[column - 1] ?? 0) + (a[row - 1] === b[column - 1] ? 0 : 1);
      const added = (current[column - 1] ?? 0) + 1;
      const removed = (previous[column] ?? 0) + 1;
      current.push(Math.min(replaced, added, removed));
    }
    if (Math.min(...current) > max) return max + 1;
    previous = current;
  }
  return previous[b.length] ?? 0;
}
