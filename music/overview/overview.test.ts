/*
 * Asks the overview action of a small test library for rows and tracks, and checks how recordings
 * are grouped by folder, how pages hold together while the catalogue changes, and in what order
 * tracks come. `title` and `file` make the records, `overviewLibrary` puts them behind stubbed
 * sources, and `rowsOf` and `tracksOf` send the request. Ids equal paths, so a test can find a
 * file in the catalogue by its path.
 */
import { expect, test } from "vitest";
import { errorCode } from "../../shared/errors";
import type { MediaOverviewRows, MediaOverviewTracks, MusicArguments } from "../../shared/music";
import type { Library } from "../library";
import { searchLibrary } from "../query/testing/test-library";
import { createOverview } from "./overview";

type Request = MusicArguments<"overview">;

const rowsOf = async (library: Library, request: Request = {}) =>
  (await library.overview.actions.overview({ ...request })) as MediaOverviewRows;
/**
 * The cast holds only for a request with a string `rowId` or `unassignedQuery`; without one the
 * action answers rows.
 */
const tracksOf = async (library: Library, request: Request) =>
  (await library.overview.actions.overview({ ...request })) as MediaOverviewTracks;

const file = (relativePath: string, fields: object = {}) => ({
  id: relativePath,
  relativePath,
  available: true,
  ...fields,
});

/** A recording named after its first file. */
const title = (path: string, fields: object = {}) => ({
  id: path,
  title: path,
  artist: "AC/DC",
  album: "Live",
  locations: [file(path)],
  ...fields,
});

function overviewLibrary(records: object[], permitted = (_source: string) => true): Promise<Library> {
  return searchLibrary(records, {
    overview: createOverview,
    // Just `primary` has a folder here, so a row from another source gets no path.
    sources: () => ({
      isPermitted: permitted,
      roots: () => [{ id: "primary", path: "M:\\Musik" }] as ReturnType<Library["sources"]["roots"]>,
      sourceAvailability: () => (location) => location.available === true,
      usable: (record, isAvailable) => record.locations.some(isAvailable),
    }),
  });
}

test("albums are listed as they lie in folders", async () => {
  const library = await overviewLibrary(
    [
      title("Rock/1.mp3", {
        locations: [
          file("Rock/1.flac", { bitrate: 900_000 }),
          file("Rock/1.mp3", { bitrate: 320_000 }),
          file("Rock/1.wav"),
        ],
      }),
      title("Rock/2.mp3", {
        artist: "ACDC",
        album: "live!",
        locations: [file("Rock/2.mp3", { bitrate: 96_000, available: false })],
      }),
      title("Mixed/1.mp3", { artist: "Zudöv" }),
      title("Mixed/2.mp3", { artist: "Zudov", locations: [file("Mixed/2.mp3", { available: null })] }),
      title("Half/1.mp3"),
      title("Half/2.mp3", { artist: "", album: "" }),
      title("Links/1.mp3", { album: "", albumIds: ["lp", "cd"] }),
      title("Links/2.mp3", { albumIds: ["lp"] }),
      title("Links/3.mp3"),
      title("top.mp3", { locations: [file("top.mp3", { rootId: "share1990" })] }),
      title("old.mp3", { locations: [file("old.mp3", { superseded: true })] }),
      title("off.mp3", { locations: [file("off.mp3", { rootId: "fallback" })] }),
      title("offUntagged.mp3", { album: "", locations: [file("u.mp3", { rootId: "fallback" })] }),
    ],
    (source) => source !== "fallback",
  );
  const { rows, total, unassignedTracks } = await rowsOf(library);
  const seen = rows.map((row) => [
    row.artist,
    row.album,
    row.path ?? row.rootId,
    row.folderKind,
    row.recordIds.length,
  ]);
  // In Rock, "ACDC" and "live!" fold to the same key as "AC/DC" and "Live", which makes one row of
  // two recordings. Half/2 has no tags, so Half isn't an album's folder. Links gives three rows
  // because links belong to the key: two links without a tag, the tag with one link, and the tag
  // alone.
  expect(seen).toEqual([
    ["AC/DC", "", "M:\\Musik\\Links", "track-folder", 1],
    ["AC/DC", "Live", "share1990", "album-folder", 1],
    ["AC/DC", "Live", "M:\\Musik\\Half", "track-folder", 1],
    ["AC/DC", "Live", "M:\\Musik\\Links", "track-folder", 1],
    ["AC/DC", "Live", "M:\\Musik\\Links", "track-folder", 1],
    ["AC/DC", "Live", "M:\\Musik\\Rock", "album-folder", 2],
    ["Zudöv", "Live", "M:\\Musik\\Mixed", "track-folder", 1],
    ["Zudov", "Live", "M:\\Musik\\Mixed", "track-folder", 1],
  ]);
  // The one unassigned recording is Half/2; offUntagged has no album either, but lies in a source
  // that isn't permitted.
  expect([total, unassignedTracks]).toEqual([8, 1]);
  expect(rows[0]).toMatchObject({ association: "explicit-links", albumIds: ["lp", "cd"] });
  // The WAV file is left out of the bitrates, so of four files three are known and none unknown;
  // 96,000 is the one MP3 below the minimum.
  expect(rows[5]).toMatchObject({
    recordCount: 2,
    locationCount: 4,
    verifiedCount: 3,
    offlineCount: 1,
    bitrateMin: 96_000,
    bitrateMax: 900_000,
    knownBitrate: 3,
    unknownBitrate: 0,
    belowMinimum: 1,
    wavCount: 1,
    formats: ["flac", "mp3", "wav"],
  });
});

