import { expect, test } from "vitest";
import { cleanText, genreValues, languageValues, mergeValues, yearOf } from "./tag-values";

test("genres are found by name, number and reference", () => {
  const cases: Record<string, string[]> = {
    Rock: ["Rock"],
    "17": ["Rock"],
    "17/20": ["Rock", "Alternative"],
    "40;67;79;80": ["AlternRock", "Psychedelic", "Hard Rock", "80"],
    "(17)(CR)Live": ["Rock", "Cover", "Live"],
    "(RX)": ["Remix"],
    "(99)": ["(99)"],
    "(17)(Live)": ["Rock", "(Live)"],
    "(17)((Foo)": ["Rock", "(Foo)"],
    "((Foo)": ["(Foo)"],
    " Jazz \0\0;Jazz; ": ["Jazz"],
    "Pop/Rock": ["Pop/Rock"],
  };
  for (const [text, genres] of Object.entries(cases))
    expect([text, genreValues(text)]).toEqual([text, genres]);
});

test("languages written without a sign between them are told apart", () => {
  const cases: Record<string, string[]> = {
    "engdeu; English / Fra": ["eng", "deu", "English", "Fra"],
    ENGDEU: ["ENG", "DEU"],
    German: ["German"],
    eng: ["eng"],
  };
  for (const [text, codes] of Object.entries(cases))
    expect([text, languageValues(text)]).toEqual([text, codes]);
});

test("years, texts and lists keep to their limits", () => {
  expect(["1999", "1999-05", "19990501", "0999", "99", "in 1999"].map(yearOf)).toEqual([
    1999,
    1999,
    null,
    null,
    null,
    null,
  ]);
  expect(cleanText("\ufeff Title \0\0")).toBe("Title");
  const many = Array.from({ length: 100 }, (_, number) => String(number));
  expect(mergeValues(["7", ""], many)).toEqual(["7", ...many.filter((value) => value !== "7")].slice(0, 64));
});
