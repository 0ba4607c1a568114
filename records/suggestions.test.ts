/*
 * Checks the order in which suggestions are offered, which values are left out, and how typed text
 * is completed. The lists under test are generators, so the tests drain them with `takeAllSteps`
 * before comparing. Rankings made for the collection are remembered between calls, and one test
 * compares them after each edit with a ranking made from nothing.
 */
import { expect, test } from "vitest";
import { takeAllSteps } from "../shared/steps";
import { createRecord, type MediaRecord, type MediaTrack } from "./record";
import { catalogSuggestions, completeSuggestion, rankSuggestions, suggestionLists } from "./suggestions";

/**
 * Tracks may name only the fields that matter; the rest become empty texts, which the ranking
 * ignores.
 */
function medium(title: string, artist: string, tracks: Partial<MediaTrack>[] = []): MediaRecord {
  const listed = tracks.map((track) => ({ title: "", position: "", duration: "", ...track }));
  return { ...createRecord(), title, artist, tracks: listed };
}

test("frequent values come first, then numbers by their value and letters whatever their accents", () => {
  // The blank text, the one with a tab and the number 7 must all disappear; "x" leads because it
  // occurs twice.
  const ranked = rankSuggestions([
    "Vol 10",
    "abba",
    "Ärzte",
    "Vol 2",
    "ABBA",
    "Arzte",
    "x",
    "x",
    " ",
    "a\tb",
    7,
  ]);
  expect(ranked).toEqual(["x", "ABBA", "abba", "Arzte", "Ärzte", "Vol 2", "Vol 10"]);
});

test("a long list keeps its order over the steps in which it is sorted", () => {
  const names = Array.from({ length: 2500 }, (_, number) => `Lied ${number}`);
  // 1777 and 2500 have no common divisor, so each name is picked exactly once, only in another
  // order.
  const mixed = names.map((_, place) => names[(place * 1777) % names.length]);
  expect(rankSuggestions([...mixed, "Lied 2000"])).toEqual(["Lied 2000", ...names.toSpliced(2000, 1)]);
});

test("artists count once for each medium, and samplers can leave theirs out", () => {
  const records = [
    medium("Rot", "Anna", [{ artist: "Zoe", title: "Wellen" }, { artist: "Zoe" }, { artist: "Zoe" }]),
    medium("Blau", "Anna", [{ title: "Wellen", group: "Suite" }]),
    { ...medium("Hits", "Diverse", [{ artist: "Zoe" }]), compilation: true, series: "Bravo" },
  ];
  const listed = (samplers: boolean) =>
    Object.values(suggestionLists(records, samplers, "de-DE")).map(takeAllSteps);
  const [album, track, mapping] = [
    ["Blau", "Bravo", "Hits", "Rot"],
    ["Wellen", "Suite"],
    ["Anna", "Blau", "Diverse", "Hits", "Rot"],
  ];
  expect(listed(true)).toEqual([["Anna", "Zoe", "Diverse"], album, track, mapping]);
  expect(listed(false)).toEqual([["Anna", "Zoe"], album, track, mapping]);
});

test("after a change, values are ranked as if for the first time", () => {
  const words = ["Anna", "Ännå", "anna", "Zoe", "Vol 2", "Vol 10", "Rot"];
  const word = (number: number) => words[number % words.length] ?? "";
  let records = Array.from({ length: 30 }, (_, id) => medium(word(id), word(id * id)));
  for (let edit = 0; edit < 30; edit++) {
    // Edits add one medium and remove none, one or two in turn, so the collection grows, keeps its
    // size and shrinks.
    records = records.toSpliced(
      (edit * 7) % 20,
      edit % 3,
      medium(word(edit * 5), `${word(edit)} ${edit % 4}`),
    );
    const { mapping } = suggestionLists(records, true, "de-DE");
    // `rankSuggestions` keeps no ranking under a name, so it serves as the independent result.
    expect(takeAllSteps(mapping)).toEqual(
      rankSuggestions(records.flatMap(({ artist, title }) => [artist, title])),
    );
  }
});

test("the Discogs catalogue offers all that its rows say", () => {
  const row = { Artist: "Anna", Title: "Rot", Format: "LP", Label: "Anna", "Catalog#": "R 1", release_id: 1 };
  const tracks = [{ title: "Wellen", group: "Suite", position: "A1", duration: "" }];
  const listed = takeAllSteps(catalogSuggestions([{ ...row, tracks }]));
  // "Anna" leads because it is both artist and label. The release id and the track position are
  // not offered.
  expect(listed).toEqual(["Anna", "LP", "R 1", "Rot", "Suite", "Wellen"]);
});

// The order of the options decides, not the alphabet: "be" gives "Bee Gees". Text that equals an
// option apart from case, like "beat", gets no completion even though "Beatles" would go on.
test.each([
  ["be", ["Bee Gees", "Beatles"], "Bee Gees"],
  ["beat", ["Beatles", "Beat"], ""],
  ["ΟΔΟΣ", ["Οδοσήμανση"], "Οδοσήμανση"],
  [" ", [" x"], ""],
  ["über", ["Übermorgen"], "Übermorgen"],
])("%j among %j is completed to %j", (text, options, completion) => {
  expect(completeSuggestion(text, options)).toBe(completion);
});
