/** The orders in which searches list their recordings. Each is made when it is first asked for, and then kept. */
import type { MusicQuery1500, MusicRecord1500, MusicSortKey } from "../../shared/music";
import type { Library } from "../library";
import { trackOrdinal } from "../values";
import type { QueryJob } from "./jobs";
import type { SearchData, SearchRow } from "./search-data";
import { sortedQueryRows } from "./sorted-rows";

type Compare<Item> = (a: Item, b: Item) => number;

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

/** Compares texts as lists show them. Neighbours are often equal, which is found out much faster by itself. */
function compareTexts({ collator }: Library): Compare<string> {
  return (a, b) => (a === b ? 0 : collator.compare(a, b));
}

export function compareTracks(library: Library): Compare<MusicRecord1500> {
  const compare = compareTexts(library);
  return (a, b) => compare(a.artist, b.artist) || compare(a.title, b.title);
}

function compareAlbums(library: Library): Compare<MusicRecord1500> {
  const compare = compareTexts(library);
  return (a, b) =>
    compare(a.album, b.album) ||
    compare(a.artist, b.artist) ||
    trackOrdinal(a.discNumber) - trackOrdinal(b.discNumber) ||
    trackOrdinal(a.trackNumber) - trackOrdinal(b.trackNumber) ||
    compare(a.title, b.title);
}

/** All rows in the order that a search asks for. */
export async function orderedRows(
  library: Library,
  data: SearchData,
  query: Pick<MusicQuery1500, "sortBy" | "sortDirection" | "view">,
  job: QueryJob,
): Promise<readonly SearchRow[]> {
  const key = sortKeyOf(query);
  const isDescending = query.sortDirection === "desc";
  const view = query.view === "albums" ? "albums" : "tracks";
  const name = key ? `${key} ${isDescending}` : view;
  let rows = data.orders.get(name);
  if (!rows) {
    const compare = (view === "albums" ? compareAlbums : compareTracks)(library);
    rows = key
      ? await sortByKey(library, data, { key, isDescending }, job)
      : await sortedQueryRows(data.rows, (a, b) => compare(a.record, b.record), job.turn);
    data.orders.set(name, rows);
  }
  return rows;
}

async function sortByKey(
  library: Library,
  data: SearchData,
  { isDescending, key }: { key: MusicSortKey; isDescending: boolean },
  job: QueryJob,
): Promise<SearchRow[]> {
  const readValue = sortValues(library, data, key);
  const compareText = compareTexts(library);
  const compareTrack = compareTracks(library);

  function compareValues(a: SortValue, b: SortValue): number {
    if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined);
    const order = typeof a === "number" ? a - Number(b) : compareText(a, String(b));
    return isDescending ? -order : order;
  }

  const entries = data.rows.map((row) => ({ row, value: readValue(row.record) || undefined }));
  const sorted = await sortedQueryRows(
    entries,
    (a, b) =>
      compareValues(a.value, b.value) ||
      compareTrack(a.row.record, b.row.record) ||
      compareText(a.row.record.id, b.row.record.id),
    job.turn,
  );
  return sorted.map(({ row }) => row);
}

function sortValues(
  library: Library,
  { genres }: SearchData,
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
