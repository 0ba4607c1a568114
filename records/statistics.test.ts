/*
 * Checks how records are labelled by packaging, when a record is suspected to be a box, and what
 * the statistics count. Cases start from the defaults of `createRecord()` and change only the
 * fields they are about, so a changed default can shift the expected numbers. The last test passes
 * a bare object instead, to show that the counting needs no complete record.
 */
import { expect, test } from "vitest";
import { createRecord, type MediaRecord, type MediaTrack } from "./record";
import { collectionStatistics, isSuspectedBox, packagingInfo } from "./statistics";

/**
 * Fields given here win over the defaults even when they are null, so `discs: null` really removes
 * the disc count.
 */
function record(fields: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), ...fields };
}

function songs(...titles: string[]): MediaTrack[] {
  return titles.map((title) => ({ title, position: "", duration: "" }));
}

// Pairs of rows mark the borders: "Boxen" is not a box because the word must end after "box",
// while "Sammelbox" is listed as a word of its own.
test.each<[fields: Partial<MediaRecord>, kindLabel: string, discLabel: string | undefined]>([
  [{ discs: 2 }, "Doppelalbum", "2 CDs"],
  [{ discs: 1 }, "Einzelalbum", "1 CD"],
  [{ discs: 3, kind: "Buch" }, "Mehrfachalbum", "3 Bände"],
  [{ discs: null }, "Einzelalbum", undefined],
  [{ discs: 0 }, "Einzelalbum", undefined],
  [{ discs: 3, title: "Greatest Hits Box Set" }, "Box", "3 CDs"],
  [{ discs: 3, title: "Greatest Hits Box Set", packaging: "album" }, "Mehrfachalbum", "3 CDs"],
  [{ packaging: "box" }, "Box", "1 CD"],
  [{ format: "Boxen" }, "Einzelalbum", "1 CD"],
  [{ format: "Sammelbox" }, "Box", "1 CD"],
  [{ formats: [{ name: "CD", text: "Box Set" }], discogs_match: "confirmed" }, "Box", "1 CD"],
  [{ formats: [{ name: "CD", text: "Box Set" }], discogs_match: "reference" }, "Einzelalbum", "1 CD"],
])("packaging of %o: %s, %s", (fields, kindLabel, discLabel) => {
  const info = packagingInfo(record(fields));
  expect([info.kindLabel, info.discLabel]).toEqual([kindLabel, discLabel]);
});

test("suspects a box that the user only marked in front of the artist", () => {
  const marked = record({ artist: "Z-BOXEN - Kuschelrock" });
  // Leaves the key out altogether, since a missing `packaging` has to be treated like "auto".
  const { packaging, ...imported } = marked;
  const album: MediaRecord = { ...marked, packaging: "album" };
  expect([marked, imported, album].map(isSuspectedBox)).toEqual([true, true, false]);
});

test("counts songs on several records, and albums on CD and LP", () => {
  const cd = record({ artist: "The Beatles", title: "Abbey Road", tracks: songs("Yesterday", "Yesterday") });
  // The blank title makes this record count in `withTracks`, but adds nothing to `trackEntries`.
  const lp = record({ kind: "Schallplatte", artist: "The Beatles", title: "Abbey Road", tracks: songs(" ") });
  // Prefix and number must not separate this artist from the plain "The Beatles", or the album
  // would list only two records.
  const lp2 = record({ kind: "Schallplatte", artist: "ZZ-The Beatles (2)", title: "Abbey Road" });
  const sampler = record({
    artist: "Various",
    year: "1985",
    availability: "missing",
    discs: null,
    discogs_id: 7,
    tracks: [
      { title: "Yesterday!", artist: "the beatles", position: "", duration: "" },
      { title: "Finale", group: "Suite", position: "", duration: "" },
    ],
  });
  const other = record({ artist: "The Beatles", year: "1985", shelf: "2", tracks: songs("Help") });
  const statistics = collectionStatistics([cd, lp, lp2, sampler, other]);
  expect(statistics).toMatchObject({
    total: 5,
    cd: 3,
    lp: 2,
    books: 0,
    discCount: 4,
    withTracks: 4,
    linked: 1,
    unmatched: 4,
    missing: 1,
    trackEntries: 5,
    uniqueTitles: 3,
    uniqueCombinations: 3,
    unknownArtists: 1,
    unclassifiedGenres: 5,
    years: [{ label: "1985", count: 2 }],
    shelves: [
      { label: "CD · ", count: 2 },
      { label: "LP · ", count: 2 },
      { label: "CD · 2", count: 1 },
    ],
  });
  // The count is 3 because the CD names the song twice and the sampler once, yet the CD is listed
  // as an album only once.
  expect(statistics.duplicateTracks).toEqual([
    { title: "Yesterday", artist: "The Beatles", count: 3, albums: [cd, sampler] },
  ]);
  expect(statistics.bothFormats).toEqual([
    { artist: "The Beatles", title: "Abbey Road", albums: [cd, lp, lp2] },
  ]);
});

test("counts albums of which little is known", () => {
  // Without a year the label is empty, and empty labels are dropped, so `years` stays an empty
  // list.
  const { trackEntries, total, years } = collectionStatistics([
    { kind: "Schallplatte", artist: "Queen", title: "Jazz", tracks: songs("Mustapha") },
  ]);
  expect({ trackEntries, total, years }).toEqual({ trackEntries: 1, total: 1, years: [] });
});
