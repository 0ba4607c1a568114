import { expect, test } from "vitest";
import { errorCode, errorMessage } from "../../shared/errors";
import type { AlbumTrack, MusicArguments, MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { testLibrary } from "../testing/library";
import { createAlbums } from "./albums";
import { slots } from "./slots";
import { core, versions } from "./titles";

type Request = MusicArguments<"albumPlayback">;

async function albumLibrary(...records: (Partial<MusicRecord1500> & { id: string })[]): Promise<Library> {
  const library = testLibrary({}, { albums: createAlbums });
  await library.catalogue.loadRecords(
    records.map((record) => ({
      artist: "Abba",
      locations: [{ id: `${record.id}-file`, relativePath: `${record.id}.mp3`, available: true }],
      ...record,
    })),
  );
  return library;
}

function request({ albums }: Library, input: Partial<Request>) {
  return albums.actions.albumPlayback({ album: hits("Song"), ...input } as Request & Record<string, unknown>);
}

function album(title: string, ...tracks: (string | Partial<AlbumTrack>)[]): Request["album"] {
  const rows = tracks.map((track, index) => ({
    position: `A${index + 1}`,
    title: "Song",
    ...(typeof track === "string" ? { title: track } : track),
  }));
  return { id: "cd", artist: "Abba", title, tracks: rows };
}

const hits = (...tracks: (string | Partial<AlbumTrack>)[]) => album("Hits", ...tracks);

test.each([
  ["Song (Live)", "song", "live"],
  ["Song [2009 Remastered]", "song", "remaster"],
  ["Song (Part 2) [Re-Recorded)", "song part 2", "rerecorded"],
  ["Song - Radio Edit", "song", "radio edit"],
  ["Song – Other", "song other", ""],
  ["Live-Mix (Part 2)", "live mix part 2", "live|mix"],
  ["AC/DC", "acdc", ""],
  ["Alive (Lively)", "alive lively", ""],
])("the title %j is the song %j in the version %j", (title, song, version) => {
  expect([core(title), versions(title)]).toEqual([song, version]);
});

test.each([
  [
    ["B1", "A2", "A1"],
    ["A1", "A2", "B1"],
  ],
  [
    ["1-02", "CD 1 / 1", "2.01", "PLATTE1-10"],
    ["CD 1 / 1", "1-02", "PLATTE1-10", "2.01"],
  ],
  [
    ["2B3", "1-A-4", "b 2", "2.A1"],
    ["1-A-4", "b 2", "2.A1", "2B3"],
  ],
  [
    ["10", "9", "1"],
    ["1", "9", "10"],
  ],
  [
    ["A1", "2", "B1"],
    ["A1", "2", "B1"],
  ],
  [
    ["B1", "", "A1"],
    ["B1", "", "A1"],
  ],
])("tracks at %j are played in the order %j", (positions, order) => {
  const list = slots(hits(...positions.map((position) => ({ position }))));
  expect(list.map(({ position }) => position)).toEqual(order);
});

test("rows without a song are skipped, and tracks are told apart", () => {
  const list = slots(
    hits({ type_: "Heading" }, { title: " " }, { artist: " Cher " }, { position: "A3" }, { id: "x" }),
  );
  expect(list.map(({ artist, index, slotKey }) => [index, slotKey, artist])).toEqual([
    [2, "position:A3#2", "Cher"],
    [3, "position:A3#3", "Abba"],
    [4, "id:x", "Abba"],
  ]);
  const refused: [album: unknown, message: string][] = [
    [undefined, "Physical album and track list required"],
    [{ id: "", tracks: [] }, "Physical album and track list required"],
    [{ id: "a", tracks: Array(5001) }, "Physical album and track list required"],
    [hits({ id: "x" }, { id: "x" }), "Duplicate track identifiers"],
  ];
  for (const [given, message] of refused) expect(() => slots(given)).toThrow(message);
});

test("a recording is chosen only when the album's data point to exactly one", async () => {
  const library = await albumLibrary(
    { id: "hit", title: "Song", album: "Hits" },
    { id: "live", title: "Song (Live)", album: "Live 1990" },
    { id: "single", title: "Solo" },
    { id: "two", title: "Twin", album: "Hits" },
    { id: "three", title: "Twin", album: "Hits" },
    { id: "linked", title: "Twin", album: "Other", albumIds: ["linked cd"] },
    { id: "off", title: "Solo", locations: [{ relativePath: "off.mp3", superseded: true }] } as never,
  );
  const reasons = async (input: Request["album"]) =>
    (await request(library, { album: input })).slots.map(({ reason, recordId }) => recordId ?? reason);
  expect(await reasons(hits("Song", "Solo", "Twin", "None", { artist: "Various Artists" }))).toEqual([
    "hit",
    "single",
    "ambiguous",
    "missing",
    "missing",
  ]);
  expect(await reasons({ ...album("Live 1990", "Song (Live)", "Twin"), id: "linked cd" })).toEqual([
    "live",
    "ambiguous",
  ]);
  expect(await reasons({ ...hits("Twin"), id: "linked cd" })).toEqual(["linked"]);
  expect(await request(library, { album: hits("Solo", "Song", "None") })).toMatchObject({
    albumId: "cd",
    albumTitle: "Hits",
    artist: "Abba",
    total: 3,
    found: 2,
    missing: 1,
    ambiguous: 0,
    recordIds: ["single", "hit"],
    slots: [
      {
        status: "matched",
        reason: "artist-title",
        availability: "available",
        candidates: [{ id: "single" }],
      },
      {
        status: "matched",
        reason: "album-tags",
        record: { id: "hit" },
        candidates: [{ id: "hit" }, { id: "live" }],
      },
      { status: "missing", record: null, candidates: [], availability: "unchecked" },
    ],
  });
});

test("the user's choice holds until the track changes, also when the recording goes into another one", async () => {
  const library = await albumLibrary({ id: "a", title: "Song" }, { id: "b", title: "Song (Live)" });
  const { catalogue } = library;
  const slotKey = "position:A1#0";
  const chosen = async (input: Partial<Request> = {}) => {
    const [slot] = (await request(library, input)).slots;
    return `${slot?.reason} ${slot?.recordId}`;
  };
  expect(await chosen()).toBe("artist-title a");
  expect(await chosen({ operation: "confirm", slotKey, recordId: "b" })).toBe("confirmed b");
  expect(await chosen()).toBe("confirmed b");
  expect(await chosen({ album: hits("Song (Live)") })).toBe("artist-title b");
  const { revision } = catalogue;
  expect(await chosen({ operation: "confirm", slotKey, recordId: "b" })).toBe("confirmed b");
  expect([catalogue.revision, catalogue.persistedRevision]).toEqual([revision, revision]);

  await catalogue.loadRecords([
    { id: "c", artist: "ABBA", title: "Song [Demo]", locations: [{ relativePath: "c.mp3" }] },
  ]);
  catalogue.records.delete("b");
  catalogue.aliases.set("b", "c");
  expect(await chosen()).toBe("confirmed c");
  expect(await chosen({ operation: "clear", slotKey })).toBe("artist-title a");
  expect(catalogue.albumChoices.size).toBe(0);
});

test("an album without a track list borrows that of another edition", async () => {
  const library = await albumLibrary({ id: "a", title: "Song", album: "Best of" });
  const bare = hits({ type_: "heading" });
  const source = { ...album("Best of", "Song"), id: "lp" };
  const resolution = await request(library, { operation: "setTracklistSource", album: bare, source });
  expect(resolution).toMatchObject({
    albumTitle: "Hits",
    recordIds: ["a"],
    slots: [{ reason: "album-tags" }],
    source: { id: "lp", title: "Best of", artist: "Abba" },
  });
  expect(await request(library, { album: bare })).toEqual(resolution);
  expect(await request(library, { album: hits("None") })).not.toHaveProperty("source");
  expect(await request(library, { operation: "clearTracklistSource", album: bare })).toEqual({
    albumId: "cd",
    albumTitle: "Hits",
    artist: "Abba",
    total: 0,
    found: 0,
    missing: 0,
    ambiguous: 0,
    recordIds: [],
    slots: [],
  });
});

test("what can't be is refused, and a choice that can't be saved isn't made", async () => {
  const library = await albumLibrary({ id: "a", title: "Song" }, { id: "b", title: "Other" });
  const slotKey = "position:A1#0";
  const refused: [input: Partial<Request>, message: string][] = [
    [{ operation: "confirm", slotKey: "none" }, "Unknown physical track"],
    [{ operation: "confirm", slotKey, recordId: "b" }, "Recording is not a matching candidate"],
    [{ operation: "other" as "clear", slotKey }, "Unknown album operation"],
    [
      { operation: "setTracklistSource", source: hits("Song") },
      "Choose a different edition with a track list",
    ],
    [
      { operation: "setTracklistSource", source: { ...hits(" "), id: "lp" } },
      "Choose a different edition with a track list",
    ],
  ];
  for (const [input, message] of refused) {
    expect(await request(library, input).catch(errorMessage)).toBe(message);
  }
  library.options.catalogLimitBytes = 1;
  expect(await request(library, { operation: "confirm", slotKey, recordId: "a" }).catch(errorCode)).toBe(
    "index_size",
  );
  expect(library.catalogue.albumChoices.size).toBe(0);

  const many = Array.from({ length: 101 }, (_, number) => ({ id: `${number}`, title: "Song" }));
  const crowded = await albumLibrary(...many);
  expect(await request(crowded, {}).catch(errorMessage)).toBe("Too many candidate recordings");
});
