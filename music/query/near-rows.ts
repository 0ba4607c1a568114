/**
 * The rows in which a text may be found. One text is mostly looked for several times in a row: at the beginnings of names,
 * among their words, and more loosely where there are none. Only the first time goes through the whole library.
 */
import { soughtWords } from "../../shared/and-words";
import { spellOutSharpS } from "../../shared/text";
import type { Turn } from "./compare";
import type { SearchData, SearchRow } from "./search-data";

/** Rows by their places in the search data. */
export interface NearRows {
  readonly data: SearchData;
  readonly text: string;
  readonly places: readonly number[];
  /** Those that may be written in another way than they are typed; nothing until a text asks for them. */
  readonly withSharpS: readonly number[] | undefined;
}

const ROWS_PER_TURN = 4096;

/** Gives more rows than fit the text, but none too few, however it is meant. */
export async function findNearRows(
  data: SearchData,
  text: string,
  last: NearRows | undefined,
  turn: Turn,
): Promise<NearRows> {
  const known = last?.data === data ? last : undefined;
  if (known?.text === text) return known;
  const typed = spellOutSharpS(text);
  const hasS = typed.includes("s");
  const withSharpS =
    known?.withSharpS ??
    (hasS ? await placesOf(data.rows, ({ text }) => text.includes("ß"), turn) : undefined);
  const [first = "", ...others] = soughtWords(typed);
  const places = await placesOf(
    data.rows,
    ({ text }) => text.includes(first) && others.every((word) => text.includes(word)),
    turn,
  );
  return { data, text, places: hasS && withSharpS ? places.concat(withSharpS) : places, withSharpS };
}

async function placesOf(
  rows: readonly SearchRow[],
  test: (row: SearchRow) => boolean,
  turn: Turn,
): Promise<number[]> {
  const places: number[] = [];
  for (let start = 0; start < rows.length; start += ROWS_PER_TURN) {
    await turn();
    const end = Math.min(rows.length, start + ROWS_PER_TURN);
    for (let place = start; place < end; place++) if (test(rows[place] as SearchRow)) places.push(place);
  }
  return places;
}
