/*
 * Pins down how the folds of text differ by running each sample through all of them and comparing
 * the results in one object. A table gives the usual result and the exceptions by fold, so a
 * change to one fold shows in every row that it touches. Separate tests cover absent values, vinyl
 * remarks in album titles, places and field labels.
 */
import { expect, test } from "vitest";
import {
  artistKey,
  fieldLabelKey1988,
  foldLocationText,
  foldName,
  foldPlain,
  foldText,
  matchText,
  norm,
  normalizeAlbumTitle,
  normalizeSearchText,
  normalizeSpoken,
  searchValue,
} from "./text";

/**
 * The keys serve as names for the exceptions in the table below. A fold added here is checked
 * against every row and needs an exception wherever it departs from the usual result.
 */
const folds = {
  foldText,
  foldPlain,
  normalizeSearchText,
  foldName,
  normalizeSpoken,
  normalizeAlbumTitle,
  norm,
  searchValue,
  matchText,
  artistKey,
};

// A fold that the third column leaves out must give the second: for "AC/DC" norm has to return "ac
// dc", while the four listed there return "acdc".
test.each<[text: string, folded: string, elsewhere: Partial<Record<keyof typeof folds, string>>]>([
  [
    "Motörhead – Ace of Spades!",
    "motorhead ace of spades",
    {
      normalizeAlbumTitle: "motorhead ace spades",
      matchText: "motörhead ace of spades",
      artistKey: "motörhead ace of spades",
    },
  ],
  [
    "Straße",
    "strasse",
    {
      normalizeAlbumTitle: "straße",
      norm: "straße",
      searchValue: "straße",
      matchText: "straße",
      artistKey: "straße",
    },
  ],
  ["Фойе  ИЖОРА", "фоие ижора", { matchText: "фойе ижора", artistKey: "фойе ижора" }],
  ["ΟΔΟΣ", "οδος", { normalizeSpoken: "οδοσ" }],
  [
    " …A1--ß (Ł)  ",
    "a1 ss ł",
    {
      foldPlain: "a1 ss l",
      normalizeSearchText: "a1 ss l",
      foldName: "a1 ss l",
      normalizeAlbumTitle: "a1 ß ł",
      norm: "a1 ß ł",
      searchValue: "a1 ß l",
      matchText: "a1 ß ł",
      artistKey: "a1 ß ł",
    },
  ],
  ["Don’t", "don t", { normalizeSpoken: "dont" }],
  ["ﬁne", "ﬁne", { norm: "fine", searchValue: "fine", matchText: "fine", artistKey: "fine" }],
  [
    "Paraŀlel ½",
    "paraŀlel ½",
    {
      norm: "paral lel 1 2",
      searchValue: "paral lel 1 2",
      matchText: "paral lel 1 2",
      artistKey: "paral lel 1 2",
    },
  ],
  ["हिंदी", "हद", { norm: "ह द", searchValue: "ह द", matchText: "ह द", artistKey: "ह द" }],
  [
    "AC/DC",
    "ac dc",
    { normalizeSearchText: "acdc", foldName: "acdc", searchValue: "acdc", artistKey: "acdc" },
  ],
  ["zZ-CCR (2)", "zz ccr 2", { foldName: "creedence clearwater revival" }],
  ["The Wall (White Vinyl)", "the wall white vinyl", { normalizeAlbumTitle: "wall" }],
  ["…", "", {}],
])("%s folds to %s, and elsewhere to %o", (text, folded, elsewhere) => {
  // After so many texts they are folded in another way.
  const repeated = Array.from({ length: 1001 }, () => text);
  // The set leaves one entry if all 1001 results agree. Were they to differ, " or " would join
  // them into a text that fails the comparison.
  const results = Object.entries(folds).map(([name, fold]) => [
    name,
    [...new Set(repeated.map((text) => fold(text)))].join(" or "),
  ]);
  // Exceptions are spread last, so that they replace the usual result.
  const same = Object.keys(folds).map((name) => [name, folded]);
  expect(Object.fromEntries(results)).toEqual({ ...Object.fromEntries(same), ...elsewhere });
});

test("Folds take absent values and numbers", () => {
  expect([foldText(null), foldText(undefined), foldText(7), norm(null)]).toEqual(["", "", "7", ""]);
});

test("Titles of albums lose remarks on the colour of their vinyl", () => {
  // "(Redux)" goes as a whole, "(Remastered)" keeps its word, and so does "(red", whose bracket
  // never closes.
  const titles = [
    "Thriller [Red Colour Vinyl]",
    "Thriller (Remastered) [red]",
    "Thriller (Redux)",
    "Theódor (red",
  ];
  expect(titles.map(normalizeAlbumTitle)).toEqual([
    "thriller",
    "thriller remastered",
    "thriller",
    "theodor red",
  ]);
});

test("Places keep their punctuation but not their leading zeros, labels only lose spaces", () => {
  // "000" keeps one zero, and the zero inside "010" stays.
  expect(["Fach 007", " fach ７ ", "000", "A-010.5"].map(foldLocationText)).toEqual([
    "fach 7",
    "fach 7",
    "0",
    "a-10.5",
  ]);
  expect(fieldLabelKey1988(" Fach-Nr.\n Ä ")).toBe("fach-nr. ä");
});
