/*
 * Checks the sorting of records and the rows that `listRows` makes of them. `record`, `by` and
 * `song` fill in defaults, so that a case names only the fields that matter to it. The sorting
 * tests write their records down in the expected order and hand them over reversed, or compare
 * whole sorted lists with the order of two media at a time. The later tests share three albums, on
 * shelves 1 to 3, which `list` shows as short texts.
 */
import { expect, test } from "vitest";
import { collatorFor } from "../shared/collate";
import { listRows } from "./list-rows";
import { createRecord, type MediaRecord, type MediaTrack } from "./record";
import {
  compareLocation,
  compareSortValues,
  defaultSort,
  filterSorted,
  isValidSort,
  normalizeSort,
  type SortCriterion,
  type SortDirection,
  type SortKey,
  sortKeys,
  sortRecords,
  sortValue,
  usesTrackSort,
} from "./sort";

function record(fields: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), ...fields };
}

function by(key: SortKey, direction: SortDirection = "asc"): SortCriterion[] {
  return [{ key, direction }];
}

test("makes a usable sort of anything, and tells a stored one", () => {
  const shelf = { key: "shelf", direction: "desc" };
  // The first entry loses its extra property, the second repeats a key already taken, and the
  // third has an unknown key; one criterion is left.
  expect(
    normalizeSort([
      { ...shelf, more: 1 },
      { key: "shelf", direction: "asc" },
      { key: "color", direction: "asc" },
    ]),
  ).toEqual([shelf]);
  expect([[], null, "shelf", [null]].map(normalizeSort)).toEqual(Array(4).fill(defaultSort));
  const all = sortKeys.map((key) => ({ key, direction: "asc" }));
  expect([[shelf], all].map(isValidSort)).toEqual([true, true]);
  // In turn: no criterion, a key twice with different directions, the same criterion twice, an
  // extra property, no direction, and a criterion outside an array.
  const broken = [[], [...all, shelf], [shelf, shelf], [{ ...shelf, more: 1 }], [{ key: "shelf" }], shelf];
  expect(broken.map(isValidSort)).toEqual(broken.map(() => false));
  expect([usesTrackSort(all), usesTrackSort(by("title"))]).toEqual([true, false]);
});

test.each<[key: SortKey, direction: SortDirection, values: Partial<MediaRecord>[]]>([
  ["year", "desc", [{ year: "1989" }, { year: "1985" }, { year: "" }]],
  ["year", "asc", [{ year: "1985" }, { year: "1989" }, { year: " " }]],
  ["shelf", "asc", [{ shelf: "2" }, { shelf: "10" }, { shelf: "a 3" }, { shelf: "A 12" }, { shelf: "" }]],
  ["count", "asc", [{ discs: 0 }, { discs: 2 }, { discs: 10 }, { discs: null }]],
  ["count", "desc", [{ discs: 10 }, { discs: 2 }, { discs: null }]],
  [
    "speed",
    "asc",
    [{ kind: "TB", tape_speed: 9.5 }, { kind: "TB", tape_speed: 19.05 }, { tape_speed: 4.75 }],
  ],
  ["genres", "asc", [{ genres: ["Jazz"] }, { genres: ["Pop", "Rock"] }, {}]],
  ["kind", "desc", [{ kind: "Buch" }, { kind: "MC" }, { kind: "CD" }]],
  // What is equal stands by place, then kind, then id; track keys don't sort records.
  [
    "title",
    "asc",
    [{ shelf: "1" }, { shelf: "2" }, { shelf: "3", id: "b" }, { shelf: "3", kind: "MC", id: "a" }],
  ],
  ["song", "desc", [{ shelf: "1" }, { shelf: "2", position: "1" }, { shelf: "2", position: "2" }]],
])("sorts by %s %s", (key, direction, values) => {
  // Reversed input makes sure that the order comes from sorting: a sort that did nothing would
  // fail.
  const records = values.map(record);
  expect(sortRecords(records.toReversed(), by(key, direction))).toEqual(records);
});

test("whole lists have the order in which two media compare", () => {
  const media = ["10", "a 3", "", "2", "A 12"].flatMap((text, index) => [
    record({ shelf: text, title: "Ärger", year: text, discs: index || null }),
    record({ shelf: "2", artist: text, kind: "TB", tape_speed: 38.1 - index, genres: [text] }),
    record({ shelf: "2", title: text, kind: "Buch", book: { author: "arger", volume_label: text } }),
  ]);
  const collator = collatorFor("de-DE");
  for (const key of sortKeys) {
    for (const direction of ["asc", "desc"] as const) {
      // `sortRecords` works with ranks of whole columns, this comparison with two values at a
      // time. Ties fall to the place here, just as they do there.
      const compared = media.toSorted(
        (a, b) =>
          compareSortValues(sortValue(a, key), sortValue(b, key), direction, collator) ||
          compareLocation(a, b, collator),
      );
      const sorted = sortRecords(media, by(key, direction));
      expect(sorted, `${key} ${direction}`).toEqual(compared);
      // `filterSorted` notes the part as already sorted. The copy `[...part]` is another array
      // without that note, so it is really sorted, and both results must agree, also for a second
      // sort by artist.
      const part = filterSorted(sorted, ({ kind }) => kind !== "TB");
      for (const sort of [by(key, direction), by("artist")]) {
        expect(sortRecords(part, sort), `some of ${key} ${direction}`).toEqual(sortRecords([...part], sort));
      }
    }
  }
});

