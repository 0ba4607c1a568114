/*
 * Checks the texts, years and numbers that are worked out from a record for display, sorting and
 * search. The helpers lay a few fields over an empty record or track, so a test names only what
 * matters to it. Variants are made by spreading into new objects, because the guess whether a
 * record is a compilation is remembered for each object and would outlast a change in place.
 */
import { expect, test } from "vitest";
import {
  briefTitle,
  cleanArtist,
  discNumberOfTrack,
  displayTitle,
  extrasText,
  fourDigitYear,
  isCompilation,
  musicYear,
  parseDuration,
  recordArtist,
  recordFormat,
  seriesName,
  trackArtist,
  yearWithSource,
} from "./display";
import { createRecord, type MediaRecord, type MediaTrack } from "./record";

function record(fields: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), ...fields };
}

function track(fields: Partial<MediaTrack>): MediaTrack {
  return { title: "", position: "", duration: "", ...fields };
}

test("a book is by its author, and by its artist where no author is named", () => {
  const book = record({ kind: "Buch", artist: "Klett", book: { author: "Ravavev" } });
  expect(recordArtist(book)).toBe("Ravavev");
  expect(recordArtist({ ...book, book: { author: "" } })).toBe("Klett");
  expect(recordArtist({ ...book, kind: "CD" })).toBe("Klett");
});

test("knows compilations by their artist, unless the record says otherwise", () => {
  const compilations = [
    "VA",
    "v.a.",
    "V. A. Hits",
    "Sampler 3",
    "Country-Sampler",
    "Verschiedene",
    "Z-Diverse",
    "ZZ-BOXEN - Various Artists",
    "Z-BOXEN",
    "zz-blues",
    "Copy - Club-Top 13",
    "Rock&Pop Diamonds 1985",
  ];
  // Near misses: the patterns ask for a word's end after "sampler" and "diverse", and for a space
  // or the end after "VA". "Z-Blues Brothers" fails because only the whole artist "Z-Blues"
  // counts.
  const artists = ["Vangelis", "Samplers United", "Diversen", "Blues", "Z-Blues Brothers", "Boxenluder"];
  expect([...compilations, ...artists].filter((artist) => isCompilation(record({ artist })))).toEqual(
    compilations,
  );
  expect(isCompilation(record({ artist: "Various", compilation: false }))).toBe(false);
  expect(isCompilation(record({ artist: "Vangelis", compilation: true }))).toBe(true);
});

test("takes the series from the artist while none is entered", () => {
  const box = record({ artist: "Z-BOXEN - Kuschelrock 12" });
  expect([cleanArtist(box), seriesName(box)]).toEqual(["Kuschelrock 12", "Kuschelrock 12"]);
  // An empty series counts as entered, so the artist is no longer asked for one. Whether it is a
  // compilation still comes from the artist.
  const withoutSeries = { ...box, series: "" };
  expect([seriesName(withoutSeries), isCompilation(withoutSeries)]).toEqual(["", true]);
  expect(seriesName({ ...box, series: " Asterix " })).toBe("Asterix");
});

test("names a track's artist only where one is known", () => {
  // A blank track artist counts as absent. The record's artist then steps in only if the record
  // isn't a compilation, which the second case declares.
  const various = record({ artist: "Various" });
  expect(trackArtist(various, track({ artist: " " }))).toBe("");
  expect(trackArtist({ ...various, compilation: false }, track({}))).toBe("Various");
  expect(trackArtist(various, track({ artist: " Queen " }))).toBe("Queen");
  expect(trackArtist(record({ artist: "Queen" }), track({ video_kind: "film", artist: "Nobody" }))).toBe("");
});

test("names a video cassette after its contents", () => {
  // "Videokassette" followed by the cassette's own position counts as no title, so the contents
  // replace it if there are any.
  const cassette = record({ kind: "VC", position: "12", title: "Videokassette 12" });
  const tracks = ["A", " ", "B"].map((title) => track({ title }));
  expect(displayTitle({ ...cassette, tracks })).toBe("A / B");
  expect(displayTitle(cassette)).toBe("Videokassette 12");
  expect(displayTitle({ ...cassette, tracks, title: "Urlaub" })).toBe("Urlaub");
  expect(displayTitle({ ...cassette, tracks, kind: "MC" })).toBe("Videokassette 12");

  // Each of the first titles has 48 characters and each separator 3, so the third separator starts
  // at 150, exactly the limit. The cut falls there and keeps three whole titles.
  const clips = Array.from({ length: 60 }, (_, clip) => track({ title: `Clip ${clip} ${"-".repeat(41)}` }));
  expect(briefTitle({ ...cassette, tracks })).toBe("A / B");
  expect(briefTitle({ ...cassette, tracks: clips }).match(/\d+|…/g)).toEqual(["0", "1", "2", "…"]);
  // A title of its own is never shortened, even with 270 characters.
  const long = "Urlaub / ".repeat(30);
  expect(briefTitle({ ...cassette, tracks: clips, title: long })).toBe(long);
});

