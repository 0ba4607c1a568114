import { expect, test } from "vitest";
import entries from "../../../web/data/zodozuda-catalog1200.json";

test("The shipped catalogue of comics has three series and two volumes without a number", () => {
  const series = [...new Set(entries.map((entry) => entry.series))];
  expect(series.map((name) => entries.filter((entry) => entry.series === name).length)).toEqual([18, 17, 11]);
  expect(new Set(entries.map((entry) => entry.id)).size).toBe(46);
  const unnumbered = entries.filter((entry) => entry.volume_label === null && entry.volume_sort === null);
  expect(unnumbered.map((entry) => entry.volume_type)).toEqual(["special", "supplement"]);
  expect(entries.filter((entry) => entry.volume_type === "main")).toHaveLength(44);
});
