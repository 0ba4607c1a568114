/*
 * Checks the loader of the sample media with the shipped list itself and with answers that differ
 * from it. No request leaves the page: answerWith puts a spy in the place of window.fetch, which
 * has to happen before loadDemoExamples is called, and afterEach takes the spy away again. The
 * same list also serves for checks of its own content and of the notes that people get to read.
 */
import { afterEach, expect, test, vi } from "vitest";
import { genreOverview } from "../../records/genres";
import { type MediaKind, mediaKinds } from "../../records/kinds";
import { markLocationConflicts } from "../../records/location";
import type { MediaRecord } from "../../records/record";
import { demoKindCounts, isDemoExample, readableNotes } from "../../records/samples";
import { validateMediaRecord } from "../../records/validate";
import { createTranslateText } from "../../texts/translate";
import shipped from "../../web/data/demo-examples.json";
import { loadDemoExamples } from "./demo-examples";

/**
 * The types that TypeScript finds in a JSON file are wider than those of a record, a plain string
 * for the kind for instance, hence the way through unknown. That the data fits is shown below with
 * validateMediaRecord.
 */
const examples = shipped as unknown as MediaRecord[];
/**
 * A Response gives out its body only once, so an answer serves a single load.
 */
const answerWith = (answer: Response | Error) =>
  vi.spyOn(window, "fetch").mockImplementation(async () => {
    // Inside an async function this becomes a rejected promise, which is how fetch reports that
    // nobody answered.
    if (answer instanceof Error) throw answer;
    return answer;
  });
afterEach(() => vi.restoreAllMocks());

test("The shipped examples load in their order", async () => {
  answerWith(Response.json(examples));
  expect(await loadDemoExamples()).toEqual(examples);
});

test("The shipped examples are a hundred media in places of their own and in known genres", () => {
  const ofKind = (kind: MediaKind) => examples.filter((record) => record.kind === kind).length;
  expect(Object.fromEntries(mediaKinds.map((kind) => [kind, ofKind(kind)]))).toEqual(demoKindCounts);
  expect(examples.flatMap((record) => record.tracks)).toHaveLength(1226);
  expect(new Set(examples.map((record) => record.id)).size).toBe(100);
  // Each record yields a list of problems and flatMap joins them, so a failure prints the problems
  // themselves.
  expect(examples.flatMap(validateMediaRecord)).toEqual([]);
  expect(examples.filter((record) => !isDemoExample(record) || record.cover || record.identifiers)).toEqual(
    [],
  );
  // A track without an id is collected here too, because the negation of undefined is true.
  expect(
    examples.flatMap(({ id, tracks }) => tracks.filter((track) => !track.id?.startsWith(`${id}-`))),
  ).toEqual([]);
  // Equal content before and after means that no record was marked for sharing its place with
  // another.
  expect(markLocationConflicts(examples)).toEqual(examples);
  // Records without genres are left out first, so that only a genre outside the known ones could
  // be counted.
  expect(genreOverview(examples.filter((record) => record.genres)).unclassified).toBe(0);
});

test("their notes end in the reader's language, and keep what somebody wrote", () => {
  const french = createTranslateText(() => "fr");
  const read = examples.map((record) => readableNotes(record, french));
  // The dot does not match a line break here, so the French ending has to be one paragraph after
  // an empty line.
  expect(read.filter((notes) => !/\n\nSupport d’exemple fictif.+ inventés\.$/.test(notes))).toEqual([]);
  const [first] = examples as [MediaRecord, ...MediaRecord[]];
  // Own words stand on both sides of the shipped notes. They stay as they are, while the closing
  // paragraph between them still comes in French.
  const edited = readableNotes({ ...first, notes: `Meins. ${first.notes} Und das.` }, french);
  expect(edited).toMatch(/^Meins\. Aus einem .+\n\nSupport .+ Und das\.$/s);
  // Only the id differs from a shipped example, and that is enough for the notes to come back
  // unchanged.
  const own = { ...first, id: "own" };
  expect(readableNotes(own, french)).toBe(first.notes);
});

/** The shipped examples with a change in the first one. */
const changed = (change: Partial<MediaRecord>) => [{ ...examples[0], ...change }, ...examples.slice(1)];

// The first two rows never get as far as a list, so they end in the message about missing
// examples. The others arrive and are refused for their content: "one too few" has 99 entries,
// while "one twice" keeps all 100 and fails because only 99 different ids are left.
test.each<[what: string, answer: Response | Error, message: string]>([
  ["no file", new Response("", { status: 404 }), "Demobeispiele fehlen"],
  ["no answer", new TypeError("Failed to fetch"), "Demobeispiele fehlen"],
  ["one too few", Response.json(examples.slice(1)), "Ungültige Demobeispiele"],
  ["one twice", Response.json([examples[1], ...examples.slice(1)]), "Ungültige Demobeispiele"],
  ["another version", Response.json(changed({ demoVersion: 2 })), "Ungültige Demobeispiele"],
  ["a cover", Response.json(changed({ cover: "https://example.org/a.jpg" })), "Ungültige Demobeispiele"],
  [
    "an identifier",
    Response.json(changed({ identifiers: [{ type: "Barcode", value: "1" }] })),
    "Ungültige Demobeispiele",
  ],
  ["another kind", Response.json(changed({ kind: "MD" })), "Ungültige Demobeispiele"],
  [
    "a track too few",
    Response.json(changed({ tracks: examples[0]?.tracks.slice(1) ?? [] })),
    "Ungültige Demobeispiele",
  ],
  ["no list", Response.json({}), "Ungültige Demobeispiele"],
])("Anything else is refused: %s", async (_, answer, message) => {
  answerWith(answer);
  await expect(loadDemoExamples()).rejects.toThrow(message);
});
