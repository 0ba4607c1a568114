import type { SortCriterion, SortKey } from "../../records/sort";

/**
 * Puts a key into a row of a list of criteria. The row behind the last one adds a criterion; no key takes one away, but
 * never the last. A key of another row changes places with this one. The same list comes back when nothing changes.
 */
export function chooseSortKey(
  sort: readonly SortCriterion[],
  row: number,
  key: SortKey | undefined,
): readonly SortCriterion[] {
  const current = sort[row];
  if (key === undefined) return current && sort.length > 1 ? sort.toSpliced(row, 1) : sort;
  const place = sort.findIndex((criterion) => criterion.key === key);
  if (place >= 0) return current ? swapCriteria(sort, row, place) : sort;
  return current ? sort.with(row, { ...current, key }) : [...sort, { key, direction: "asc" }];
}

export function swapCriteria(
  sort: readonly SortCriterion[],
  row: number,
  other: number,
): readonly SortCriterion[] {
  const [one, two] = [sort[row], sort[other]];
  return one && two && one !== two ? sort.with(row, two).with(other, one) : sort;
}
