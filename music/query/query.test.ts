import { expect, test } from "vitest";
import { errorCode } from "../../shared/errors";
import type { MusicRecord1500 } from "../../shared/music";
import { foundIds, search, searchLibrary, song } from "./testing/test-library";

const file = (relativePath: string, fields: object = {}) => ({ relativePath, available: true, ...fields });

const records = [
  song("thunder", { artist: "AC/DC", title: "Thunderstruck", album: "Live", year: 1992, genres: ["rock"] }),
  song("love", { artist: "Zoë", title: "Love", album: "Lovers", year: 1969, languages: ["ger"] }),
  song("lovers", {
    artist: "The Loves",
    title: "Lovers",
    album: "10 Songs",
    favourite: true,
    albumIds: ["cd"],
  }),
  song("loud", { artist: "Live", title: "Loud", year: "2001-05", disliked: true, languages: ["Klingon"] }),
  song("flac", {
    artist: "Abba",
    title: "Arrival 2",
    album: "10 Songs",
    year: 1976,
    genres: ["g1"],
    favourite: true,
    topFavourite110: true,
    locations: [
      file("Pop\\Schweden/Arrival.flac", { rootId: "fallback" }),
      file("x/a.mp3", { available: false }),
    ],
  }),
  song("arrival", {
    artist: "ABBA",
    title: "Arrival 10",
    album: "2 Songs",
    discNumber: "1/2",
    genres: ["Oldies"],
  }),
  song("gone", { artist: "Gone", locations: [file("gone.mp3", { available: false })], disliked: true }),
];

async function createLibrary() {
  const library = await searchLibrary(structuredClone(records));
  const { catalogue } = library;
  catalogue.genres = [{ id: "g1", name: "Disco Pop", enabled: true, tagAliases: ["Oldies"] }];
  catalogue.aliases.set("old", "love");
  const playlist = { id: "p", name: "P", albumMode: true, recordIds: ["old", "gone", "flac", "love"] };
  catalogue.playlists.push(playlist);
  return library;
}

const everything = ["flac", "arrival", "thunder", "loud", "lovers", "love"];

test.each<[what: string, query: object, ids: string[]]>([
  ["all by artist and title", {}, everything],
  ["an artist in any form", { q: "ac dc" }, ["thunder"]],
  ["an artist in any form", { q: "AC-DC" }, ["thunder"]],
  ["an artist in any form", { q: "acdc" }, ["thunder"]],
  ["exact fields, then beginnings, then words", { q: "live" }, ["thunder", "loud"]],
  ["only whole words", { q: "love" }, ["love"]],
  ["exact fields first", { q: "lovers" }, ["lovers", "love"]],
  ["an artist and a title", { q: "zoe love" }, ["love"]],
  ["every word, wherever it is", { q: "songs abba" }, ["flac", "arrival"]],
  [
    "one letter at the beginning of a field",
    { q: "L", matchMode: "text" },
    ["thunder", "loud", "lovers", "love"],
  ],
  ["beginnings of fields", { q: "arr", matchMode: "start" }, ["flac", "arrival"]],
  ["beginnings of an artist with a title", { q: "the loves lov", matchMode: "start" }, ["lovers"]],
  ["parts of words in the player", { q: "ove", playerSearch1970: true }, ["lovers", "love"]],
  ["one letter anywhere in the player", { q: "z", playerSearch1970: true }, ["love"]],
  ["names of files and folders", { q: "flac schweden" }, ["flac"]],
  ["names of genres", { q: "disco" }, ["flac"]],
  ["no genre", { q: "unknown" }, ["loud", "lovers", "love"]],
  ["nothing", { q: "love abba" }, []],

  ["favourites", { favourite: true }, ["flac", "lovers"]],
  ["top favourites", { topFavourite110: true }, ["flac"]],
  ["all but the disliked", { excludeDisliked: true, letter: "l" }, []],
  ["years", { yearFrom110: 1969, yearTo110: 1992 }, ["flac", "thunder", "love"]],
  ["years without an end", { yearFrom110: 1993, yearTo110: 0 }, ["loud"]],
  ["a source", { source110: "fallback" }, ["flac"]],
  ["a source that is none", { source110: "elsewhere" }, everything],
  ["a playlist in its order", { playlistId: "p" }, ["love", "flac"]],
  ["a playlist sorted", { playlistId: "p", sortBy: "artist" }, ["flac", "love"]],
  ["no playlist", { playlistId: "none" }, []],
  ["a medium", { albumId: "cd" }, ["lovers"]],
  ["an album", { album: "10 songs" }, ["flac", "lovers"]],
  ["an artist's first letter", { letter: "A" }, ["flac", "arrival", "thunder"]],
  ["genres by name and alias", { genres: ["disco-pop"] }, ["flac", "arrival"]],
  ["no genre", { genres: ["Unbekannt"] }, ["loud", "lovers", "love"]],
  ["languages in any form", { languages: ["Deutsch", "klingon"] }, ["loud", "love"]],
  ["ids, also of merged records", { recordIds: ["old", "gone", "flac"] }, ["flac", "love"]],
  ["several rules at once", { q: "songs", favourite: true, yearFrom110: 1 }, ["flac"]],

  ["albums", { view: "albums" }, ["loud", "arrival", "flac", "lovers", "thunder", "love"]],
  ["titles", { sortBy: "title" }, ["flac", "arrival", "loud", "love", "lovers", "thunder"]],
  [
    "titles backwards",
    { sortBy: "title", sortDirection: "desc" },
    ["thunder", "lovers", "love", "loud", "arrival", "flac"],
  ],
  [
    "years, those without one last",
    { sortBy: "year" },
    ["love", "flac", "thunder", "loud", "arrival", "lovers"],
  ],
  [
    "years backwards, those without one last",
    { sortBy: "year", sortDirection: "desc" },
    ["loud", "thunder", "flac", "love", "arrival", "lovers"],
  ],
  ["genres by name", { sortBy: "genre" }, ["flac", "arrival", "thunder", "loud", "lovers", "love"]],
  ["a sort key before the relevance", { q: "lovers", sortBy: "year" }, ["love", "lovers"]],

  ["a page", { offset: 1.9, limit: 2 }, ["arrival", "thunder"]],
  ["a page before the first", { offset: -5, limit: "1" }, ["flac"]],
  ["a page after the last", { offset: 99 }, []],
])("finds %s: %j", async (_what, query, ids) => {
  expect(await foundIds(await createLibrary(), query)).toEqual(ids);
});