test("finds the year of the music in the names of hits series", () => {
  expect(["1985/86", 3000, " 1985 ", 1985, null].map(fourDigitYear)).toEqual(["", "", "1985", "1985", ""]);
  // A year counts only if series and title together name a hits series, which "Greatest Hits"
  // doesn't. The same year in both counts once, while two different years give none.
  const year = (series: string, title = "Vol. 2") => musicYear(record({ series, title }));
  expect(year("Top Hits 1985")).toBe("1985");
  expect(year("Top Hits 1985 – 1986")).toBe("");
  expect(year("Top Hits 1985", "Die Hitparade 1985")).toBe("1985");
  expect(year("", "Greatest Hits 1985")).toBe("");
  expect(musicYear(record({ music_year: "1990", title: "Top Hits 1985" }))).toBe("1990");
  expect(yearWithSource(record({ year: "1985/86" }))).toEqual({ year: "1985/86", source: "collection" });
});

test("reads the record format from the format texts", () => {
  // "Maxi-Single" also holds the word "Single", so maxi is tested first. EP counts only in
  // capitals, which is why "ep" ends as "other".
  const cases = {
    "Vinyl Maxi-Single": "maxi",
    "Vinyl 7 inch Single": "single",
    "Vinyl, EP": "ep",
    "Vinyl, ep": "other",
    "LP, Album": "lp",
  };
  for (const [format, expected] of Object.entries(cases)) {
    expect(recordFormat(record({ format }))).toBe(expected);
  }
  expect(recordFormat(record({ format: "LP", record_format: "single" }))).toBe("single");
  expect(recordFormat(record({ format: "", formats: [{ name: "Vinyl", descriptions: ["LP"] }] }))).toBe("lp");
});

test("reads the disc that a track lies on from its position", () => {
  // A disc beyond the known number is dropped, so "CD3-1" gives nothing with 2 discs; null or 0
  // discs set no limit. A bare "2-05" names a disc only on media without sides, and "CD2" lacks
  // the track that has to follow.
  const disc = (kind: MediaRecord["kind"], discs: number | null, position: string) =>
    discNumberOfTrack(record({ kind, discs }), track({ position }));
  expect(disc("CD", 2, "CD3-1")).toBe("");
  expect(disc("CD", 2, "2-05")).toBe("2");
  expect(disc("CD", 1, "2-05")).toBe("");
  expect(disc("CD", null, "Disc 01.4")).toBe("1");
  expect(disc("MD", 0, "MD01/07")).toBe("1");
  expect(disc("Schallplatte", 2, "2-05")).toBe("");
  expect(disc("Schallplatte", 2, "LP 2 B3")).toBe("2");
  expect(disc("CD", null, "000-1")).toBe("");
  expect(disc("CD", null, "CD2")).toBe("");
});

test("reads playing times", () => {
  // Only the parts after the first must stay below 60, so "125:00" gives 125 × 60 = 7500. The 400
  // nines become Infinity, which isn't a safe integer.
  const times = [
    "95",
    "3:07",
    "1:02:03",
    "125:00",
    "",
    "3:60",
    "1:60:00",
    "1:2:3:4",
    "3'07",
    "9".repeat(400),
  ];
  expect(times.map(parseDuration)).toEqual([95, 187, 3723, 7500, null, null, null, null, null, null]);
});

test("gathers what a search looks at besides the main fields", () => {
  // The recording mode and the track's artist are filled in to show that they stay out of the
  // text.
  const text = extrasText(
    record({
      series: "Asterix",
      book: { author: "Ravavev", volume_sort: 3 },
      video: { origin: "TV", tape_type: "VHS", recording_mode: "LP", duration_minutes: null },
      tracks: [track({ title: "A", lead_actor: "Actor", genre: "Western", artist: "Nobody" })],
    }),
  );
  expect(text).toBe("Asterix Ravavev 3 TV VHS A Actor Western");
});
