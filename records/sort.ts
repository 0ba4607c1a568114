/*
 * Turns sort criteria into an order of records or of track rows. Each record or row gives a value
 * per criterion, the values become whole-number ranks, and `sortByColumns` orders the list by
 * columns of these ranks. Ranks and sorted lists of records are kept per list, which works only
 * while nobody changes a list in place. The comparing functions give the order of two media
 * directly, and both ways must stay in agreement. The generators yield between portions of work,
 * so that a caller can pause them.
 */
import { collatorFor, rankTextsInSteps } from "../shared/collate";
import { isPlainRecord } from "../shared/json";
import { type Steps, takeAllSteps } from "../shared/steps";
import { type Column, sortByColumns } from "./columns";
import { derived } from "./derived";
import { displayTitle, parseDuration, recordArtist, searchYear, trackArtist } from "./display";
import { mediaKinds } from "./kinds";
import type { BookDetails, MediaRecord } from "./record";
import type { ListRow } from "./rows";
import { discCount } from "./statistics";

/** Sorting by one of these lists songs instead of media. */
export const trackSortKeys = ["song", "trackPosition", "trackArtist", "duration", "counter"] as const;

/**
 * `printColumns1200` is this same array, so moving a key here also moves its printed column.
 */
export const sortKeys = [
  "shelf",
  "position",
  "kind",
  "artist",
  "title",
  "year",
  "count",
  "genres",
  "styles",
  "speed",
  ...trackSortKeys,
] as const;

type TrackSortKey = (typeof trackSortKeys)[number];
export type SortKey = (typeof sortKeys)[number];
export type SortDirection = "asc" | "desc";

export interface SortCriterion {
  key: SortKey;
  direction: SortDirection;
}

export const defaultSort: readonly Readonly<SortCriterion>[] = [
  { key: "shelf", direction: "asc" },
  { key: "position", direction: "asc" },
];

/** A key's values are all numbers or all texts; a blank text stands for none. */
type SortValue = string | number;

function isTrackKey(key: SortKey): key is TrackSortKey {
  return (trackSortKeys as readonly SortKey[]).includes(key);
}

/**
 * Extra properties pass here: `normalizeSort` drops them by copying two fields, while
 * `isValidSort` refuses them by counting.
 */
function isCriterion(value: unknown): value is SortCriterion {
  return (
    isPlainRecord(value) &&
    (sortKeys as readonly unknown[]).includes(value.key) &&
    (value.direction === "asc" || value.direction === "desc")
  );
}

/** A usable sort from anything: each known key once, or the default sort. */
export function normalizeSort(value: unknown): SortCriterion[] {
  // A map keeps the order of insertion, so the first mention of a key fixes both its rank among
  // the criteria and its direction.
  const criteria = new Map<SortKey, SortCriterion>();
  for (const entry of Array.isArray(value) ? value : []) {
    if (!isCriterion(entry) || criteria.has(entry.key)) continue;
    criteria.set(entry.key, { key: entry.key, direction: entry.direction });
  }
  // Copies keep a caller who changes the result from changing the shared default.
  return criteria.size > 0 ? [...criteria.values()] : defaultSort.map((criterion) => ({ ...criterion }));
}

/** Whether a stored sort is one as it stands. */
export function isValidSort(value: unknown): value is SortCriterion[] {
  return (
    Array.isArray(value) &&
    value.length > 0 &&
    value.every((entry) => isCriterion(entry) && Object.keys(entry).length === 2) &&
    new Set(value.map(({ key }) => key)).size === value.length
  );
}

export function usesTrackSort(value: unknown): boolean {
  return normalizeSort(value).some(({ key }) => isTrackKey(key));
}

/**
 * Comparing the JSON works because normalized criteria have `key` before `direction`, as the
 * default has. A value without any usable criterion counts as the default too.
 */
export function isDefaultSort(value: unknown): boolean {
  return JSON.stringify(normalizeSort(value)) === JSON.stringify(defaultSort);
}

export function sortValue(record: MediaRecord, key: SortKey): SortValue {
  switch (key) {
    case "shelf":
      return record.shelf.trim();
    case "position":
      return record.position.trim();
    case "kind":
      return mediaKinds.indexOf(record.kind);
    case "artist":
      return recordArtist(record);
    case "title":
      return displayTitle(record);
    case "year":
      return searchYear(record);
    case "count":
      // `??` keeps a count of 0 as a number that sorts before 1; only a missing count becomes
      // blank.
      return discCount(record) ?? "";
    case "genres":
      return record.genres?.join(", ") ?? "";
    case "styles":
      return record.styles?.join(", ") ?? "";
    case "speed":
      return (record.kind === "TB" ? record.tape_speed : null) ?? "";
    default:
      return "";
  }
}

