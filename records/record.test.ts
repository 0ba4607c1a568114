/*
 * Tests for the small helpers around a record: changing its kind, numbering tracks, marking places
 * taken twice, normalizing conditions and visible kinds, and telling sample media apart. `medium`
 * builds the records, and each test names only the fields that matter to it. Several checks use
 * `toBe` instead of `toEqual`, since it matters that an untouched record stays the very same
 * object.
 */
import { expect, test } from "vitest";
import { normalizeCondition } from "./condition";
import { type MediaKind, mediaKinds, normalizeVisibleKinds, toggleVisibleKind } from "./kinds";
import { locationNumber, markLocationConflicts } from "./location";
import { changeKind, createRecord, createTrack, type MediaRecord } from "./record";
import { countDemoExamples, isDemoExample, withoutDemoExamples } from "./samples";

/**
 * What isn't given comes from `createRecord`, so the kind is `CD` and the record is available
 * unless a test says otherwise.
 */
function medium(fields: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), ...fields };
}

test("Another kind takes its own format and no longer confirms the release", () => {
  const record = medium({ discogs_id: 5, discogs_match: "confirmed", discogs_manual: true });
  expect(changeKind(record, "CD")).toBe(record);
  expect(changeKind(record, "Schallplatte")).toEqual({
    ...record,
    kind: "Schallplatte",
    format: "LP",
    discogs_match: "reference",
    discogs_manual: false,
  });
  // A record without a link must not gain the property at all; `toEqual` would let one that is set
  // to undefined pass.
  expect(changeKind(medium({}), "MC")).not.toHaveProperty("discogs_match");
});

test("Tracks are numbered on", () => {
  const first = createTrack([], "film");
  const second = createTrack([first]);
  expect([first.position, first.video_kind, second.position, second.video_kind]).toEqual([
    "1",
    "film",
    "2",
    "clip",
  ]);
  expect(first.id).not.toBe(second.id);
});

test("Present media of one kind conflict at the same place", () => {
  // The first two rows are the same place despite case, hyphen and spaces. The third is of another
  // kind, the fourth shares its place only with a missing medium, and a blank shelf is no place.
  const places: [MediaKind, shelf: string, position: string, MediaRecord["availability"]?][] = [
    ["CD", "Fach 1", "007"],
    ["CD", "fach-1 ", "007 "],
    ["MC", "Fach 1", "007"],
    ["CD", "Fach 2", "1"],
    ["CD", "Fach 2", "1", "missing"],
    ["CD", "", "1"],
    ["CD", " ", "1"],
  ];
  const records = places.map(([kind, shelf, position, availability = "available"]) =>
    medium({ kind, shelf, position, availability }),
  );
  const marked = markLocationConflicts(records);
  expect(marked.map((record) => record.location_conflict)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
  // The mark was set on a new object, not on the one passed in.
  expect(records[0]?.location_conflict).toBe(false);

  // Once the first record moves away, the second has no rival left and must lose its old mark.
  const moved = markLocationConflicts(
    marked.map((record, index) => (index ? record : medium({ shelf: "9" }))),
  );
  expect(moved.map((record) => record.location_conflict)).not.toContain(true);
  expect(moved.slice(2)).toEqual(marked.slice(2));
  // Its mark never changed, so the object survives both passes.
  expect(moved[2]).toBe(records[2]);
});

test("Only the eight grades count as a condition", () => {
  // Case counts: "nm" is no grade and falls back to "VG+", as empty and absent values do.
  expect(["NM", "nm", "", undefined].map(normalizeCondition)).toEqual(["NM", "VG+", "VG+", "VG+"]);
});

test("At least one kind is visible, in their fixed order", () => {
  // A list without a known kind leaves `CD`, while a value that is no list shows all kinds.
  expect([["Buch", "CD", "CD"], [], ["X"], "MC"].map(normalizeVisibleKinds)).toEqual([
    ["CD", "Buch"],
    ["CD"],
    ["CD"],
    [...mediaKinds],
  ]);
  // The last visible kind can't be switched off.
  expect(toggleVisibleKind(["CD"], "CD")).toEqual(["CD"]);
  expect(toggleVisibleKind(["MC"], "CD")).toEqual(["CD", "MC"]);
  expect(toggleVisibleKind(["CD", "MC"], "CD")).toEqual(["MC"]);
});

test("A book's place shows its volume where one is printed", () => {
  const volumes = ["Band 3", " ", undefined].map((volume_label) =>
    medium({ kind: "Buch", position: "12", book: { volume_label } }),
  );
  expect(volumes.map(locationNumber)).toEqual(["Band 3", "12", "12"]);
  // This record is a `CD`, so its book details are ignored.
  expect(locationNumber(medium({ position: "12", book: { volume_label: "Band 3" } }))).toBe("12");
});

test("Sample media are told from the user's own", () => {
  const sample = { demoDataset: "klangfach-public-demo", demoVersion: 1 };
  const samples = ["001", "099", "100"].map((number) => medium({ ...sample, id: `kf-demo-v1-${number}` }));
  // None of these is a sample: the numbers lie outside 001 to 100 or don't have three digits, the
  // version is another, or the dataset is absent.
  const own = [
    ...["000", "101", "1", "0001"].map((number) => medium({ ...sample, id: `kf-demo-v1-${number}` })),
    medium({ ...sample, demoVersion: 2, id: "kf-demo-v1-001" }),
    medium({ demoVersion: 1, id: "kf-demo-v1-001" }),
  ];
  expect(samples.every(isDemoExample)).toBe(true);
  expect(countDemoExamples([...own, ...samples])).toBe(3);
  expect(withoutDemoExamples([...samples, ...own])).toEqual(own);
});
