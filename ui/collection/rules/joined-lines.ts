import { derived } from "./derived";
import type { FoldedQuery } from "./names";
import type { ListRow } from "./rows";
import type { FieldQueries } from "./search-filters";
import type { FieldLines } from "./search-texts";

/*
 * The texts of a large collection lie all over the memory, and a search that looks at each of them mostly waits for the
 * memory. Joined into one text they are searched several times as fast.
 */

type FieldName = "artist" | "album" | "track";

const textOf: Readonly<Record<FieldName, (lines: FieldLines) => string>> = {
  artist: ({ artist, guests }) => artist + guests.join(""),
  album: ({ album }) => album,
  track: ({ titles }) => titles,
};

interface JoinedLines {
  text: string;
  /** Where the text of each row ends. */
  ends: Uint32Array;
}

const joinedLines = {
  artist: derived((rows: readonly ListRow[]) => join(rows, textOf.artist)),
  album: derived((rows: readonly ListRow[]) => join(rows, textOf.album)),
  track: derived((rows: readonly ListRow[]) => join(rows, textOf.track)),
};

function join(rows: readonly ListRow[], textOf: (lines: FieldLines) => string): JoinedLines {
  const texts = rows.map((row) => textOf(row.lines));
  const ends = new Uint32Array(rows.length);
  let end = 0;
  for (const [index, { length }] of texts.entries()) {
    end += length;
    ends[index] = end;
  }
  return { text: texts.join(""), ends };
}

/** Joins the texts of all fields beforehand, one at a time. */
export function* joinFieldLines(rows: readonly ListRow[]): Generator<unknown, void> {
  for (const lines of Object.values(joinedLines)) yield lines(rows);
}

/** The rows that may pass the queries for artist, album and track: all others surely don't. */
export function rowsToSearch(rows: readonly ListRow[], queries: FieldQueries): readonly ListRow[] {
  for (const name of ["artist", "album", "track"] as const) {
    const beginnings = queries[name] && beginningsIn(queries[name]);
    if (beginnings) return rowsHolding(rows, joinedLines[name](rows), beginnings);
  }
  return rows;
}

/** One of these stands in every text that fits; the longest word is the rarest. */
function beginningsIn({ mode, text, beginning, words }: FoldedQuery): readonly string[] | undefined {
  if (text === "") return undefined;
  if (mode === "start") return [beginning];
  return words.reduce((longest, word) => (word.text.length > longest.text.length ? word : longest))
    .beginnings;
}

function rowsHolding(
  rows: readonly ListRow[],
  { text, ends }: JoinedLines,
  beginnings: readonly string[],
): readonly ListRow[] {
  const holds = new Uint8Array(rows.length);
  for (const beginning of beginnings) {
    let row = 0;
    for (let place = text.indexOf(beginning); place >= 0; place = text.indexOf(beginning, ends[row])) {
      while ((ends[row] ?? text.length) <= place) row++;
      holds[row] = 1;
    }
  }
  return rows.filter((_, index) => holds[index] === 1);
}
