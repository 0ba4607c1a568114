/*
 * Pins down how texts break into lines and how rows are spread over pages. Widths are counted in
 * letters and heights are plain numbers, so each expected result can be worked out by hand without
 * a browser's fonts. The wrapping cases call the wrap of printText1200, while the paging cases go
 * through a small helper that turns pages into short strings.
 */
import { expect, test } from "vitest";
import { paginateByShelf1200 } from "./paginate";
import { printText1200 } from "./print-text";

/** Every letter is one unit wide. */
const measure = (text: string) => [...text].length;

// Phrases are kept together even if a line could hold more: with 20 units "Die Hits des Jahres"
// would fit in 19, yet "Hits des Jahres 1985" needs exactly 20 and stays whole. Only a word wider
// than the column is cut, as 22 letters at width 8 into 8, 8 and 6. A width of NaN breaks nothing
// but still collapses spaces.
test.each<[text: string, width: number, field: string, lines: string[]]>([
  ["Die Hits des Jahres 1985", 20, "title", ["Die", "Hits des Jahres 1985"]],
  ["Best of (Live in Berlin) Deluxe", 18, "title", ["Best of", "(Live in Berlin)", "Deluxe"]],
  ["Eins, zwei: drei vier fünf sechs", 14, "title", ["Eins, zwei:", "drei vier", "fünf sechs"]],
  ["Konzert im Juli/August 1985 Live", 20, "title", ["Konzert im", "Juli/August 1985", "Live"]],
  ["Anna Berg & Karl Hofmann", 14, "artist", ["Anna Berg &", "Karl Hofmann"]],
  ["Chor der Oper, Wien & Anna Berg", 20, "artist", ["Chor der Oper, Wien", "& Anna Berg"]],
  ["Superkalifragilistisch", 8, "title", ["Superkal", "ifragili", "stisch"]],
  ["🎵🎵🎵", 2, "title", ["🎵🎵", "🎵"]],
  // Phrases that overlap give way, and none of the text is lost.
  ["(Anna & Karl) Berg", 13, "artist", ["(Anna &", "Karl) Berg"]],
  [" \n ", 5, "title", [""]],
  ["eins  zwei", Number.NaN, "title", ["eins zwei"]],
])("%j breaks into lines of %i", (text, width, field, lines) => {
  expect(printText1200.wrap(text, width, { measure, field })).toEqual(lines);
});

test("a title of a thousand words stays whole and within its column", () => {
  const text = Array.from({ length: 1000 }, (_, index) => `Wort${index}`).join(" ");
  const lines = printText1200.wrap(text, 60, { measure });
  // Joining with single spaces restores the text only if no word was cut, lost or doubled; the
  // longest has 7 letters.
  expect(lines.join(" ")).toBe(text);
  expect(Math.max(...lines.map(measure))).toBeLessThanOrEqual(60);
});

/** Rows such as "1:30" of a shelf and a height; a page as its headings and heights. */
function paginate(rows: string[], available: number, heading = 10): string[] {
  const [shelfOf, heightOf] = [0, 1].map((part) => (row: string) => row.split(":")[part] ?? "");
  const pages = paginateByShelf1200(
    rows,
    shelfOf as never,
    (row) => Number(heightOf?.(row)),
    available,
    heading,
  );
  // "=" marks the first heading of a shelf and "…" a repeated one. A page without rows becomes an
  // empty string.
  return pages.map((page) =>
    page
      .map((item) =>
        item.kind === "row" ? heightOf?.(item.row) : `${item.shelf}${item.continued ? "…" : "="}`,
      )
      .join(" "),
  );
}

test("a shelf that fits on a page is never split, and a longer one is headed on each of its pages", () => {
  const rows = ["1:30", "1:30", "2:50", "3:40", "3:40", "3:40"];
  // Shelf 1 takes 10 + 30 + 30 = 70, so shelf 2 with 60 moves to the next page. Shelf 3 needs 130
  // and must be split: 10 + 40 + 40 = 90, then a new heading and the last 40.
  expect(paginate(rows, 100)).toEqual(["1= 30 30", "2= 50", "3= 40 40", "3… 40"]);
  expect(paginate([], 100)).toEqual([""]);
  // Shelves come in numeric order with the empty one last, "a1" and "A1" stay apart, and both rows
  // of shelf 2 meet under one heading.
  expect(paginate(["10:1", ":1", "2:1", "a1:1", "A1:1", "1:1", "2:2"], 200)).toEqual([
    "1= 1 2= 1 2 10= 1 a1= 1 A1= 1 = 1",
  ]);
});

test("a row that fits exactly is kept, and one that never fits says so", () => {
  // Heading and row make 10 + 90 = 100, the whole page; 90.01 is already too much.
  expect(paginate(["1:90", "1:90"], 100)).toEqual(["1= 90", "1… 90"]);
  for (const height of ["90.01", "0", "NaN"]) {
    expect(() => paginate(["1:10", `2:${height}`], 100)).toThrow("Eine Tabellenzeile ist zu hoch.");
  }
  // A heading as high as the page is refused even without rows.
  expect(() => paginate([], 10)).toThrow("Der Seitenkopf lässt zu wenig Platz für die Liste.");
});
