import { expect, test } from "vitest";
import { reduceLanguage } from "./languages";

test.each([
  ["de-AT", "de"],
  [" PT_br ", "pt"],
  ["zh-CN", undefined],
  ["", undefined],
  [1031, undefined],
])("the language of %j is %s", (value, language) => {
  expect(reduceLanguage(value)).toBe(language);
});
