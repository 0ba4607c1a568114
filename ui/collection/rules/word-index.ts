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

interface WordIndex {
  /** For each text the place of its row. */
  rowOfText: number[];
  /**
   * The texts of each word, by number. With the word stands what comes before it in folded lines: a line end where a
   * name begins, else a space. Words that begin alike are together.
   */
  textsOfWord: Map<string, Map<string, number[]>>;
}

const indexesOf = derived((_rows: readonly ListRow[]) => new Map<IndexedText, WordIndex>());

const groupOf = (word: string) => word.slice(0, 2);

/** Indexes the words of all rows, row by row. */
export function* indexWords(rows: readonly ListRow[], name: IndexedText): Generator<undefined, void> {
  const indexes = indexesOf(rows);
  if (indexes.has(name)) return;
  const index: WordIndex = { rowOfText: [], textsOfWord: new Map() };
  for (const [place, row] of rows.entries()) {
    for (const text of textsOf[name](row)) addText(index, text, place);
    yield;
  }
  // Not before the last row, because half of the rows would pass for all.
  indexes.set(name, index);
}

function addText({ rowOfText, textsOfWord }: WordIndex, text: string, row: number): void {
  const number = rowOfText.push(row) - 1;
  for (const word of text.match(/[ \n][^ \n]+/g) ?? []) {
    let group = textsOfWord.get(groupOf(word));
    if (!group) {
      group = new Map();
      textsOfWord.set(groupOf(word), group);
    }
    const texts = group.get(word);
    if (!texts) group.set(word, [number]);
    else if (texts.at(-1) !== number) texts.push(number);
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
  if (query.text === "" || query.mode === "start") return rowsWithNames(rows, name, query);
  return findRows(
    rows,
    name,
    query.words.map(({ text, beginnings }) =>
      beginnings ? { beginnings } : { words: [` ${text}`, `\n${text}`] },
    ),
  );
}

/** The rows with a name that begins with the query. Of several words, only the first is looked for. */
export function rowsWithNames(
  rows: readonly ListRow[],
  name: IndexedText,
  { text, beginning }: FoldedQuery,
): readonly ListRow[] | undefined {
  if (text === "") return undefined;
  const [first = "", ...others] = beginning.split(" ");
  return findRows(rows, name, [others.length > 0 ? { words: [first] } : { beginnings: [first] }]);
}

/** One of several spellings. */
type Sought = { words: readonly string[] } | { beginnings: readonly string[] };

function findRows(
  rows: readonly ListRow[],
  name: IndexedText,
  sought: readonly Sought[],
): readonly ListRow[] | undefined {
  const index = indexesOf(rows).get(name);
  if (!index) return undefined;
  const { rowOfText, textsOfWord } = index;
  const wordsFound = new Uint16Array(rowOfText.length);
  const isFound = new Uint8Array(rows.length);
  for (const [count, word] of sought.entries()) {
    const isLast = count === sought.length - 1;
    for (const texts of textsWith(textsOfWord, word)) {
      for (const text of texts) {
        if (wordsFound[text] !== count) continue;
        wordsFound[text] = count + 1;
        if (isLast) isFound[rowOfText[text] ?? 0] = 1;
      }
    }
  }
  return rows.filter((_, row) => isFound[row] === 1);
}

function* textsWith(
  textsOfWord: WordIndex["textsOfWord"],
  sought: Sought,
): Generator<readonly number[], void> {
  if ("words" in sought) {
    for (const word of sought.words) yield textsOfWord.get(groupOf(word))?.get(word) ?? [];
    return;
  }
  for (const beginning of sought.beginnings) {
    for (const [word, texts] of textsOfWord.get(groupOf(beginning)) ?? []) {
      if (word.startsWith(beginning)) yield texts;
    }
  }
}
