/*
 * Tests for reading a Discogs release and taking it over into a record: validation, the match with
 * a kind, the derived fields, the flattened track list, differences and the final takeover. They
 * share one valid `release` and one `record`, and vary them by spreading changes over a copy. The
 * test with overlong texts ties the steps together: what was taken over must pass the record's own
 * validation and then show no difference from its source.
 */
import { expect, test } from "vitest";
import { createRecord, type MediaRecord } from "./record";
import {
  applyReleaseFields,
  type DiscogsRelease,
  discogsCompareFields,
  flattenTracklist,
  recordFromRelease,
  releaseDifferences,
  releaseMatchesKind,
  validateDiscogsRelease,
} from "./release";
import { validateMediaRecord } from "./validate";

/**
 * It has a vinyl and a CD format, so it fits records of both kinds. The primary picture stands
 * second on purpose, and one label has no catalogue number.
 */
const release: DiscogsRelease = {
  id: 42,
  title: "Suites",
  year: 1987,
  country: null,
  artists: [{ name: "Anna" }, { name: "Berta" }],
  extraartists: [{ name: "Carla", role: "Producer" }],
  genres: ["Rock"],
  labels: [{ name: "Polydor", catno: "123" }, { name: "Eigen" }],
  formats: [
    { name: "Vinyl", qty: "2", descriptions: ["LP", "Album"] },
    { name: "CD", qty: 1, text: "Promo" },
  ],
  images: [{ uri: "https://example.org/back.jpg" }, { uri: "https://example.org/a.jpg", type: "primary" }],
  tracklist: [{ title: "Song", position: "A1", duration: "3:07" }],
};
const record: MediaRecord = { ...createRecord(), id: "1", artist: "Anna", shelf: "1", position: "2" };

/** A list of tracks within tracks, as many levels deep. */
function nestedTracks(levels: number): DiscogsRelease["tracklist"] {
  // The result has as many nested lists as `levels`, the innermost one empty. With 20 the deepest
  // list is at level 19 and still passes; with 21 it reaches level 20 and fails.
  return levels === 1 ? [] : [{ title: "", sub_tracks: nestedTracks(levels - 1) }];
}

// Messages come in the order of the checks, and several faults with the same message give it once.
// A bad id ends the validation, so the empty formats beside `id: 0` aren't reported.
test.each<[messages: string[], changed: Record<string, unknown>]>([
  [[], {}],
  [[], { year: "1987" }],
  [[], { year: "" }],
  [[], { year: "0", unknown: null }],
  [[], { tracklist: nestedTracks(20) }],
  [["Liedliste ungültig"], { tracklist: nestedTracks(21) }],
  [["Liedliste ungültig"], { tracklist: undefined }],
  [["Liedliste ungültig", "Ungültige Formatangaben"], { tracklist: [null], formats: undefined }],
  [["Ungültige Formatangaben"], { formats: [] }],
  [["Ungültige Discogs-Ausgabe"], { id: 0, formats: [], tracklist: null }],
  [["Ungültige Discogs-Ausgabe"], { year: 3000, title: 5, genres: [null], images: {}, labels: [{}] }],
  [["Ungültige Discogs-Ausgabe"], { year: "87" }],
  [["Ungültige Discogs-Ausgabe"], { year: 19.5 }],
  [["Ungültige Discogs-Ausgabe"], { notes: "n".repeat(1_000_001) }],
  [["Ungültige Mitwirkendenangaben", "Ungültige Kennungen"], { artists: null, identifiers: [{}] }],
])("A release gives %j", (messages, changed) => {
  // A change to undefined overwrites the valid value, which is how a required field goes absent
  // here.
  expect(validateDiscogsRelease({ ...release, ...changed })).toEqual(messages);
});

test("A release fits a kind by the exact names of its formats", () => {
  expect(releaseMatchesKind("CD", [{ name: "cd" }])).toBe(true);
  expect(releaseMatchesKind("CD", [{ name: "CDr" }])).toBe(false);
  // One fitting format is enough, whatever else is in the package.
  expect(releaseMatchesKind("TB", [{ name: "Box Set" }, { name: "Reel-To-Reel" }])).toBe(true);
  // No format name belongs to `Buch`, so no release fits a book.
  expect(() => recordFromRelease({ kind: "Buch" }, release)).toThrow("Diese Ausgabe passt nicht zum Medium");
});

test("A release says what its fields mean for a record", () => {
  // For a `Schallplatte` only the vinyl format counts towards `discs`, which gives 2, while the
  // `format` text describes both.
  expect(recordFromRelease({ kind: "Schallplatte" }, release)).toEqual({
    artist: "Anna, Berta",
    title: "Suites",
    year: "1987",
    discs: 2,
    format: "2 × Vinyl (LP, Album) / 1 × CD Promo",
    genres: ["Rock"],
    styles: [],
    labels: ["Polydor · 123", "Eigen"],
    released: "",
    identifiers: [],
    credits: [{ name: "Carla", role: "Producer" }],
    cover: "https://example.org/a.jpg",
    discogs_notes: "",
    tracks: [{ title: "Song", position: "A1", duration: "3:07", artist: "" }],
    formats: release.formats,
    discogs_year: "1987",
    discogs_country: "",
  });
  // "2+1", 0 and an absent quantity tell no number, and 1000 is above the limit of 999.
  const discs = ["2+1", 0, 1000, 999, undefined].map(
    (qty) => recordFromRelease({ kind: "CD" }, { ...release, formats: [{ name: "CD", qty }] }).discs,
  );
  expect(discs).toEqual([null, null, null, 999, null]);
});

