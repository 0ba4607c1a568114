/*
 * Checks how media on the shelf and music folders are grouped into works and how those works are
 * searched. Two small factories build records and folders that all belong to one album unless a
 * test overrides a field, so each case shows only what makes it differ. The grouping tests go
 * through a helper that flattens works to ids and labels, while the search test filters one
 * grouped list again and again.
 */
import { expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import type { MediaOverviewRow1500 } from "../../../shared/music";
import { filterWorks, groupWorks } from "./works";

/**
 * The id doubles as the position on the shelf, so the ids alone decide the order of media of one
 * kind.
 */
const medium = (id: string, fields: Partial<MediaRecord> = {}) =>
  ({
    id,
    kind: "CD",
    artist: "AC/DC",
    title: "Live",
    shelf: "1",
    position: id,
    format: "",
    tracks: [],
    ...fields,
  }) as MediaRecord;

/**
 * The default recording id comes from the folder's id, so two folders share a recording only where
 * a test says so.
 */
const folder = (id: string, fields: Partial<MediaOverviewRow1500> = {}) =>
  ({
    id,
    artist: "AC/DC",
    album: "Live",
    albumIds: [],
    association: "album-tags",
    sourceRole: "primary",
    relativeFolder: id,
    formats: ["mp3"],
    recordIds: [`${id}-1`],
    ...fields,
  }) as MediaOverviewRow1500;

const shapes = (...given: Parameters<typeof groupWorks>) =>
  groupWorks(...given).map(({ artist, digital, digitalTracks, editions, formats }) => ({
    artist,
    editions: editions.map(({ id }) => id),
    folders: digital.map((entry) => `${entry.folder.id} ${entry.match}`),
    formats: formats.join(" "),
    digitalTracks,
  }));

test("editions and folders of one album are one work, however its names are written", () => {
  // The book has no physical format and disappears, and the two media without an artist stay apart
  // although their titles agree.
  const works = shapes(
    [
      medium("10"),
      medium("lp", { kind: "Schallplatte", artist: "ACDC", title: "LIVE!", record_format: "lp" }),
      medium("2", { artist: "ac-dc" }),
      medium("book", { kind: "Buch" }),
      medium("nobody", { artist: "" }),
      medium("nobody2", { artist: "" }),
    ],
    [
      folder("b", { artist: "AC DC", recordIds: ["x", "y"], formats: ["wav", "ogg"] }),
      folder("a", { recordIds: ["y"] }),
      folder("later", { sourceRole: "fallback", recordIds: ["y"] }),
      folder("first", { sourceRole: "additional" as "primary", recordIds: ["y"] }),
    ],
  );
  // Position 2 precedes 10 because digits compare as numbers. OGG isn't a listed format, and x, y,
  // y, y count as two tracks.
  expect(works).toEqual([
    { artist: "", editions: ["nobody"], folders: [], formats: "CD", digitalTracks: 0 },
    { artist: "", editions: ["nobody2"], folders: [], formats: "CD", digitalTracks: 0 },
    {
      artist: "AC/DC",
      editions: ["2", "10", "lp"],
      folders: ["first metadata", "a metadata", "b metadata", "later metadata"],
      formats: "CD LP MP3 WAV",
      digitalTracks: 2,
    },
  ]);
});

test("links of the user count more than tags, and albums of unknown artists join by what they share", () => {
  // The folder n3 shares nothing with n1, but joins it through recording c of n2.
  const works = shapes(
    [medium("one"), medium("two", { title: "Other" }), medium("film", { kind: "VC" })],
    [
      folder("linked", { albumIds: ["two", "one", "gone"], artist: "Somebody" }),
      folder("deleted", { albumIds: ["gone", "film"], association: "explicit-links", album: "" }),
      folder("n1", { artist: "", album: "Mix", recordIds: ["a", "b"] }),
      folder("n2", { artist: " ", album: "mix", recordIds: ["b", "c"] }),
      folder("n3", { artist: "", album: "Mix", recordIds: ["c"] }),
      folder("n4", { artist: "", album: "Mix", recordIds: ["d"] }),
    ],
  );
  expect(works.map(({ editions, folders }) => [...editions, ...folders])).toEqual([
    ["n1 digital-only", "n2 digital-only", "n3 digital-only"],
    ["n4 digital-only"],
    ["one", "linked explicit"],
    ["two", "linked explicit"],
  ]);
});

test("works are found by artist, title and the songs on their media", () => {
  const works = groupWorks(
    [
      medium("acdc", { tracks: [{ title: "Thunder Road", position: "1" }] as MediaRecord["tracks"] }),
      medium("tape", { kind: "MC", artist: "Björk", title: "Debut" }),
      medium("maxi", { kind: "Schallplatte", artist: "Zoe", title: "Sun (Maxi-Single)" }),
    ],
    [folder("mp3"), folder("only", { artist: "Zoe", album: "Moon", formats: ["wav"] })],
  );
  // Takes the parameters of filterWorks without the first, so that its defaults still apply.
  const found = (...rest: Parameters<typeof filterWorks> extends [unknown, ...infer Rest] ? Rest : never) =>
    filterWorks(works, ...rest).map(({ title }) => title);
  expect(found("")).toEqual(["Live", "Debut", "Moon", "Sun (Maxi-Single)"]);
  expect(found("acdc")).toEqual(["Live"]);
  // Words may come in any order, one from a track and one from the title.
  expect(found("road live")).toEqual(["Live"]);
  // A space in the text stays a boundary, so words run together find nothing in titles.
  expect(found("thunderroad")).toEqual([]);
  expect(found("bjork")).toEqual([]);
  expect(found("", "cd", true)).toEqual(["Live"]);
  expect(found("", "vinyl")).toEqual(["Sun (Maxi-Single)"]);
  expect(found("", "digital")).toEqual(["Live", "Moon"]);
  expect(found("", "other")).toEqual(["Debut"]);
});
