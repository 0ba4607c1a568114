/*
 * Holds the id lists and the entries together, for both products at all three levels.
 */
import { expect, test } from "vitest";
import { developmentHistoryDocument1010, historyEntries } from "./history";

test.each(["kf", "diz"] as const)("each level of %s tells all of the shorter one, in order", (product) => {
  const levels = [0, 1, 2].map((level) => historyEntries(product, level).map(({ id }) => id));
  // An id without an entry, or one listed out of entry order, fails here.
  expect(levels).toEqual(developmentHistoryDocument1010.levels[product]);
  expect(levels[1]).toEqual(expect.arrayContaining(levels[0] ?? []));
  expect(levels[2]).toEqual(expect.arrayContaining(levels[1] ?? []));
});
