import { expect, test } from "vitest";
import { sortedQueryRows } from "./sorted-rows";

test("long lists are sorted in parts as in one go, and equal rows keep their order", async () => {
  const rows = Array.from({ length: 5000 }, (_, index) => ({ key: (index * 7919) % 613, index }));
  const compare = (a: { key: number }, b: { key: number }) => a.key - b.key;
  let turns = 0;
  const sorted = await sortedQueryRows(rows, compare, async () => {
    turns++;
  });
  expect(sorted).toEqual([...rows].sort(compare));
  expect(turns).toBeGreaterThan(20);
  expect(await sortedQueryRows([], compare, async () => {})).toEqual([]);
});