const names = [
  song("moon", { artist: "DJ Halbmond", title: "Kreuzberg" }),
  song("whole", { artist: "Mond", title: "Aufgang" }),
  song("street", { artist: "Anna Weiß", title: "Lange Straße" }),
  song("white", { artist: "Zoë", title: "Weiß" }),
  song("moonlight", { artist: "Zoë", title: "Mondlicht" }),
  song("covers", { artist: "Anna", title: "Best of Simon and Garfunkel" }),
  song("pair", { artist: "Simon & Garfunkel", title: "America" }),
  song("danish", { artist: "Ørjan Lid", title: "Æther" }),
];

test.each<[what: string, query: object, ids: string[]]>([
  ["half words where no whole ones are", { q: "halb kreu" }, ["moon"]],
  ["only whole words where there are some", { q: "mond" }, ["whole"]],
  ["words inside of a field, when no field begins so", { q: "strasse", matchMode: "start" }, ["street"]],
  ["ß by two letters, the same title first", { q: "weiss" }, ["white", "street"]],
  ["ß by two letters in the player", { q: "trasse", playerSearch1970: true }, ["street"]],
  ["no word by its end", { q: "straße ond" }, []],
  ["ø and æ by plain letters", { q: "orjan aether" }, ["danish"]],
  ["& by a word, the same artist first", { q: "simon und garfunkel" }, ["pair", "covers"]],
])("a search finds %s: %o", async (_what, query, ids) => {
  expect(await foundIds(await searchLibrary(names), query)).toEqual(ids);
});

test("searches find in a row what each finds alone, however their texts are alike", async () => {
  const library = await searchLibrary(names);
  for (const q of ["mond", "straße", "strasse", "weiss", "weiß", "anna", "s", "simon und anna", "mond"]) {
    for (const matchMode of ["start", "text"] as const) {
      const alone = await foundIds(await searchLibrary(names), { q, matchMode });
      expect([q, await foundIds(library, { q, matchMode })]).toEqual([q, alone]);
    }
  }
});

test("albums stay whole and in their order, whatever they are sorted by", async () => {
  const titles = [
    ["blue", 2, "Anfang"],
    ["red", 1, "Beginn"],
    ["blue", 1, "Zuletzt"],
    ["red", 2, "Alles"],
    ["red", 10, "Aber"],
  ] as const;
  const library = await searchLibrary(
    titles.map(([album, trackNumber, title]) =>
      song(`${album}${trackNumber}`, { album, artist: "Mira Tal", title, trackNumber, year: 1987 }),
    ),
  );
  const [blue, red] = [
    ["blue1", "blue2"],
    ["red1", "red2", "red10"],
  ];
  for (const sortBy of [undefined, "album", "artist", "year"] as const) {
    expect(await foundIds(library, { view: "albums", sortBy })).toEqual([...blue, ...red]);
  }
  expect(await foundIds(library, { view: "albums", sortBy: "album", sortDirection: "desc" })).toEqual([
    ...red,
    ...blue,
  ]);
});

test("an answer brings what the page shows beside the recordings", async () => {
  const library = await createLibrary();
  const { records: page, stats, ...answer } = await search(library, { q: "thunderstrick", limit: 1 });
  expect(page).toEqual([]);
  expect(answer).toEqual({
    total: 0,
    genres: library.catalogue.genres,
    languages: ["de", "Klingon", "unknown", "instrumental", "multilingual"],
    suggestions: ["Thunderstruck"],
    classification: { languageUnknown: 4, languageClassified: 2, genreUnknown: 3, scanned: 0, total: 6 },
  });
  expect(stats).toBe(await library.statistics.getStats());
  expect(await search(library, { limit: 2 })).toMatchObject({
    total: 6,
    records: [{ id: "flac" }, {}],
    suggestions: [],
  });
});

