import { expect, test } from "vitest";
import type { SortCriterion, SortKey } from "../../records/sort";
import { chooseSortKey, swapCriteria } from "./sort-criteria";

const sort: SortCriterion[] = [
  { key: "shelf", direction: "asc" },
  { key: "position", direction: "desc" },
];
const write = (criteria: readonly SortCriterion[]) =>
  criteria.map(({ key, direction }) => `${key} ${direction}`).join(", ");

test.each<[what: string, row: number, key: SortKey | undefined, result: string]>([
  ["another row's key changes places with this one", 0, "position", "position desc, shelf asc"],
  ["a new key keeps the direction", 1, "artist", "shelf asc, artist desc"],
  ["the empty row adds a criterion", 2, "artist", "shelf asc, position desc, artist asc"],
  ["no key takes the criterion away", 0, undefined, "position desc"],
  ["the same key changes nothing", 1, "position", "shelf asc, position desc"],
  ["the empty row takes no key that is in use", 2, "shelf", "shelf asc, position desc"],
])("Choosing what to sort by: %s", (_, row, key, result) => {
  expect(write(chooseSortKey(sort, row, key))).toBe(result);
});

test("The last criterion stays, and none moves beyond the ends", () => {
  const last = sort.slice(0, 1);
  expect(chooseSortKey(last, 0, undefined)).toBe(last);
  expect(swapCriteria(sort, 0, -1)).toBe(sort);
  expect(swapCriteria(sort, 1, 2)).toBe(sort);
  expect(write(swapCriteria(sort, 1, 0))).toBe("position desc, shelf asc");
});
