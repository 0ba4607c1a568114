/*
 * Checks how free-text genres and styles are folded to keys, sorted into branches, filtered,
 * counted and put into words. The real branch list is used, so editing its terms can change the
 * expected values. Several tests share four small records, and filter results are expected in the
 * order of those records.
 */
import { expect, test } from "vitest";
import { genreBranches } from "./genre-branches";
import {
  branchesOfRecord,
  branchesOfTerm,
  canonicalGenre,
  collectGenreTerms,
  countGenreBranches,
  type GenreFields,
  genreOverview,
  genreSelectionLabel,
  matchesGenreFilter,
} from "./genres";

test("gives all spellings of a genre one key", () => {
  const spellings = {
    "hard rock": ["Hardrock", "Hard Rock", "hard-rock"],
    "rhythm blues": ["R&B", "RnB", "Rhythm & Blues", "Rhythm and Blues"],
    classical: ["Klassik", "Classical", "Klassische Musik"],
    "rock roll": ["Rock & Roll", "Rock 'n' Roll", "Rock’n’Roll"],
  };
  for (const [key, texts] of Object.entries(spellings)) {
    expect(texts.map(canonicalGenre)).toEqual(texts.map(() => key));
  }
});

test("sorts the listed terms into their branches, some into two", () => {
  const terms = new Set(genreBranches.flatMap((branch) => branch.terms).map(canonicalGenre));
  const shared = [...terms].filter((term) => branchesOfTerm(term).length === 2);
  // Raw list lengths in branch order, taken before spellings are folded: adding or removing a
  // single term changes a number here.
  expect(genreBranches.map(({ terms }) => terms.length)).toEqual([
    70, 83, 20, 15, 30, 29, 95, 12, 23, 19, 37, 8, 12, 11, 6, 6, 0,
  ]);
  expect(shared).toHaveLength(24);
  expect(branchesOfTerm("hip house")).toEqual(["electronic", "hip-hop"]);
});

const rock: GenreFields = { genres: ["Jazz"], styles: ["Jazz-Rock", "Rock"] };
const unlisted: GenreFields = { styles: ["Polka Punk"] };
/**
 * A blank text folds to an empty key, which is dropped, so this record counts as having no genre.
 */
const none: GenreFields = { genres: [" "] };
const popRock: GenreFields = { genres: ["Rock", "Pop"] };
const records = [rock, unlisted, none, popRock];

test("finds records by branch, genre, style and term", () => {
  // Branches follow the order of the record's terms, not of the branch list: Jazz gives jazz, then
  // Jazz-Rock, which lies in both, adds rock.
  expect(records.map(branchesOfRecord)).toEqual([["jazz", "rock"], ["other"], ["other"], ["rock", "pop"]]);
  const found = (value?: string) => records.filter((record) => matchesGenreFilter(record, value));
  expect(found()).toEqual(records);
  expect(found("all")).toEqual(records);
  expect(found("missing")).toEqual([none]);
  // The term of `unlisted` is in no branch, so it falls back to `other` although the record is not
  // missing a genre.
  expect(found("branch:other")).toEqual([unlisted, none]);
  expect(found("branch:nothing")).toEqual([]);
  expect(found("genre:rock")).toEqual([popRock]);
  expect(found("style:rock")).toEqual([rock]);
  expect(found("term:rock")).toEqual([rock, popRock]);
  expect(found("Rock")).toEqual([rock, popRock]);
  // The prefix pattern must let its dot match line breaks, or the prefix would become part of the
  // term.
  expect(found("term:\nPolka\nPunk")).toEqual([unlisted]);
  // A lone hyphen leaves an empty key, which finds nothing instead of everything.
  expect(found("term:-")).toEqual([]);
});

test("counts a record once for each term, under its most frequent spelling", () => {
  // The first record adds one to the count but one to each of its two spellings. After trimming,
  // "Hip Hop" has three uses against one and becomes the label.
  const spelled = [{ genres: ["Hip-Hop", "Hip Hop"] }, { genres: ["Hip Hop "] }, { genres: ["Hip Hop"] }];
  expect(collectGenreTerms([...spelled, { genres: ["Blues"] }], "genres")).toEqual([
    { key: "blues", label: "Blues", count: 1, selection: "genre:blues", aliases: ["Blues"] },
    {
      key: "hip hop",
      label: "Hip Hop",
      count: 3,
      selection: "genre:hip hop",
      aliases: ["Hip Hop", "Hip-Hop"],
    },
  ]);
});

test("counts branches, and records without genre apart", () => {
  const branches = countGenreBranches(records).map(({ id, count, missingCount, genres, styles }) => [
    id,
    count,
    missingCount,
    [...genres, ...styles].map(({ label }) => label).join("|"),
  ]);
  // The counts add up to 6 for four records, because two records lie in two branches each.
  // Branches without records are left out.
  expect(branches).toEqual([
    ["rock", 2, 0, "Rock|Jazz-Rock|Rock"],
    ["jazz", 1, 0, "Jazz|Jazz-Rock"],
    ["pop", 1, 0, "Pop"],
    ["other", 2, 1, "Polka Punk"],
  ]);
  const { unclassified, multipleAssignments } = genreOverview(records);
  expect([unclassified, multipleAssignments]).toEqual([1, true]);
  expect(genreOverview([unlisted, none]).multipleAssignments).toBe(false);
  // Rock leads with two records; Arie and Beat tie at one and keep their label order.
  const twice = [{ genres: ["Beat"] }, { genres: ["Rock"] }, { genres: ["Rock"] }, { genres: ["Arie"] }];
  expect(genreOverview(twice).genres.map(({ label }) => label)).toEqual(["Rock", "Arie", "Beat"]);
});

test("shows a filter value in words", () => {
  // The angle brackets reveal which words pass through the translation; a record's own spelling
  // must not.
  const label = (value: string, of = records) => genreSelectionLabel(value, of, (text) => `<${text}>`);
  expect(label("all")).toBe("<Alle Genres>");
  expect(label("missing")).toBe("<Ohne Genre / Stil>");
  expect(label("branch:pop")).toBe("<Pop / Schlager>");
  expect(label("branch:nothing")).toBe("<Weitere / unzugeordnet>");
  expect(label("style:synthpop", [{ styles: ["Synth-pop"] }])).toBe("<Stil>: Synth-pop");
  // With no record to take a spelling from, the text of the filter value is shown as it stands.
  expect(label("style:synthpop", [])).toBe("<Stil>: synthpop");
  expect(label("genre:rock")).toBe("<Hauptgenre>: Rock");
  expect(label("jazz rock")).toBe("Jazz-Rock");
});
