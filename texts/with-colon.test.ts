import { afterEach, expect, test } from "vitest";
import { withColon } from "./with-colon";

afterEach(() => {
  document.documentElement.lang = "";
});

test("a colon has a space before it in French only, at which no line breaks", () => {
  const labels = ["fr", "de", "en"].map((language) => {
    document.documentElement.lang = language;
    return withColon("Format");
  });
  expect(labels).toEqual(["Format\u00a0:", "Format:", "Format:"]);
});
