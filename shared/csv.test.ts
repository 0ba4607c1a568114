import { expect, test } from "vitest";
import { csvCell } from "./csv";

test.each([
  ["", '""'],
  [19.05, '"19.05"'],
  ['sagt "ja"', '"sagt ""ja"""'],
  ["=1+1", `"'=1+1"`],
  [" \t-1", `"' \t-1"`],
  ["'n Abend", `"''n Abend"`],
  ["a=b", '"a=b"'],
])("the cell of %j can't become a formula", (value, cell) => {
  expect(csvCell(value)).toBe(cell);
});
