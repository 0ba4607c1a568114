/*
 * Pins down how names are matched, ranked and reported for a typed query. The table covers the
 * match modes, the next tests cover artist names and the ranks from 0 for the same name to 3 for
 * none, and the last covers the choice between the results of two modes.
 */
import { expect, test } from "vitest";
import {
  buildMatchReport,
  foldQuery,
  type MatchMode,
  nameMatches,
  queryMatches,
  rankNameMatch,
  rankNames,
} from "./names";

// In `text` mode the words may be spread over several candidates, while `start` needs one
// candidate that begins with the whole query. `half` accepts beginnings of words in any order:
// "karaj herb" finds Herbert von Karajan, but "eat" does not find Beatles. A query of punctuation
// alone excludes nothing.
test.each<[candidates: string[], query: string, mode: MatchMode | undefined, found: boolean]>([
  [["The Beatles"], "beat", "text", false],
  [["The Beatles"], "beat", "start", false],
  [["Beatles"], "beat", "start", true],
  [["The Beatles"], "THE  Be", "start", true],
  [["The Beatles"], "b", "text", false],
  [["Beatles"], "b", "text", true],
  [["Abbey Road", "The Beatles"], "road beatles", "text", true],
  [["Abbey Road", "The Beatles"], "road beatles", "start", false],
  [["Beatlesque Beatles"], "beatles", undefined, true],
  [["AC/DC"], "acdc", undefined, true],
  [["anything"], "!?", "start", true],
  [["The Beatles"], "beat", "half", true],
  [["The Beatles"], "eat", "half", false],
  [["Herbert von Karajan"], "karaj herb", "half", true],
  [["Herbert von Karajan"], "karajans", "half", false],
  [["Abbey Road", "The Beatles"], "beat ro", "half", true],
  [["An der schönen Straße"], "schon strass", "half", true],
  [["AC/DC"], "ac/d", "half", true],
  [["Νάνα Μούσχουρη"], "ΜΟΥΣ", "half", true],
  [["Μίκης Θεοδωράκης"], "μίκησ", "half", true],
  [["The Beatles"], "b", "half", false],
])("In %j, %j in %s mode is found: %s", (candidates, query, mode, found) => {
  expect(queryMatches(candidates, query, mode)).toBe(found);
});

test("Artists are found without their sort prefix and number", () => {
  // In `start` mode this succeeds only if "ZZ-" is skipped, since the name would otherwise begin
  // differently.
  expect(nameMatches("ZZ-Boney M. (2)", "Boney M", "start")).toBe(true);
  expect(nameMatches("Creedence Clearwater Revival", "CCR")).toBe(true);
});

test("Names are ranked from the same name to none", () => {
  const ranks = ["the beatles", "beat", "beatles the", "beatles stones", ""].map((query) =>
    rankNameMatch(["Beatles", "The Beatles"], query),
  );
  // "beatles the" gets 2 because its words are there in another order; one absent word, as in
  // "beatles stones", already gives 3. An empty query ranks 0 without a name.
  expect(ranks).toEqual([
    { rank: 0, name: "The Beatles" },
    { rank: 1, name: "Beatles" },
    { rank: 2, name: "The Beatles" },
    { rank: 3, name: "" },
    { rank: 0, name: "" },
  ]);
  const half = foldQuery("karaj", "half");
  const names = ["Berliner Philharmoniker", "Herbert von Karajan", "Karajan"];
  expect(rankNames(names.slice(0, 2), half)).toEqual({ rank: 2, name: "Herbert von Karajan" });
  // The better rank wins over the earlier place: Karajan comes last but begins with the query.
  expect(rankNames(names, half)).toEqual({ rank: 1, name: "Karajan" });
  // When the words are spread over two names, the first of them in the list is reported.
  expect(rankNameMatch([null, "Abbey Road", "The Beatles"], "beatles road")).toEqual({
    rank: 2,
    name: "Abbey Road",
  });
});

test("A report asks only when both modes find different things", () => {
  const report = (query: string, start: string[], text: string[]) => {
    const { mode, ambiguous } = buildMatchReport(query, start, text);
    return [mode, ambiguous];
  };
  // Order does not count as a difference, and an empty result on one side leaves the other to win
  // unasked. Single-letter and empty queries settle on a mode even though the results differ.
  expect([
    report("a", ["1"], ["1", "2"]),
    report("help", ["1", "2"], ["2", "1"]),
    report("help", ["1", "3"], ["1", "2"]),
    report("help", ["1"], []),
    report("help", [], ["1"]),
    report("", ["1"], ["1", "2"]),
  ]).toEqual([
    ["start", false],
    ["text", false],
    ["text", true],
    ["start", false],
    ["text", false],
    ["text", false],
  ]);
});
