import { derived } from "./derived";
import { firstMatches, type RowMatches, rowRelevance } from "./relevance";
import type { ListRow } from "./rows";
import type { SearchFilters } from "./search-filters";
import type { TypedTexts } from "./typed-texts";

/*
 * The first letter of a title finds most of a large collection, whose texts lie all over the memory. So what each
 * letter finds is gathered beforehand.
 */

interface LetterMatches extends RowMatches {
  rows: ListRow[];
  tiers: [number[]];
  names: string[];
}

const gathered = derived((_rows: readonly ListRow[]) => new Map<string, LetterMatches>());

/** What a search finds that asks for a single letter of titles and nothing else, if it is gathered already. */
export function letterMatches(
  rows: readonly ListRow[],
  { fields: { artist, album, track }, words }: TypedTexts,
): RowMatches | undefined {
  return track && !artist && !album && words.text === "" ? gathered(rows).get(track.text) : undefined;
}

interface LetterMatch {
  letter: string;
  rank: number;
  name: string;
}

/** One object for each letter, whose query is folded only once. */
const filtersOfLetters = new Map<string, SearchFilters>();

/** Kept for each row, because a change of the collection leaves almost all of them as they are. */
const lettersOf = derived((row: ListRow): readonly LetterMatch[] =>
  Array.from(new Set(row.lines.titles.match(/(?<=\n)./gu)), (letter) => {
    const filters = filtersOfLetters.get(letter) ?? { track: letter };
    filtersOfLetters.set(letter, filters);
    const { ranks, name } = rowRelevance(row, filters);
    return { letter, rank: ranks[0] ?? 3, name };
  }),
);

/** Gathers the matches of all letters, row by row, and finds the first of each. */
export function* gatherLetterMatches(
  rows: readonly ListRow[],
  { sort, locale }: SearchFilters,
): Generator<unknown, void> {
  if (gathered(rows).size > 0) return;
  const letters = new Map<string, LetterMatches>();
  for (const row of rows) {
    for (const { letter, rank, name } of lettersOf(row)) {
      const matches = letters.get(letter) ?? { rows: [], tiers: [[]], names: [] };
      matches.rows.push(row);
      matches.tiers[0].push(rank);
      matches.names.push(name);
      letters.set(letter, matches);
    }
    yield;
  }
  // Not before the last row, because half of the matches would pass for all.
  for (const [letter, matches] of letters) gathered(rows).set(letter, matches);
  for (const matches of letters.values()) yield firstMatches(matches, undefined, sort, locale);
}
