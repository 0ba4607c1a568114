import { expect, test } from "vitest";
import { decodeCellText, escapeCellText } from "./xml-text";

test.each(["_x0041_", "_x0041_x0042_", "a__x005F_x000D_", "_x41_"])("%s comes back from a cell", (text) => {
  expect(decodeCellText(escapeCellText(text))).toBe(text);
});
