import { expect, test } from "vitest";
import { editDistance } from "./suggestions";

test.each([
  ["abba", "abba", 0],
  ["abba", "aba", 1],
  ["abba", "baba", 2],
  ["abba", "acdc", 3],
  ["abba", "abbasong", 3],
  ["", "ab", 2],
])("%j is as far from %j as %i typing errors", (a, b, distance) => {
  expect([editDistance(a, b), editDistance(b, a)]).toEqual([distance, distance]);
});
