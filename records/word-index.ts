import { derived } from "./derived";
import type { FoldedQuery } from "./names";
import type { ListRow } from "./rows";
import { foldNames, wordsOf } from "./search-texts";

/*
 * The texts of a large collection lie all over the memory, and a search that looks at each of them mostly waits for the
 * memory. So it is written down beforehand in which rows each word stands.
 */

/** The last three are for free queries: `record` is what a record says itself, `words` with its tracks. */
export type IndexedText = "artist" | "album" | "track" | "names" | "record" | "words";

/** The texts of a row; the words of a query have to stand in one of them. */
const textsOf: Readonly<Record<IndexedText, (row: ListRow) => readonly string[]>> = {
  artist: ({ lines }) => [lines.artist, ...lines.guests],
  album: ({ lines }) => [lines.album],
  track: ({ lines }) => lines.tracks.map(({ titles }) => titles),
  names: ({ album }) => [foldNames(album, album.tracks).lines],
  record: ({ album }) => [wordsOf(album).record + wordsOf(album).artist],
  words: ({ album }) => [Object.values(wordsOf(album)).join("")],
};

/** A text that has a word, by number, and the word with what comes before it in folded lines: a line end or a space. */
interface IndexedWord {
  word: string;
  texts: number[];
}

/** Only grows: a row says the same for ever, and each list knows which rows are its own. */
interface WordIndex {
  /** Each row with its number. */
  numbers: Map<ListRow, number>;
  /** For each text the number of its row. */
  rowOfText: number[];
  words: Map<string, IndexedWord>;
  /** The same, those that begin alike together. */
  groups: Map<string, IndexedWord[]>;
}

interface ListIndex {
  index: WordIndex;
  /** The number of each row of the list. */
  numbers: Uint32Array;
}

const indexesOf = derived((_rows: readonly ListRow[]) => new Map<IndexedText, ListIndex>());

/** After a change of the collection almost all rows are still the same, in whatever order. */
const newestIndexes = new Map<IndexedText, WordIndex>();

const groupOf = (word: string) => word.slice(0, 2);

/** Indexes the words of all rows, row by row. */
export function* indexWords(rows: readonly ListRow[], name: IndexedText): Generator<undefined, void> {
  const indexes = indexesOf(rows);
  if (indexes.has(name)) return;
  const index = indexForMost(rows, name);
  newestIndexes.set(name, index);
  const numbers = new Uint32Array(rows.length);
  for (const [place, row] of rows.entries()) {
    numbers[place] = index.numbers.get(row) ?? addRow(index, row, textsOf[name](row));
    yield;
  }
  // Not before the last row, because half of the rows would pass for all.
  indexes.set(name, { index, numbers });
}

/** The newest index, unless too many of its rows are gone. */
function indexForMost(rows: readonly ListRow[], name: IndexedText): WordIndex {
  const newest = newestIndexes.get(name);
  if (newest) {
    const kept = rows.reduce((count, row) => count + Number(newest.numbers.has(row)), 0);
    if (newest.numbers.size - kept <= rows.length / 4) return newest;
  }
  return { numbers: new Map(), rowOfText: [], words: new Map(), groups: new Map() };
}

function addRow(index: WordIndex, row: ListRow, texts: readonly string[]): number {
  const number = index.numbers.size;
  index.numbers.set(row, number);
  for (const text of texts) addText(index, text, number);
  return number;
}

function addText({ rowOfText, words, groups }: WordIndex, text: string, row: number): void {
  const number = rowOfText.push(row) - 1;
  for (const word of text.match(/[ \n][^ \n]+/g) ?? []) {
    const indexed = words.get(word);
    if (indexed) {
      if (indexed.texts.at(-1) !== number) indexed.texts.push(number);
      continue;
    }
    const added = { word, texts: [number] };
    words.set(word, added);
    const group = groups.get(groupOf(word));
    if (group) group.push(added);
    else groups.set(groupOf(word), [added]);
  }
}

/**
 * The rows whose text has every word of a query, or a name that may begin with it. Nothing tells that they aren't
 * indexed yet, or that nothing is asked for.
 */
export function rowsWithWords(
  rows: readonly ListRow[],
  name: IndexedText,
  query: FoldedQuery,
): readonly ListRow[] | undefined {
  if (query.text === "") return undefined;
  // The other words may stand in a second name, where the query goes on.
  if (query.mode === "start") return findRows(rows, name, wordsOfBeginning(query).slice(0, 1));
  return findRows(
    rows,
    name,
    query.words.map(({ text, beginnings }) =>
      beginnings ? { beginnings } : { words: [` ${text}`, `\n${text}`] },
    ),
  );
}

/** The rows with a name that may begin with the whole query. */
export function rowsWithNames(
  rows: readonly ListRow[],
  name: IndexedText,
  query: FoldedQuery,
): readonly ListRow[] | undefined {
  return query.text === "" ? undefined : findRows(rows, name, wordsOfBeginning(query));
}

/** The last word may be only half there. */
function wordsOfBeginning({ beginnings: [beginning] }: FoldedQuery): Sought[] {
  const words = beginning.split(/(?= )/);
  return words.map((word, place) => (place < words.length - 1 ? { words: [word] } : { beginnings: [word] }));
}

/** One of several spellings. */
type Sought = { words: readonly string[] } | { beginnings: readonly string[] };

function findRows(
  rows: readonly ListRow[],
  name: IndexedText,
  sought: readonly Sought[],
): readonly ListRow[] | undefined {
  const indexed = indexesOf(rows).get(name);
  if (!indexed) return undefined;
  const { index, numbers } = indexed;
  const wordsFound = new Uint16Array(index.rowOfText.length);
  const isFound = new Uint8Array(index.numbers.size);
  for (const [count, word] of sought.entries()) {
    const isLast = count === sought.length - 1;
    for (const texts of textsWith(index, word)) {
      for (const text of texts) {
        if (wordsFound[text] !== count) continue;
        wordsFound[text] = count + 1;
        if (isLast) isFound[index.rowOfText[text] ?? 0] = 1;
      }
    }
  }
  return rows.filter((_, place) => isFound[numbers[place] ?? 0] === 1);
}

function* textsWith({ words, groups }: WordIndex, sought: Sought): Generator<readonly number[], void> {
  if ("words" in sought) {
    for (const word of sought.words) yield words.get(word)?.texts ?? [];
    return;
  }
  for (const beginning of sought.beginnings) {
    for (const { word, texts } of groups.get(groupOf(beginning)) ?? []) {
      if (word.startsWith(beginning)) yield texts;
    }
  }
}