test("The parts of a work become tracks of its group, and headings vanish", () => {
  // The second part has its own artist, which wins over that of the work; the part without a title
  // is dropped.
  const parts = [{ title: "I" }, { title: "II", artists: [{ name: "Solo" }] }, { title: "" }];
  // "Suite" stands at 5, so its parts become 5.1 and 5.2. The untitled work passes on no group,
  // and "Deeper" names the group of "III", which has no position to derive one from.
  const tracklist = [
    { title: "Side A", type_: "heading" },
    { title: "One", position: "A1" },
    { title: "Suite", position: "5", artists: [{ name: "Anna" }, { name: "Berta" }], sub_tracks: parts },
    { title: "", sub_tracks: [{ title: "Deeper", sub_tracks: [{ title: "III" }] }] },
  ];
  expect(flattenTracklist({ tracklist })).toEqual([
    { title: "One", position: "A1", duration: "", artist: "" },
    { title: "I", position: "5.1", duration: "", artist: "Anna, Berta", group: "Suite" },
    { title: "II", position: "5.2", duration: "", artist: "Solo", group: "Suite" },
    { title: "III", position: "", duration: "", artist: "", group: "Deeper" },
  ]);
  expect(flattenTracklist({})).toEqual([]);
});

test("A record that took everything over from an overlong release is still valid", () => {
  // Each emoji takes two UTF-16 units, so this is 40,000 units long, and a careless cut could
  // split a pair.
  const long = "😀".repeat(20_000);
  const overlong: DiscogsRelease = {
    ...release,
    title: long,
    notes: long,
    released: long,
    country: long,
    artists: [{ name: long }],
    labels: [{ name: long }],
    formats: [{ name: "CD", descriptions: [long.slice(0, 12_000)] }],
    images: [{ uri: "http://example.org/a.jpg" }],
    tracklist: [{ title: long, position: "1".repeat(12_000), duration: "1".repeat(12_000) }],
  };
  const changed = applyReleaseFields(record, overlong, discogsCompareFields);
  expect(validateMediaRecord(changed)).toEqual([]);
  // 6000 emoji are 12,000 units, cut between whole characters.
  expect(changed.discogs_notes).toBe("😀".repeat(6000));
  // The record holds cut texts, and the comparison must use the same cut ones; otherwise these
  // fields would differ forever.
  expect(releaseDifferences(changed, overlong)).toEqual([]);
});

test("Differences tell an absent field from an empty one, but not the order of keys", () => {
  const same = recordFromRelease(record, release);
  // The same formats as in the release, with their keys in another order; they must not count as a
  // difference.
  const formats = [
    { descriptions: ["LP", "Album"], qty: "2", name: "Vinyl" },
    { text: "Promo", name: "CD", qty: 1 },
  ];
  // The release proposes an empty list for `styles`, so removing the field from the record leaves
  // exactly one difference.
  const { styles: _, ...withoutStyles } = { ...record, ...same, formats };
  expect(releaseDifferences(withoutStyles, release)).toEqual([
    { key: "styles", label: "Stilrichtungen", current: undefined, proposed: [] },
  ]);
});

test("A record takes over the chosen fields only, as copies", () => {
  const source = { provider: "Eigenes Foto", url: "" };
  const own = { ...record, cover: "data:image/png;base64,A", cover_source: source };
  const link = { discogs_id: 42, discogs_match: "confirmed", discogs_manual: true };

  // With no field chosen the record is still linked, and its picture keeps its source.
  const linked = applyReleaseFields(own, release, []);
  expect(linked).toEqual({ ...own, ...link, synced_at: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/) });

  const changed = applyReleaseFields(own, release, ["cover", "formats"]);
  // The release proposes "Anna, Berta", but `artist` wasn't chosen and stays.
  expect(changed).toMatchObject({
    cover: "https://example.org/a.jpg",
    formats: release.formats,
    artist: "Anna",
  });
  expect(changed.formats).not.toBe(release.formats);
  // The old source described the user's own photo, which is no longer the cover.
  expect(changed).not.toHaveProperty("cover_source");

  // A duplicate, a record field that releases don't supply, and a plain string instead of a list;
  // the cast gets them past the type check.
  for (const fields of [["title", "title"], ["shelf"], "title"] as never[]) {
    expect(() => applyReleaseFields(own, release, fields)).toThrow("Ungültige Feldauswahl");
  }
});
