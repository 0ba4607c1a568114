/** The orders in which searches list their recordings. Each is made when it is first asked for, and then kept. */
import type { MusicGenre1500, MusicQuery1500, MusicRecord1500, MusicSortKey } from "../../shared/music";
import type { Library } from "../library";
import { visitInTurns } from "../values";
import { type Compare, compareAlbums, compareTexts, type Turn } from "./compare";
import { orderOf, type SearchData, type SearchRow } from "./search-data";
import { sortedQueryRows } from "./sorted-rows";

/** By what a row is sorted; nothing where the recording has no such value. */
type SortValue = string | number | undefined;

const sortKeys: readonly unknown[] = ["artist", "title", "year", "genre", "album"] satisfies MusicSortKey[];

export function sortKeyOf({ sortBy }: Pick<MusicQuery1500, "sortBy">): MusicSortKey | undefined {
  return sortKeys.includes(sortBy) ? sortBy : undefined;
}

/** The year of a recording; 0 when there is none. */
export function yearOf({ year }: MusicRecord1500): number {
  return Number.parseInt(String(year), 10) || 0;
}

/**
 * The order that a search asks for, as the rows' places. A list of albums keeps them whole, whatever they are sorted by.
 */
export async function readOrder(
  library: Library,
  data: SearchData,
  query: Pick<MusicQuery1500, "sortBy" | "sortDirection" | "view">,
  turn: Turn,
): Promise<Uint32Array> {
  const { genres, orders, rows } = data;
  const key = sortKeyOf(query);
  const isDescending = query.sortDirection === "desc";
  const hasAlbums = query.view === "albums";
  const base = hasAlbums ? "albums" : "tracks";
  const name = key ? `${base} ${key} ${isDescending}` : base;
  const known = orders.get(name);
  if (known) return known;
  const compare = compareAlbums(library);
  const sorted = key
    ? await sortByValue(library, {
        // Of equal rows the sorting keeps the order.
        rows: hasAlbums ? rowsAt(rows, await readOrder(library, data, { view: "albums" }, turn)) : rows,
        readValue: sortValues(library, genres, key),
        isDescending,
        compareEqual: hasAlbums ? () => 0 : compareRanks(library),
        turn,
      })
    : await sortedQueryRows(rows, (a, b) => compare(a.record, b.record), turn);
  const order = orderOf(rows, sorted);
  orders.set(name, order);
  return order;
}

/** Written into a list of its full length, which takes a fifth of the time of any other way. */
export function rowsAt(rows: readonly SearchRow[], places: Uint32Array): SearchRow[] {
  const found = new Array<SearchRow>(places.length);
  for (let index = 0; index < places.length; index++) found[index] = rows[places[index] ?? 0] as SearchRow;
  return found;
}

/** A playlist's recordings in its own order. */
export async function inListOrder(
  rows: readonly SearchRow[],
  ids: ReadonlySet<string>,
  turn: Turn,
): Promise<SearchRow[]> {
  const places = new Map([...ids].map((id, place) => [id, place]));
  const placeOf = ({ record }: SearchRow) => places.get(record.id) ?? 0;
  return sortedQueryRows(rows, (a, b) => placeOf(a) - placeOf(b), turn);
}

function compareRanks(library: Library): Compare<SearchRow> {
  const compareText = compareTexts(library);
  return (a, b) => (a.rank ?? 0) - (b.rank ?? 0) || compareText(a.record.id, b.record.id);
}

interface ValueOrder {
  rows: readonly SearchRow[];
  readValue(record: MusicRecord1500): SortValue;
  isDescending: boolean;
  /** Tells which of two rows with the same value comes first. */
  compareEqual: Compare<SearchRow>;
  turn: Turn;
}

async function sortByValue(
  library: Library,
  { compareEqual, isDescending, readValue, rows, turn }: ValueOrder,
): Promise<SearchRow[]> {
  const compareText = compareTexts(library);

  function compareValues(a: SortValue, b: SortValue): number {
    if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined);
    const order = typeof a === "number" ? a - Number(b) : compareText(a, String(b));
    return isDescending ? -order : order;
  }

  const entries: { readonly row: SearchRow; readonly value: SortValue }[] = [];
  await visitInTurns(rows, turn, (row) => {
    entries.push({ row, value: readValue(row.record) || undefined });
  });
  const sorted = await sortedQueryRows(
    entries,
    (a, b) => compareValues(a.value, b.value) || compareEqual(a.row, b.row),
    turn,
  );
  return sorted.map(({ row }) => row);
}

function sortValues(
  library: Library,
  genres: readonly MusicGenre1500[],
  key: MusicSortKey,
): (record: MusicRecord1500) => SortValue {
  if (key === "year") return yearOf;
  if (key !== "genre") return (record) => record[key].trim();
  const names = new Map(genres.map(({ id, name }) => [id, name]));
  return (record) =>
    record.genres
      .filter((id) => id !== "unknown")
      .map((id) => names.get(id) ?? id)
      .sort(library.collator.compare)
      .join(", ");
}