/**
 * Rows of one album have equal values for a record key, so such a key leaves its tracks in their
 * given order.
 */
export function rowSortValue({ album, track }: ListRow, key: SortKey): SortValue {
  if (!isTrackKey(key)) return sortValue(album, key);
  if (track === null) return "";
  switch (key) {
    case "song":
      return track.title;
    case "trackPosition":
      return track.position;
    case "trackArtist":
      return trackArtist(album, track);
    case "duration":
      return parseDuration(track.duration) ?? "";
    case "counter":
      return album.kind === "MC" || album.kind === "TB" || album.kind === "VC" ? (track.counter ?? "") : "";
  }
}

function isBlank(value: SortValue): boolean {
  return typeof value === "string" && value.trim() === "";
}

/** Blank values come last in both directions. */
export function compareSortValues(
  a: SortValue,
  b: SortValue,
  direction: SortDirection,
  collator: Intl.Collator,
): number {
  // Decided before the direction is applied: a blank against "1985" gives 1 - 0 = 1 and stands
  // behind it, ascending or descending. Two blanks are equal.
  if (isBlank(a) || isBlank(b)) return Number(isBlank(a)) - Number(isBlank(b));
  const ascending =
    typeof a === "number" && typeof b === "number" ? a - b : collator.compare(String(a), String(b));
  return direction === "asc" ? ascending : -ascending;
}

/** The order of media by their place. */
export function compareLocation(a: MediaRecord, b: MediaRecord, collator: Intl.Collator): number {
  return (
    compareSortValues(a.shelf.trim(), b.shelf.trim(), "asc", collator) ||
    compareSortValues(a.position.trim(), b.position.trim(), "asc", collator) ||
    compareAtOnePlace(a, b, collator)
  );
}

/**
 * The id comes last and gives different ids a fixed order, so records with the same place don't
 * depend on the order of the input.
 */
function compareAtOnePlace(a: MediaRecord, b: MediaRecord, collator: Intl.Collator): number {
  return (
    compareBookVolumes(a, b, collator) ||
    mediaKinds.indexOf(a.kind) - mediaKinds.indexOf(b.kind) ||
    Number(a.id > b.id) - Number(a.id < b.id)
  );
}

const VOLUME_TYPES: readonly BookDetails["volume_type"][] = ["main", "special", "supplement"];

/** Puts the volumes of a series in their order; anything but two books stays as it is. */
export function compareBookVolumes(a: MediaRecord, b: MediaRecord, collator: Intl.Collator): number {
  if (a.kind !== "Buch" || b.kind !== "Buch") return 0;
  const [bookA, bookB] = [a.book ?? {}, b.book ?? {}];
  // Numbers count only where both books have one; otherwise the labels decide, then the titles.
  const numbered = typeof bookA.volume_sort === "number" && typeof bookB.volume_sort === "number";
  return (
    collator.compare(a.series ?? "", b.series ?? "") ||
    collator.compare(bookA.edition ?? "", bookB.edition ?? "") ||
    VOLUME_TYPES.indexOf(bookA.volume_type ?? "main") - VOLUME_TYPES.indexOf(bookB.volume_type ?? "main") ||
    (numbered ? Number(bookA.volume_sort) - Number(bookB.volume_sort) : 0) ||
    collator.compare(bookA.volume_label ?? "", bookB.volume_label ?? "") ||
    collator.compare(a.title, b.title)
  );
}

/**
 * For each list, its sorted versions by the name that `sortRecordsInSteps` makes of locale and
 * criteria.
 */
const sortedLists = derived((_records: readonly MediaRecord[]) => new Map<string, readonly MediaRecord[]>());

/** The records in order. The same list, sort and locale give the same result, which nobody may change. */
export function sortRecords(...list: Parameters<typeof sortRecordsInSteps>): readonly MediaRecord[] {
  return takeAllSteps(sortRecordsInSteps(...list));
}

export function* sortRecordsInSteps(
  records: readonly MediaRecord[],
  sort: readonly SortCriterion[] = defaultSort,
  locale = "de-DE",
): Steps<readonly MediaRecord[]> {
  // Records have no value for track keys. Song then artist sorts by artist alone; song alone falls
  // back to the place.
  const ofRecords = normalizeSort(sort).filter(({ key }) => !isTrackKey(key));
  const criteria = ofRecords.length > 0 ? ofRecords : defaultSort;
  const lists = sortedLists(records);
  const name = JSON.stringify([locale, criteria]);
  let sorted = lists.get(name);
  if (sorted === undefined) {
    // The default sort starts from the records themselves, which ends the recursion below after
    // one level.
    const byPlace = isDefaultSort(criteria);
    // Records that the criteria find equal stay in the order of their places.
    const list = byPlace ? records : yield* sortRecordsInSteps(records, defaultSort, locale);
    const columns: Column[] = [];
    // Ranks match records by index, so they must be taken from `list`, the array that is sorted in
    // the end, and not from `records`.
    for (const { key, direction } of criteria) {
      columns.push(rankColumn(yield* rankRecords(list, key, locale), direction));
    }
    yield;
    const collator = collatorFor(locale);
    // Only the default sort needs a comparison for ties; for other sorts `list` already has the
    // order of places.
    sorted = sortByColumns(list, columns, byPlace ? (a, b) => compareAtOnePlace(a, b, collator) : undefined);
    lists.set(name, sorted);
    // Sorted again, it is what it is.
    sortedLists(sorted).set(name, sorted);
  }
  return sorted;
}