test("who pages through the albums isn't disturbed by changes, until they are too old", async () => {
  const library = await overviewLibrary(["a", "b", "c"].map((name) => title(`${name}/1.mp3`)));
  const { catalogue } = library;
  const first = await rowsOf(library, { limit: 1 });
  // Changed lists leave the cached overview, so the revision stays.
  catalogue.touchLists();
  expect((await rowsOf(library)).revision).toBe(first.revision);

  const gone = catalogue.locations.get("b/1.mp3");
  if (gone) gone.location.superseded = true;
  catalogue.touch();
  const { revision } = first;
  // The held snapshot still has b's row, though its file is superseded by now; the row's tracks
  // are looked up in the live catalogue, which gives none.
  const second = await rowsOf(library, { revision, offset: 1 });
  expect(second.rows.map(({ relativeFolder }) => relativeFolder)).toEqual(["b", "c"]);
  const [rowId = ""] = second.rows.map(({ id }) => id);
  expect(await tracksOf(library, { revision, rowId })).toEqual({ tracks: [], total: 0, revision });
  expect((await rowsOf(library)).total).toBe(2);
  expect((await rowsOf(library, { revision, offset: 2 })).rows).toHaveLength(1);

  // The first snapshot and the one with two rows are held; this change brings a third, which
  // pushes the first out.
  catalogue.touch();
  await rowsOf(library);
  expect(await rowsOf(library, { revision, offset: 2 }).catch(errorCode)).toBe("overview_expired");
});

test("an album's tracks come in its order, and those without an album are found by name", async () => {
  const library = await overviewLibrary([
    title("x/b.mp3", { discNumber: 1, trackNumber: "2/9" }),
    title("x/c.mp3", { discNumber: 2, trackNumber: 1 }),
    title("x/a.mp3", { discNumber: 1, trackNumber: "10" }),
    title("y/The_Beatles-Help.mp3", { title: "", artist: "", album: " ", bitrate: 128_000 }),
    title("y/other.mp3", { album: "" }),
  ]);
  const [row] = (await rowsOf(library)).rows;
  // "2/9" counts as 2 and so comes before "10", and disc 2 comes last. A limit of 0 doesn't give
  // an empty page.
  const { tracks } = await tracksOf(library, { rowId: row?.id ?? "", limit: 0 });
  expect(tracks.map(({ relativePath }) => relativePath)).toEqual(["x/b.mp3", "x/a.mp3", "x/c.mp3"]);
  // Words may stand in another order than in the file name, or be written as one.
  for (const unassignedQuery of ["beatles", "thebeatles", "help the"]) {
    const found = await tracksOf(library, { unassignedQuery });
    expect(found.tracks.map(({ id }) => id)).toEqual(["y/The_Beatles-Help.mp3"]);
  }
  // An empty query finds both recordings without an album; the blank album " " counts as none.
  expect((await tracksOf(library, { unassignedQuery: "" })).total).toBe(2);
});
