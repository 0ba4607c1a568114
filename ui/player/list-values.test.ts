import { expect, test } from "vitest";
import { formatDuration1500, shuffleList, uniqueNonEmpty } from "./list-values";

test.each([
  [undefined, "0:00"],
  [-5, "0:00"],
  [59.9, "0:59"],
  [3599, "59:59"],
  [3725, "1:02:05"],
])("%s seconds read %s", (seconds, text) => {
  expect(formatDuration1500(seconds)).toBe(text);
});

test("a list is shuffled without losing a title", () => {
  const list = [1, 2, 3];
  expect(shuffleList(list, () => 0)).toEqual([2, 3, 1]);
  expect(shuffleList(list, () => 0.999)).toEqual(list);
  expect(() => shuffleList(list, () => 1)).toThrow("Random value must be in [0, 1)");
  expect(uniqueNonEmpty(["b", "a", "", "b", null, "c"])).toEqual(["b", "a", "c"]);
});