test("puts the volumes of a series in order", () => {
  const volume = (book: MediaRecord["book"], series = "Asterix") => record({ kind: "Buch", series, book });
  // The label "10" would stand before "II", but the numbers 2 and 10 decide first. The special
  // volume 1 follows main volume 10, because the type outranks the number, and the series outranks
  // both.
  const books = [
    volume({ volume_sort: 2, volume_label: "II" }),
    volume({ volume_sort: 10, volume_label: "10" }),
    volume({ volume_sort: 1, volume_type: "special" }),
    volume({ volume_label: "1", volume_type: "supplement" }),
    volume({ volume_sort: 1 }, "Tintin"),
  ];
  expect(sortRecords(books.toReversed())).toEqual(books);
});

function song(title: string, fields: Partial<MediaTrack> = {}): MediaTrack {
  return { title, position: "", duration: "", ...fields };
}

const queen = record({
  shelf: "1",
  artist: "Queen",
  title: "Jazz",
  tracks: [song("Mustapha"), song("Jealousy")],
});
const sampler = record({
  shelf: "2",
  artist: "Various",
  title: "Hits",
  tracks: [song("Angie", { artist: "Stones" }), song("Jealousy", { artist: "Queen", duration: "3:14" })],
});
const empty = record({ shelf: "3", artist: "Abba", title: "Arrival" });
const records = [queen, sampler, empty];

/** Rows as "album/track". */
function list(options: Parameters<typeof listRows>[1]): string[] {
  return listRows(records, options).map(({ album, track }) =>
    track ? `${album.title}/${track.title}` : album.title,
  );
}

test("lists media, or tracks where they are wanted or sorted by", () => {
  expect(list({})).toEqual(["Jazz", "Hits", "Arrival"]);
  expect(list({ includeTracks: true })).toEqual([
    "Jazz/Mustapha",
    "Jazz/Jealousy",
    "Hits/Angie",
    "Hits/Jealousy",
    "Arrival",
  ]);
  // The two songs called "Jealousy" are equal and keep the order of their albums, shelf 1 before
  // shelf 2. "Arrival" has no tracks, so its song is blank and comes last.
  expect(list({ sort: by("song") })).toEqual([
    "Hits/Angie",
    "Jazz/Jealousy",
    "Hits/Jealousy",
    "Jazz/Mustapha",
    "Arrival",
  ]);
  expect(list({ sort: by("trackArtist", "desc") }).at(-1)).toBe("Arrival");
  // Only this song has a duration; the others are blank and follow it.
  expect(list({ sort: by("duration") })[0]).toBe("Hits/Jealousy");
  // The index in a row's id starts at 0 in each album. An album without tracks gets a row of its
  // own, marked "album".
  expect(listRows(records, { includeTracks: true }).map(({ id }) => id)).toEqual([
    JSON.stringify([queen.id, "track", 0]),
    JSON.stringify([queen.id, "track", 1]),
    JSON.stringify([sampler.id, "track", 0]),
    JSON.stringify([sampler.id, "track", 1]),
    JSON.stringify([empty.id, "album"]),
  ]);
});

test("lists only the tracks that a search is about", () => {
  const filters = { artist: "queen" };
  // The songs of "Jazz" name no artist and count as their album's, Queen. On the sampler the
  // song's own artist decides, so "Angie" by Stones is left out.
  expect(list({ includeTracks: true, filters })).toEqual(["Jazz/Mustapha", "Jazz/Jealousy", "Hits/Jealousy"]);
  expect(list({ includeTracks: true, filters: { track: "jealousy" } })).toEqual([
    "Jazz/Jealousy",
    "Hits/Jealousy",
  ]);
  expect(list({ filters })).toEqual(["Jazz", "Hits"]);
  // An album without tracks must still be found by its own artist when tracks are listed.
  expect(list({ includeTracks: true, filters: { artist: "abba" } })).toEqual(["Arrival"]);
  // The better match leads, whatever the sort.
  expect(list({ sort: by("song"), filters: { query: "mustapha" } })[0]).toBe("Jazz/Mustapha");
});
