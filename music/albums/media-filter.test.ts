import { expect, test } from "vitest";
import { errorMessage } from "../../shared/errors";
import type { FilterMedium1503, MediaFilter1503, MusicRecord1500 } from "../../shared/music";
import { foundIds, searchLibrary, song } from "../query/testing/test-library";
import { mediaPredicate } from "./media-filter";

const collection: FilterMedium1503[] = [
  { id: "lp", format: "LP", artist: "Abba", album: "Arrival", tracks: [{ artist: "ABBA", title: "Tiger" }] },
  { id: "cd", format: "CD", artist: "AC/DC", album: "Live", tracks: [{ artist: "Various", title: "Song" }] },
];

const records = [
  song("album", { artist: "ABBA", album: "Arrival!" }),
  song("song", { artist: "Abba", title: "Tiger", album: "Other" }),
  song("linked", { artist: "Abba", album: "Arrival", albumIds: ["cd"] }),
  song("cd album", { artist: "acdc", album: "live" }),
  song("nobody", { artist: "Various", title: "Song" }),
  song("none", { artist: "Cher", albumIds: ["elsewhere"] }),
];

test.each<[formats: MediaFilter1503["formats"], ids: string[]]>([
  [["LP"], ["album", "song"]],
  [["CD"], ["cd album", "linked"]],
  [["unassigned"], ["nobody", "none"]],
  [
    ["LP", "unassigned"],
    ["album", "nobody", "none", "song"],
  ],
  [[], []],
])("of the media %j, the filter lets pass %j", async (formats, ids) => {
  const library = await searchLibrary(records);
  const mediaFilter = { formats, collection };
  expect((await foundIds(library, { mediaFilter })).sort()).toEqual(ids);
  const recordIds = [...library.catalogue.records.keys()];
  const answer = await library.query.actions.query({ idsOnly: true, recordIds, mediaFilter });
  expect(answer.recordIds?.sort()).toEqual(ids);

  // A large collection comes once, in parts that may end anywhere.
  const text = collection.map((medium) => `${JSON.stringify(medium)}\n`).join("");
  const parts = text.match(/.{1,50}/gs);
  await library.query.actions.mediaCollection1503({ collection: parts });
  expect((await foundIds(library, { mediaFilter: { formats } })).sort()).toEqual(ids);
});

test("a filter that comes again answers for the catalogue and the collection as they are now", async () => {
  const library = await searchLibrary(records);
  const formats: MediaFilter1503["formats"] = ["CD"];
  const find = (list = collection) =>
    foundIds(library, { mediaFilter: structuredClone({ formats, collection: list }) }).then((ids) =>
      ids.sort(),
    );
  expect(await find()).toEqual(["cd album", "linked"]);
  expect(await find()).toEqual(["cd album", "linked"]);
  (library.catalogue.findRecord("none") as MusicRecord1500).albumIds = ["cd"];
  library.catalogue.touch();
  expect(await find()).toEqual(["cd album", "linked", "none"]);
  const [lp, cd] = collection as [(typeof collection)[0], (typeof collection)[0]];
  expect(await find([lp, { ...cd, tracks: [{ artist: "Abba", title: "Tiger" }] }])).toContain("song");
  expect(await find([{ ...lp, format: "CD" }, cd])).toContain("album");
});

test("a filter that can't be is refused", async () => {
  const medium = { id: "a", format: "LP", tracks: [] };
  const track = { artist: "a", title: "b" };
  const many = Array.from({ length: 51 }, (_, id) => ({
    ...medium,
    id: `${id}`,
    tracks: Array(2000).fill(track),
  }));
  const refused: [filter: unknown, message: string][] = [
    ["text", "Invalid media filter"],
    [{ formats: ["DVD"], collection: [] }, "Invalid media filter"],
    [{ formats: [] }, "Invalid media filter"],
    [{ formats: [], collection: Array(10_001).fill(medium) }, "Invalid media filter"],
    [{ formats: [], collection: [medium, medium] }, "Invalid collection filter"],
    [{ formats: [], collection: [null] }, "Invalid collection filter"],
    [{ formats: [], collection: [{ ...medium, format: "DVD" }] }, "Invalid collection filter"],
    [
      { formats: [], collection: [{ ...medium, tracks: Array(2001).fill(track) }] },
      "Invalid collection filter",
    ],
    [{ formats: [], collection: many }, "Invalid collection filter"],
  ];
  for (const [filter, message] of refused) {
    expect(await mediaPredicate(filter, async () => {}).catch(errorMessage)).toBe(message);
  }
});