/** Does the long part of any sort that somebody may choose next. */
export function* prepareSorts(records: readonly MediaRecord[], locale: string): Steps<void> {
  // Other sorts start from this same kept list, so they find the ranks made here and only have to
  // order the columns.
  const byPlace = yield* sortRecordsInSteps(records, defaultSort, locale);
  for (const key of sortKeys) if (!isTrackKey(key)) yield* rankRecords(byPlace, key, locale);
}

/** The part of a sorted list that passes a test; it needn't be sorted again. */
export function filterSorted(
  sorted: readonly MediaRecord[],
  passes: (record: MediaRecord) => boolean,
): readonly MediaRecord[] {
  const part = sorted.filter(passes);
  // Filtering keeps the order, so the part is its own result under each name for which the whole
  // list was. Entries with another list belong to other sorts and are passed over.
  for (const [name, list] of sortedLists(sorted)) if (list === sorted) sortedLists(part).set(name, part);
  return part;
}

/** Sorts rows by criteria of records and tracks. Equal rows keep their order. */
export function* sortRowsInSteps(
  rows: readonly ListRow[],
  criteria: readonly SortCriterion[],
  locale: string,
): Steps<ListRow[]> {
  const columns: Column[] = [];
  for (const { key, direction } of criteria) {
    const values = rows.map((row) => rowSortValue(row, key));
    yield;
    columns.push(rankColumn(yield* rankValues(values, collatorFor(locale)), direction));
  }
  yield;
  return sortByColumns(rows, columns);
}

/** For each value its rank from below, or nothing for a blank one. */
interface Ranks {
  ofValues: readonly (number | undefined)[];
  count: number;
}

const rankedKeys = derived((_records: readonly MediaRecord[]) => new Map<string, Ranks>());

const VALUES_OF_STEP = 1000;

/** Ranks are kept, because every sort by that key needs them. */
function* rankRecords(records: readonly MediaRecord[], key: SortKey, locale: string): Steps<Ranks> {
  const known = rankedKeys(records);
  // The direction isn't part of the name, because `rankColumn` turns the same ranks round for a
  // descending sort.
  const name = `${locale} ${key}`;
  let ranks = known.get(name);
  if (ranks === undefined) {
    const values: SortValue[] = [];
    for (const record of records) {
      values.push(sortValue(record, key));
      // A list of 2,500 records pauses twice here, after 1,000 and after 2,000.
      if (values.length % VALUES_OF_STEP === 0) yield;
    }
    ranks = yield* rankValues(values, collatorFor(locale));
    known.set(name, ranks);
  }
  return ranks;
}

function* rankValues(values: readonly SortValue[], collator: Intl.Collator): Steps<Ranks> {
  // One number is enough to tell a key with numbers; its other values are blank texts, which get
  // no rank. Without numbers, all values are texts, as the cast below says.
  const numbers = values.filter((value) => typeof value === "number");
  const ranks: ReadonlyMap<SortValue, number> =
    numbers.length > 0
      ? rankNumbers(numbers)
      : yield* rankTextsInSteps(values as readonly string[], collator);
  yield;
  return {
    ofValues: values.map((value) => (isBlank(value) ? undefined : ranks.get(value))),
    count: ranks.size,
  };
}

/** Ranks in the order of `compareSortValues`. */
function rankColumn({ ofValues, count }: Ranks, direction: SortDirection): Column {
  // The years 1985, 1989 and a blank have the ranks 0, 1 and none, with a count of 2. Ascending
  // gives 0, 1, 2 and descending 1, 0, 2: the blank stays last.
  return ofValues.map((rank) => (rank === undefined ? count : direction === "asc" ? rank : count - 1 - rank));
}

function rankNumbers(numbers: readonly number[]): Map<number, number> {
  // A typed array sorts by number, where a plain array would put 10 before 2. The set gives equal
  // numbers one rank: 10, 2, 10 becomes 2 → 0 and 10 → 1.
  const distinct = Float64Array.from(new Set(numbers)).sort();
  return new Map(Array.from(distinct, (number, rank) => [number, rank]));
}