test("the disliked are listed whether they can be heard or not", async () => {
  const library = await createLibrary();
  const answer = await search(library, { dislikedOnly1900: true, q: "none" });
  expect(answer).toMatchObject({ total: 2, records: [{ id: "gone" }, { id: "loud" }] });
  expect(Object.keys(answer)).toEqual(["records", "total"]);
  expect(await foundIds(library, { dislikedOnly1900: true, offset: 1 })).toEqual(["loud"]);
});

test("a queue's ids come back in their order, and in the search's order when there is one", async () => {
  const library = await createLibrary();
  const recordIds = ["thunder", "gone", "old", "loud", "love", "none", "flac"];
  const ids = async (query: object) =>
    (await search(library, { idsOnly: true, recordIds, ...query })).recordIds;
  expect(await ids({ genres: [] })).toEqual(["thunder", "love", "loud", "flac"]);
  expect(await ids({ excludeDisliked: true })).toEqual(["thunder", "love", "flac"]);
  expect(await ids({ topFavourite110: true })).toEqual(["flac"]);
  expect(await ids({ view: "tracks" })).toEqual(["flac", "thunder", "loud", "love"]);
  expect(await ids({ recordIds: undefined, q: "l" })).toEqual(["thunder", "loud", "lovers", "love"]);
  expect(await ids({ recordIds: Array(200_001).fill("x") }).catch(errorCode)).toBe("queue_limit");
});

test("a search sees every change, and ratings and playlists cost it nothing", async () => {
  const library = await createLibrary();
  const { catalogue } = library;
  await search(library);
  const { searchData } = catalogue.caches;
  const love = catalogue.findRecord("love") as MusicRecord1500;
  expect(await foundIds(library, { favourite: true })).toEqual(["flac", "lovers"]);
  love.favourite = true;
  catalogue.playlists.push({ id: "new", name: "New", albumMode: false, recordIds: ["love"] });
  catalogue.touchLists();
  expect(await foundIds(library, { favourite: true })).toEqual(["flac", "lovers", "love"]);
  expect(await foundIds(library, { favourite: true, playlistId: "new" })).toEqual(["love"]);
  expect(catalogue.caches.searchData).toBe(searchData);

  Object.assign(love, { title: "Zeit", artist: "AAA" });
  catalogue.records.delete("thunder");
  await catalogue.loadRecords([song("new", { artist: "Mmm" })]);
  catalogue.touch();
  expect(await foundIds(library)).toEqual(["love", "flac", "arrival", "loud", "new", "lovers"]);
  expect(await foundIds(library, { q: "love" })).toEqual(["love"]);
  expect(await foundIds(library, { sortBy: "artist", sortDirection: "desc", limit: 2 })).toEqual([
    "lovers",
    "new",
  ]);

  catalogue.genres = [{ id: "g1", name: "Schlager", enabled: true, tagAliases: [] }];
  for (const location of catalogue.findRecord("gone")?.locations ?? []) location.available = true;
  catalogue.touch();
  expect(await foundIds(library, { genres: ["schlager"] })).toEqual(["flac"]);
  expect(await foundIds(library, { q: "gone" })).toEqual(["gone"]);
});

test("what a search found while the catalogue changed is not kept for the next one", async () => {
  let change = () => {};
  const library = await searchLibrary([song("a"), song("b")], {
    sources: () => ({
      isPermitted: () => true,
      sourceAvailability: () => (location) => {
        if (location.id === "b-file") change();
        return true;
      },
      usable: () => true,
    }),
  });
  change = () => {
    change = () => {};
    library.catalogue.records.delete("a");
    library.catalogue.touch();
  };
  await search(library);
  expect(await foundIds(library)).toEqual(["b"]);
});

test("a search ends when it is cancelled, replaced or the library closes, and spoils nothing", async () => {
  const many = Array.from({ length: 3000 }, (_, number) => song(`${number}`));
  const library = await searchLibrary(many);
  const { query } = library;
  const run = (queryId: string) => search(library, { queryId }).then(({ total }) => total, errorCode);

  const cancelled = run("a");
  expect([query.cancelQuery("a"), query.cancelQuery("early"), query.cancelQuery("ä")]).toEqual([
    { cancelled: true },
    { cancelled: false },
    { cancelled: false },
  ]);
  expect(await cancelled).toBe("query_cancelled");
  expect(await run("early")).toBe("query_cancelled");
  expect(await Promise.all([run("b"), run("b"), run("early")])).toEqual(["query_cancelled", 3000, 3000]);
  const closing = run("c");
  query.close();
  expect(await closing).toBe("query_cancelled");
});
