/** The order of all recordings by artist and title, which every search begins with. */
import type { Library } from "../library";
import { visitInTurns } from "../values";
import { type Compare, compareTexts, compareTracks, type Turn } from "./compare";
import type { SearchRow } from "./search-data";
import { sortedQueryRows } from "./sorted-rows";

/**
 * Sorts rows by artist and title, and gives each its rank. Rows that have one from an earlier sorting aren't compared
 * again; the others are put between them.
 */
export async function rankTracks(
  library: Library,
  rows: readonly SearchRow[],
  turn: Turn,
): Promise<SearchRow[]> {
  const compareRecords = compareTracks(library);
  const compare: Compare<SearchRow> = (a, b) => compareRecords(a.record, b.record);
  const known = sortByRank(rows);
  await turn();
  const fresh = rows.filter(({ rank }) => rank === undefined);
  if (fresh.length === 0) return known;
  const sorted = await insertRows(known, await sortByNames(library, fresh, turn), compare, turn);

  const ranks: number[] = [];
  await visitInTurns(sorted, turn, (row) => {
    const index = ranks.length;
    const previous = sorted[index - 1];
    const isRanked = previous?.rank !== undefined && row.rank !== undefined;
    const isSame = previous && (isRanked ? previous.rank === row.rank : compare(previous, row) === 0);
    ranks.push(isSame ? (ranks[index - 1] ?? 0) : index);
  });
  // All at once, because a search may be cancelled at any turn.
  for (const [index, row] of sorted.entries()) row.rank = ranks[index] ?? 0;
  return sorted;
}

/** The rows that have a rank, each put in its place by counting those before it. */
function sortByRank(rows: readonly SearchRow[]): SearchRow[] {
  const ranked = rows.filter(({ rank }) => rank !== undefined);
  const last = ranked.reduce((most, { rank = 0 }) => Math.max(most, rank), 0);
  const places = new Uint32Array(last + 2);
  for (const { rank = 0 } of ranked) places[rank + 1] = (places[rank + 1] ?? 0) + 1;
  for (let rank = 1; rank <= last; rank++) places[rank] = (places[rank] ?? 0) + (places[rank - 1] ?? 0);
  const sorted = new Array<SearchRow>(ranked.length);
  for (const row of ranked) {
    const { rank = 0 } = row;
    const place = places[rank] ?? 0;
    sorted[place] = row;
    places[rank] = place + 1;
  }
  return sorted;
}

/** Sorts each artist's name only once, and then the titles of each. */
async function sortByNames(library: Library, rows: readonly SearchRow[], turn: Turn): Promise<SearchRow[]> {
  const compare = compareTexts(library);
  const rowsOf = new Map<string, SearchRow[]>();
  for (const row of rows) {
    const { artist } = row.record;
    const others = rowsOf.get(artist);
    if (others) others.push(row);
    else rowsOf.set(artist, [row]);
  }
  const artists = await sortedQueryRows([...rowsOf.keys()], compare, turn);
  const sorted: SearchRow[] = [];
  for (let index = 0; index < artists.length; ) {
    // Names that differ only in letter case or accents are one artist.
    const [name = ""] = artists.slice(index, index + 1);
    const own: SearchRow[] = [];
    for (; index < artists.length && compare(name, artists[index] ?? "") === 0; index++) {
      own.push(...(rowsOf.get(artists[index] ?? "") ?? []));
    }
    sorted.push(...(await sortedQueryRows(own, (a, b) => compare(a.record.title, b.record.title), turn)));
  }
  return sorted;
}

/** Puts sorted rows into a sorted list, behind those that are equal. */
async function insertRows(
  list: readonly SearchRow[],
  rows: readonly SearchRow[],
  compare: Compare<SearchRow>,
  turn: Turn,
): Promise<SearchRow[]> {
  if (list.length === 0) return [...rows];
  const all: SearchRow[] = [];
  let from = 0;
  await visitInTurns(rows, turn, (row) => {
    let [start, end] = [from, list.length];
    while (start < end) {
      const middle = (start + end) >> 1;
      const other = list[middle];
      if (other && compare(other, row) <= 0) start = middle + 1;
      else end = middle;
    }
    for (; from < start; from++) all.push(list[from] as SearchRow);
    all.push(row);
  });
  return all.concat(list.slice(from));
}
