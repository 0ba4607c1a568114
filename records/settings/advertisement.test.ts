/*
 * Checks how unknown input turns into an advertisement: text and logo are cleaned separately, and
 * whatever does not fit becomes an empty string. The last test starts from such an empty result
 * and asks which single fields make it visible.
 */
import { expect, test } from "vitest";
import { hasAdvertisement1950, sanitizeAdvertisement1950 } from "./advertisement";

const png = "data:image/png;base64,";

// The emoji takes two UTF-16 units, so 119 letters and it make 121; a cut at exactly 120 would
// leave half a character.
test.each([
  ["three lines", "one\r\ntwo\rthree", "one\ntwo"],
  ["a long line", `${"a".repeat(130)}\nb`, `${"a".repeat(120)}\nb`],
  ["a character where the line is cut", `${"a".repeat(119)}😀`, "a".repeat(119)],
  ["control characters", "\u0000a\u000b\tb\u001f", "a\tb"],
  ["a line feed at the edge", " \n a \n", "a"],
  ["no text", 5, ""],
])("An advertisement's text is sanitised: %s", (_, text, left) => {
  expect(sanitizeAdvertisement1950({ left: text })).toEqual({ logo: "", left, right: "" });
});

test("A logo is a PNG or JPEG picture as a data address, or it is dropped", () => {
  const logoOf = (logo: unknown) => sanitizeAdvertisement1950({ logo }).logo;
  // The limit counts the whole address with its prefix: 1,800,000 characters pass, one more does
  // not.
  const valid = [`${png}A`, "data:image/jpeg;base64,+/==", png.padEnd(1_800_000, "A")];
  const invalid = [
    png,
    `${png}==`,
    `${png}A===`,
    `${png}A"onerror="`,
    `${png}A\n`,
    "data:image/webp;base64,A",
    "https://example.org/a.png",
    png.padEnd(1_800_001, "A"),
    null,
  ];
  expect(valid.map(logoOf)).toEqual(valid);
  expect(invalid.map(logoOf)).toEqual(invalid.map(() => ""));
});

test("Only a logo or a text that shows counts as an advertisement", () => {
  const empty = sanitizeAdvertisement1950([]);
  expect(empty).toEqual({ logo: "", left: "", right: "" });
  // These changes bypass the sanitiser, so blank text has to be recognised by the check itself.
  expect(
    [{}, { left: " \n " }, { right: "a" }, { logo: `${png}A` }].map((change) =>
      hasAdvertisement1950({ ...empty, ...change }),
    ),
  ).toEqual([false, false, true, true]);
});
