/*
 * Checks the sample lists that ship with the interface against the generators that make them, so a
 * generator changed without writing its list again fails here. Two of the tests read the JSON from
 * web/data; the one about places and genres works on freshly made records alone. Where a check
 * expects an empty list, it gathers the offending entries, so a failure shows which they are.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { genreOverview } from "../ui/collection/rules/genres";
import { type MediaKind, mediaKinds } from "../ui/collection/rules/kinds";
import { markLocationConflicts } from "../ui/collection/rules/location";
import type { MediaRecord } from "../ui/collection/rules/record";
import { demoKindCounts, isDemoExample } from "../ui/collection/rules/samples";
import { validateMediaRecord } from "../ui/collection/rules/validate";
import { makeComicCatalogue, type ZodozudaCatalogEntry } from "./sample-media/comics";
import { makeSampleMedia } from "./sample-media/records";

async function shippedList<Entry>(name: string): Promise<Entry[]> {
  return JSON.parse(await readFile(join(import.meta.dirname, "../web/data", name), "utf8"));
}

test("The shipped sample media are the hundred that the program expects", async () => {
  const records = await shippedList<MediaRecord>("demo-examples.json");
  expect(records, "run tools/sample-media.ts").toEqual(makeSampleMedia());

  const ofKind = (kind: MediaKind) => records.filter((record) => record.kind === kind).length;
  expect(Object.fromEntries(mediaKinds.map((kind) => [kind, ofKind(kind)]))).toEqual(demoKindCounts);
  // Counts the tracks of all records together, so one song more or less in the sample changes this
  // number.
  expect(records.flatMap((record) => record.tracks)).toHaveLength(1226);
  expect(new Set(records.map((record) => record.id)).size).toBe(100);
  expect(records.flatMap(validateMediaRecord)).toEqual([]);
  // Apart from being recognised as examples, the records must carry neither a cover nor
  // identifiers.
  expect(records.filter((record) => !isDemoExample(record) || record.cover || record.identifiers)).toEqual(
    [],
  );
  // Track ids begin with their record's id and a hyphen; a track without an id is an offender too.
  expect(
    records.flatMap(({ id, tracks }) => tracks.filter((track) => !track.id?.startsWith(`${id}-`))),
  ).toEqual([]);
});

test("The sample media stand in places of their own and in known genres", () => {
  const records = makeSampleMedia();
  // Records that come back unchanged have had no conflict marked on them.
  expect(markLocationConflicts(records)).toEqual(records);
  expect(genreOverview(records.filter((record) => record.genres)).unclassified).toBe(0);
});

test("The shipped catalogue of comics has three series and two volumes without a number", async () => {
  const entries = await shippedList<ZodozudaCatalogEntry>("zodozuda-catalog1200.json");
  expect(entries, "run tools/sample-media.ts").toEqual(makeComicCatalogue());

  const series = [...new Set(entries.map((entry) => entry.series))];
  // The series stand in order of first appearance, and 18 + 17 + 11 gives the 46 entries whose ids
  // are counted next.
  expect(series.map((name) => entries.filter((entry) => entry.series === name).length)).toEqual([18, 17, 11]);
  expect(new Set(entries.map((entry) => entry.id)).size).toBe(46);
  const unnumbered = entries.filter((entry) => entry.volume_label === null && entry.volume_sort === null);
  expect(unnumbered.map((entry) => entry.volume_type)).toEqual(["special", "supplement"]);
  // These 44 and the two unnumbered volumes make up the 46.
  expect(entries.filter((entry) => entry.volume_type === "main")).toHaveLength(44);
});
