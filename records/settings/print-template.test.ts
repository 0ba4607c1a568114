/*
 * Covers the stored print template from both sides: normalising migrates older versions and
 * corrects single fields, while validating accepts or refuses the value as it stands. Most cases
 * spread a small change over one complete template whose values differ from the defaults, so a
 * field that falls back to its default is noticed. The changes are therefore to be read together
 * with that template, above all with its version 3 and its own sort.
 */
import { expect, test } from "vitest";
import { defaultSort } from "../sort";
import {
  defaultPrintColumns1200,
  normalizePrintTemplate1200,
  type PrintTemplate1200,
  validatePrintTemplate1200,
} from "./print-template";

const png = "data:image/png;base64,";
/**
 * Has the title in front, unlike the template below; stored with version 2, this order is replaced
 * by the default columns.
 */
const legacyColumns = ["title", "shelf", "position", "kind", "artist", "year", "count"];

/** A template that is nowhere at its defaults. */
const own: PrintTemplate1200 = {
  version: 3,
  sort: [{ key: "duration", direction: "desc" }],
  orientation: "landscape",
  fontSize: 10,
  lines: ["#ABCDEF", "#000000", "#ffffff", "#123abc"].map((color) => ({
    text: "",
    font: "mono",
    size: 7,
    bold: false,
    italic: true,
    color,
    align: "right",
  })),
  left: { data: `${png}AAA=`, width: 40 },
  right: { data: "", width: 10 },
  columns: ["shelf", "position", "kind", "artist", "title", "year", "count"],
  showDate: false,
  showCount: false,
  showPageNumbers: false,
};

test("A valid template stays as it is, and anything else gives the whole default one", () => {
  expect(normalizePrintTemplate1200(own)).toEqual(own);
  expect(validatePrintTemplate1200(own)).toEqual([]);

  const standard = normalizePrintTemplate1200({});
  const line = { font: "sans", size: 11, bold: false, italic: false, color: "#172b3a", align: "center" };
  // Only the first of the four header lines has text, and it is larger and bold; the other three
  // share one object, which is enough for a comparison by value.
  expect(standard).toEqual({
    version: 3,
    sort: defaultSort,
    orientation: "portrait",
    fontSize: 9,
    lines: [{ ...line, text: "Klangfach", size: 20, bold: true }, ...Array(3).fill({ ...line, text: "" })],
    left: { data: "", width: 24 },
    right: { data: "", width: 24 },
    columns: defaultPrintColumns1200,
    showDate: true,
    showCount: true,
    showPageNumbers: true,
  });
  expect(validatePrintTemplate1200(standard)).toEqual([]);
  // An array around a valid template is refused too; its content is not unpacked.
  for (const value of [null, [own], "text"]) {
    expect(normalizePrintTemplate1200(value)).toEqual(standard);
    expect(validatePrintTemplate1200(value)).toEqual(["Druckvorlage ungültig"]);
  }
});

// Numbers out of range move to the nearest limit, such as a font size of 99 to 16 or a width of 5
// to 10, but NaN gives the default 9. Unknown and repeated columns go, and shelf and position are
// put in front when they are absent. Unusable picture data is emptied without losing the width.
test.each<[stored: object, normalized: Partial<PrintTemplate1200>]>([
  [
    { version: 2, fontSize: 10 },
    { fontSize: 9, sort: own.sort },
  ],
  [{ version: 2, columns: legacyColumns }, { columns: [...defaultPrintColumns1200] }],
  [{ version: 1 }, { sort: [...defaultSort] }],
  [{ columns: ["artist", "none", "title", "artist"] }, { columns: ["shelf", "position", "artist", "title"] }],
  [{ columns: [] }, { columns: ["shelf", "position"] }],
  [{ columns: undefined }, { columns: [...defaultPrintColumns1200] }],
  [{ fontSize: 99 }, { fontSize: 16 }],
  [{ fontSize: Number.NaN }, { fontSize: 9 }],
  [{ left: { data: "data:image/gif;base64,A", width: 50 } }, { left: { data: "", width: 40 } }],
  [{ left: { data: png.padEnd(700_001, "A"), width: 5 } }, { left: { data: "", width: 10 } }],
])("A stored template is migrated and corrected: %j", (stored, normalized) => {
  // Only the named fields are compared. An undefined in a row overwrites the field of the base
  // template, which is how a missing one is tried.
  expect(normalizePrintTemplate1200({ ...own, ...stored })).toMatchObject(normalized);
});

test("A header line becomes one line of at most 200 characters", () => {
  const texts = ["a\r\n\nb", "a".repeat(250), 5, ""].map((text) => ({ text, color: "red" }));
  // A run of line breaks becomes a single space, a text that is no string becomes empty, and the
  // fifth line is dropped.
  const { lines } = normalizePrintTemplate1200({ lines: [...texts, { text: "fifth" }] });
  expect(lines.map(({ text }) => text)).toEqual(["a b", "a".repeat(200), "", ""]);
  expect(lines[0]?.color).toBe("#172b3a");
});

test("A stored template is valid when every field is", () => {
  const [line] = own.lines;
  // Replaces the first line only and keeps the count at four, so that a refusal comes from the
  // change itself.
  const withLine = (change: object) => ({ lines: [{ ...line, ...change }, ...own.lines.slice(1)] });
  const valid = [
    { version: 2 },
    { version: 1, sort: undefined, columns: ["title", "artist"] },
    withLine({ text: "a".repeat(200) }),
  ];
  // Several cases lie just past a limit: size 17, 201 characters, width 41. Columns without shelf
  // and position are refused for version 2, though version 1 may have them.
  const invalid = [
    { version: 4 },
    { version: 1 },
    { version: 2, columns: ["title", "artist"] },
    { version: 1, sort: undefined, columns: [] },
    { version: 1, sort: undefined, columns: ["title", "title"] },
    { columns: ["shelf", "position", "none"] },
    { sort: [] },
    { sort: [{ key: "title", direction: "asc", extra: 1 }] },
    { orientation: "" },
    { fontSize: 17 },
    { fontSize: Number.NaN },
    { lines: own.lines.slice(1) },
    withLine({ text: "a".repeat(201) }),
    withLine({ text: "a\nb" }),
    withLine({ color: "#12345" }),
    withLine({ size: 6 }),
    { left: { data: "", width: 41 } },
    { right: undefined },
    { showDate: undefined },
  ];
  const messages = (change: object) => validatePrintTemplate1200({ ...own, ...change });
  expect(valid.flatMap(messages)).toEqual([]);
  // Filtering for cases without a message makes a failure show the very changes that were wrongly
  // accepted.
  expect(invalid.filter((change) => messages(change).length === 0)).toEqual([]);
});
