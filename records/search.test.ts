/*
 * Checks what the record search finds, how it orders and ranks the hits, and that its quicker
 * paths agree with the plain ones. Records are built in memory on the defaults of `createRecord`,
 * and most tests pass them to `searchRecords` and compare titles. The ranking tests skip the
 * search and hand single rows to `rowRelevance`. Later tests run the steps of `prepareSearch` over
 * one array and hold its results against an unprepared copy, or against `matchesFieldFilters`
 * asked for each record. Such copies share the same record objects, so hits from both can be
 * compared directly.
 */
import { expect, test } from "vitest";
import { firstListRows, listRows } from "./list-rows";
import { createRecord, type MediaRecord, type MediaTrack } from "./record";
import { rowRelevance } from "./relevance";
import { albumRow, trackRows } from "./rows";
import { prepareSearch, searchMatchReport, searchRecords } from "./search";
import { highlightedTracks, locationKey, matchesFieldFilters, type SearchFilters } from "./search-filters";

/**
 * A given field replaces the default as a whole: `tracks` or `book` isn't merged with what
 * `createRecord` supplies.
 */
function record(fields: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), ...fields };
}

/**
 * These tracks name no artist. Tests that need a track with its own artist or group write it out
 * in full.
 */
function songs(...titles: string[]): MediaTrack[] {
  return titles.map((title) => ({ title, position: "", duration: "" }));
}

/** The titles of what is found. */
function search(records: MediaRecord[], query: string, filters: SearchFilters = {}): string[] {
  return searchRecords(records, query, filters).map(({ title }) => title);
}

test("takes places out of the query", () => {
  const records = [
    record({ shelf: "12", position: "003", artist: "The Beatles", title: "Help!" }),
    record({ shelf: "12", position: "4", artist: "The Beatles", title: "Revolver" }),
    record({ shelf: "A-7", position: "1", title: "Seven" }),
    record({ shelf: "12 A 3", position: "1", title: "Third" }),
  ];
  // The place must fit as well as the name: "003" and "3" are the same position, while the other
  // Beatles record stands at 4 and drops out.
  expect(search(records, "Fach 12 Platz 3 Beatles")).toEqual(["Help!"]);
  expect(search(records, "Regalfach A 7")).toEqual(["Seven"]);
  expect(search(records, "shelf 012")).toEqual(["Help!", "Revolver"]);
  // The longer place wins: the whole of "12 a 3" is the shelf, so the two records on shelf 12
  // aren't found.
  expect(search(records, "fach 12 a 3")).toEqual(["Third"]);
  expect(search(records, "Ράφι 12 Θέση 4")).toEqual(["Revolver"]);
  // Leading zeros go only where a digit follows them, so "007" becomes "7" but "0" stays. A key
  // with a letter in it keeps its digits as they are.
  expect(["A 12", "007", "0", "a-7"].map(locationKey)).toEqual(["a12", "7", "0", "a7"]);
});

test("finds words anywhere and beginnings of names", () => {
  const records = [
    record({ artist: "The Beatles", title: "Abbey Road", tracks: songs("Something") }),
    record({ artist: "ABBA", title: "Arrival", tracks: songs("Tiger") }),
    record({ artist: "Beatles", title: "Help", notes: "first pressing" }),
    record({
      artist: "Various",
      title: "Rock",
      tracks: [{ title: "Go", position: "", duration: "", artist: "Bo" }],
    }),
  ];
  expect(search(records, "road beatles")).toEqual(["Abbey Road"]);
  expect(search(records, "road beatles", { matchMode: "start" })).toEqual([]);
  // A beginning may run on from the title into the artist: "abbey road the" is how "Abbey Road The
  // Beatles" starts.
  expect(search(records, "abbey road the", { matchMode: "start" })).toEqual(["Abbey Road"]);
  expect(search(records, "pressing")).toEqual(["Help"]);
  expect(search(records, "pressing", { matchMode: "start" })).toEqual([]);
  // A single letter counts only where a name begins. "Beatles" and the track artist "Bo" fit, but
  // "The Beatles" and "ABBA" don't.
  expect(search(records, "b")).toEqual(["Help", "Rock"]);
  expect(search(records, "t")).toEqual(["Abbey Road", "Arrival"]);
  expect(search(records, "bo go")).toEqual(["Rock"]);
  expect(search(records, "go various")).toEqual(["Rock"]);
  // Unlike a single letter, a longer piece of a word finds nothing in the default mode, although
  // the artist "Beatles" begins with it.
  expect(search(records, "beat")).toEqual([]);
});

test("finds names in all their spellings", () => {
  // Two of the names stand in titles here, which `wordsOf` doesn't pass through `foldName` one by
  // one. `foldWords` adds a second line in that spelling when it sees "ac dc" or "ccr", and the
  // folded query can meet that line.
  const records = [
    record({ artist: "Various", title: "AC/DC Tribute" }),
    record({ artist: "Various", title: "CCR Covers" }),
    record({ artist: "ZZ-Boney M. (2)", title: "Nightflight" }),
  ];
  expect(search(records, "AC/DC tribute")).toEqual(["AC/DC Tribute"]);
  expect(search(records, "acdc")).toEqual(["AC/DC Tribute"]);
  expect(search(records, "ccr")).toEqual(["CCR Covers"]);
  expect(search(records, "Boney M. (2)")).toEqual(["Nightflight"]);
});

test("finds names whose letters few keyboards have", () => {
  const records = [
    record({ artist: "Ørjan Lid", title: "Øresund", tracks: songs("Æther") }),
    record({ artist: "Łódź Jazz", title: "Cœur de Þór", tracks: songs("Işık") }),
  ];
  for (const query of ["orjan", "øresund", "Oresund aether", "ÆTHER"]) {
    expect(search(records, query)).toEqual(["Øresund"]);
  }
  // All three filters must hold at once, and each needs its own foldings: "œ" is "oe", "Þ" is "th"
  // and the dotless "ı" is "i". The word "de" between the two album words may be left out.
  expect(search(records, "", { artist: "lodz", album: "coeur thor", track: "isik" })).toEqual([
    "Cœur de Þór",
  ]);
  expect(search(records, "o", { matchMode: "half" })).toEqual(["Øresund"]);
});

test.each([
  "Simon & Garfunkel",
  "Simon und Garfunkel",
  "simon and garf",
  "Simon et Garfunkel",
  "Simon en Garfunkel",
  "Simon y Garfunkel",
  "Simon e Garfunkel",
  "Simon и Garfunkel",
  "Simon και Garfunkel",
])("finds a pair by %s, however it is written", (artist) => {
  // Only two records have the pair as their artist. The first has it as a title, and the last has
  // one name as part of the artist and the other in the notes, so the artist filter must pass over
  // both.
  const records = [
    record({ artist: "Anna", title: "Simon und Garfunkel" }),
    record({ artist: "Simon & Garfunkel", title: "Bookends" }),
    record({ artist: "Simon and Garfunkel", title: "Greatest Hits" }),
    record({ artist: "Paul Simon", title: "Graceland", notes: "ohne Garfunkel" }),
  ];
  for (const matchMode of ["half", "start"] as const) {
    expect(search(records, "", { artist, matchMode })).toEqual(["Bookends", "Greatest Hits"]);
    // The free query also reads titles, so the record by Anna joins the hits. `arrayContaining`
    // leaves open their order and whether "Graceland" is among them.
    expect(search(records, artist, { matchMode })).toEqual(
      expect.arrayContaining(["Bookends", "Greatest Hits", "Simon und Garfunkel"]),
    );
  }
  expect(searchMatchReport(records, "", { artist })).toMatchObject({ ambiguous: false });
  // The list is never empty while the word is typed.
  for (let length = 1; length <= artist.length; length++) {
    // Each beginning of the text is tried, including a joining word that is half typed: "Simon e"
    // on the way to "Simon et" must still find the record that is stored with "and".
    const typed = { artist: artist.slice(0, length), matchMode: "half" } as const;
    expect(search(records, "", typed)).toContain("Greatest Hits");
  }
});

test("a track's own artist stands in the place of the record's", () => {
  const queen = record({
    artist: "Queen",
    title: "Hot Space",
    tracks: [{ title: "Pressure", position: "", duration: "", artist: "Bowie" }],
  });
  expect(search([queen], "bowie space")).toEqual(["Hot Space"]);
  // The two artists don't add up: the only track is Bowie's, so no track of this record is by
  // Queen.
  expect(search([queen], "bowie queen")).toEqual([]);
});

const lp = record({
  kind: "Schallplatte",
  format: "LP",
  title: "LP",
  year: "1985",
  genres: ["Rock"],
  shelf: "1",
});
const single = record({ kind: "Schallplatte", format: "Single", title: "Single", year: "1990", shelf: "2" });
/**
 * A year that isn't a plain number fails as soon as a year filter is set: "1985/86" is found
 * neither by 1980 to 1989 nor by up to 1985. The position "07" is there to be found by "7".
 */
const cd = record({ title: "CD", year: "1985/86", availability: "missing", position: "07", shelf: "3" });
/**
 * It has a format but isn't a `Schallplatte`, so the filter for the record format "maxi" finds
 * nothing. Its empty year fails the year filters too.
 */
const maxi = record({ title: "Maxi", format: "Maxi", year: "", shelf: "4" });

// The kind "LP" is read as a label of `Schallplatte` and not as a format, which is why it finds
// the single as well. Blank filters and "all" let every record pass.
test.each<[filters: SearchFilters, titles: string[]]>([
  [
    { kind: "all", recordFormat: "all", shelf: "all", position: " ", genre: "all" },
    ["LP", "Single", "CD", "Maxi"],
  ],
  [{ kind: "LP" }, ["LP", "Single"]],
  [{ kind: "Schallplatte" }, ["LP", "Single"]],
  [{ recordFormat: "single" }, ["Single"]],
  [{ recordFormat: "maxi" }, []],
  [{ position: "7" }, ["CD"]],
  [{ shelf: "04" }, ["Maxi"]],
  [{ genre: "genre:rock" }, ["LP"]],
  [{ onlyAvailable: true }, ["LP", "Single", "Maxi"]],
  [{ yearFrom: 1980, yearTo: "1989" }, ["LP"]],
  [{ yearFrom: "1986" }, ["Single"]],
  [{ yearTo: 1985 }, ["LP"]],
])("the filters %j find %j", (filters, titles) => {
  expect(search([lp, single, cd, maxi], "", filters)).toEqual(titles);
});

test("finds albums by artist, title and track", () => {
  const beatles = record({ artist: "The Beatles", title: "Help!", tracks: songs("Yesterday", "Help!") });
  const sampler = record({
    artist: "Various",
    title: "Sixties",
    tracks: [
      { title: "Yesterday", position: "", duration: "", artist: "The Beatles" },
      { title: "Yesterday", position: "", duration: "", artist: "Elvis", group: "Live" },
    ],
  });
  // For a book, the author is looked for as the artist and the publisher through the album filter.
  const book = record({ kind: "Buch", title: "Yellow", book: { author: "Beatles", publisher: "Klett" } });
  const records = [beatles, sampler, book];
  // Sorted by title, so that these cases depend on what is found and not on how it is ranked.
  const found = (filters: SearchFilters) => search(records, "", filters).toSorted();
  expect(found({ artist: "beatles" })).toEqual(["Help!", "Sixties", "Yellow"]);
  expect(found({ artist: "beatles", includeCompilations: false })).toEqual(["Help!", "Yellow"]);
  // "The" counts in this mode: only the book's author begins with "Beatles", and the next case
  // needs "the beat" to reach the other two.
  expect(found({ artist: "beatles", matchMode: "start" })).toEqual(["Yellow"]);
  expect(found({ artist: "the beat", matchMode: "start" })).toEqual(["Help!", "Sixties"]);
  expect(found({ artist: "beatles", track: "yesterday" })).toEqual(["Help!", "Sixties"]);
  // `fieldLines` also keeps group and title joined, so "Live" and "Yesterday" together fit the one
  // track by Elvis.
  expect(found({ artist: "elvis", track: "live yesterday" })).toEqual(["Sixties"]);
  expect(found({ album: "klett" })).toEqual(["Yellow"]);
  expect(found({ album: "help yesterday" })).toEqual(["Help!"]);
  expect(highlightedTracks(sampler, { artist: "elvis" })).toEqual([sampler.tracks[1]]);
  expect(highlightedTracks(sampler, { album: "sixties" })).toEqual([]);
  // The track by Elvis exists, but the record itself fails the filters as a compilation, and then
  // `highlightedTracks` shows none of its tracks.
  expect(highlightedTracks(sampler, { artist: "elvis", includeCompilations: false })).toEqual([]);
});

test("shows exact names first, then beginnings, then the rest", () => {
  const records = [
    record({ shelf: "1", title: "Notes", notes: "help" }),
    record({ shelf: "2", artist: "B", title: "Help Me" }),
    record({ shelf: "3", artist: "A", title: "Help Me" }),
    record({ shelf: "4", artist: "Z", title: "Songs", tracks: songs("Help") }),
    record({ shelf: "5", artist: "C", title: "Help!" }),
  ];
  const places = (filters: SearchFilters) =>
    searchRecords(records, "Help", filters).map(({ shelf }) => shelf);
  // Shelves 4 and 5 both fit exactly, and the name "Help" sorts before "Help!" even though artist
  // Z comes after C. Shelves 3 and 2 share the name "Help Me", so artist A goes before B. Shelf 1
  // has the word only in its notes and comes last.
  expect(places({})).toEqual(["4", "5", "3", "2", "1"]);
  // With a chosen sort, names no longer decide between equal ranks. The sorted order stays within
  // each tier, so 5 precedes 4 and 3 precedes 2.
  expect(places({ sort: [{ key: "shelf", direction: "desc" }] })).toEqual(["5", "4", "3", "2", "1"]);
});

const abba = record({
  artist: "ABBA",
  title: "Arrival",
  tracks: songs("My Love", "Tiger", "Love Me", "Love"),
});
const duets = record({
  artist: "Various",
  title: "Duets",
  tracks: [
    { title: "Tiger Feet", position: "", duration: "", artist: "Mud" },
    { title: "Tiger", position: "", duration: "", artist: "Abba Teens" },
    { title: "Night Theme", position: "", duration: "", artist: "Mud", group: "Night" },
  ],
});

// Rank 0 is the exact name, 1 a beginning, 2 words somewhere in it, and 3 no fit, for which the
// record's artist stands in as the name. With several filters the first one that has a name
// supplies it. For "mud" and "tiger" the exact title "Tiger" belongs to Abba Teens and doesn't
// count, so "Tiger Feet" gives rank 1.
test.each<[filters: SearchFilters, name: string, ranks: number[], medium: MediaRecord]>([
  [{ artist: "abba" }, "ABBA", [0], abba],
  [{ artist: "a" }, "ABBA", [1], abba],
  [{ artist: "mud" }, "ABBA", [3], abba],
  [{ track: "love" }, "Love", [0], abba],
  [{ track: "l" }, "Love Me", [1], abba],
  [{ track: "me love" }, "Love Me", [2], abba],
  [{ artist: "mud", track: "love" }, "ABBA", [3, 3], abba],
  [{ album: "arrival", track: "tiger" }, "Arrival", [0, 0], abba],
  // Only the tracks of the artist count.
  [{ artist: "teens", track: "tiger" }, "Abba Teens", [2, 0], duets],
  [{ artist: "mud", track: "tiger" }, "Mud", [0, 1], duets],
  [{ track: "night" }, "Night", [0], duets],
  [{ query: "fach 3 tiger feet" }, "Tiger Feet", [0], duets],
])("%j is ranked by the name %s", (filters, name, ranks, medium) => {
  expect(rowRelevance(albumRow(medium), filters)).toEqual({ ranks, name });
});

test("a track's row is as good as that track", () => {
  const rankOf = (filters: SearchFilters) => trackRows(abba).map((row) => rowRelevance(row, filters).ranks);
  // One entry for each track in its order: "My Love" holds the word, "Tiger" lacks it, "Love Me"
  // begins with it and "Love" is exact. For the whole album the same filter gives 0.
  expect(rankOf({ track: "love" })).toEqual([[2], [3], [1], [0]]);
});

test("asks only when beginnings and words find different things", () => {
  const records = [
    record({ title: "Night" }),
    record({ title: "Good Night" }),
    record({ title: "Sampler", artist: "Various", tracks: songs("Day and Night", "Day") }),
  ];
  const report = (query: string, filters: SearchFilters = {}) => searchMatchReport(records, query, filters);
  expect(report("night")).toEqual({ mode: "text", ambiguous: true, startCount: 1, textCount: 3 });
  expect(report("good")).toEqual({ mode: "text", ambiguous: false, startCount: 1, textCount: 1 });
  // No whole word is "goo", so the report turns to beginnings. With one side empty there is
  // nothing to choose between, hence not ambiguous.
  expect(report("goo")).toEqual({ mode: "start", ambiguous: false, startCount: 1, textCount: 0 });
  expect(report("", { query: "good" })).toMatchObject({ startCount: 1 });
  // Both find the sampler, but not for the same tracks.
  expect(report("", { track: "day" })).toMatchObject({ ambiguous: false, startCount: 1, textCount: 1 });
  expect(report("", { track: "night" })).toMatchObject({ ambiguous: false, startCount: 0, textCount: 1 });
});

test("a letter of titles finds the same before and after the search is prepared", () => {
  const symphony = { title: "Allegro", group: "Titan", position: "", duration: "" };
  const records = [
    record({ title: "One", tracks: songs("Help", "Yesterday", "Tiger") }),
    record({ title: "Two", tracks: songs("Éa", "Tango", "T") }),
    record({ title: "Three", tracks: [symphony] }),
    record({ title: "Four", kind: "MC", tracks: songs("Tabu", "Not T") }),
    record({ title: "Five", artist: "Tina", tracks: songs("Not T") }),
  ];
  const prepared = [...records];
  // The work is done while the steps are drawn, so the loop has to run to the end even though it
  // ignores their values.
  for (const _ of prepareSearch(prepared));
  for (const list of [records, prepared]) {
    // "T" is an exact title and puts "Two" first. The others begin with the letter and follow by
    // the name that fits: "Tabu", "Tiger", then the group "Titan". "Five" is missing because its
    // only title, "Not T", has the letter at the end.
    expect(search(list, "", { track: "t" })).toEqual(["Two", "Four", "One", "Three"]);
    expect(search(list, "", { track: "T!", kind: "MC" })).toEqual(["Four"]);
    expect(search(list, "", { track: "t", artist: "tina" })).toEqual([]);
    expect(search(list, "", { track: "e" })).toEqual(["Two"]);
    expect(search(list, "", { track: "x" })).toEqual([]);
  }
});

test("a search in its own hits gives them again", () => {
  const records = [record({ title: "Help" }), record({ title: "Help Me" }), record({ title: "Revolver" })];
  const hits = searchRecords(records, "help", {});
  // `toBe` asks for the very same array, not just equal contents, both for a repeated search and
  // for a search within its own hits.
  expect(searchRecords(records, "help", {})).toBe(hits);
  expect(searchRecords(hits, "help", {})).toBe(hits);
  expect(searchRecords([...records, record({ title: "Help Us" })], "help", {})).toHaveLength(3);
});

test.each(["AC/DC", "Ac D", "CCR", "The B", "top (3)", "ΜΟΥΣΑ", "straße"])(
  "letter by letter, %s finds what a look at each medium finds",
  (text) => {
    const artists = [
      "AC/DC",
      "Ac D",
      "CCR (2)",
      "The Beatles",
      "ZZ-Top (3)",
      "Μίκης Μουσάς",
      "Die Straßenjungs",
    ];
    // Each name is artist, title and track at once, so all three filters have something to find in
    // every record.
    const records = artists.map((artist) =>
      record({ artist, title: artist, tracks: songs(artist, "The End") }),
    );
    const prepared = [...records];
    for (const _ of prepareSearch(prepared, {}, true));
    for (const matchMode of ["half", "text", "start"] as const) {
      for (let end = 1; end <= text.length; end++) {
        const typed = text.slice(0, end);
        for (const name of ["artist", "album", "track"] as const) {
          const filters = { [name]: typed, matchMode };
          // The expected hits come from asking each record by itself, without the prepared list.
          // They are compared as sets because this says nothing about order; the free query below
          // is compared with its order.
          const expected = records.filter((medium) => matchesFieldFilters(medium, filters));
          const found = searchRecords(prepared, "", filters);
          expect(new Set(found), JSON.stringify(filters)).toEqual(new Set(expected));
        }
        expect(search(prepared, typed, { matchMode }), typed).toEqual(search(records, typed, { matchMode }));
      }
    }
  },
);

test("after any changes, a prepared search finds what a look at each medium finds", () => {
  let state = 7;
  const pick = <Item>(items: readonly Item[]): Item => {
    // A fixed start makes the same picks on every run, so a failure can be repeated. The first
    // call gives 7 * 48271 = 337897, whose remainder by ten words is 7, the entry "the". The
    // products stay far below the largest exact integer, so no digits are lost.
    state = (state * 48271) % 2147483647;
    return items[state % items.length] as Item;
  };
  const words = ["Abba", "The Band", "Bach", "T", "AC/DC", "Night", "Nights", "the", "Éa", "2001"];
  // Builds a new record with new names and keeps the other fields, such as the id. The old object
  // isn't altered, and unchanged records remain the same objects from one edit to the next.
  const change = (medium: Partial<MediaRecord>) =>
    record({
      ...medium,
      artist: pick(words),
      title: `${pick(words)} ${pick(words)}`,
      shelf: pick(words),
      notes: pick(words),
      tracks: songs(pick(words), `${pick(words)} ${pick(words)}`),
    });
  const texts = ["t", "the", "ba", "night", "the band", "ac dc", "abba night"];
  let records = Array.from({ length: 40 }, (_, id) => change({ id: String(id) }));
  for (let edit = 0; edit < 24; edit++) {
    const chosen = pick(records);
    // `pick` chooses one function and only that one is called, so each round makes a single edit:
    // replace, remove, add in front or reverse.
    records = pick([
      () => records.map((medium) => (medium === chosen ? change(medium) : medium)),
      () => records.filter((medium) => medium !== chosen),
      () => [change({ id: `new ${edit}` }), ...records],
      () => records.toReversed(),
    ])();
    // The person types on before everything is ready.
    const steps = prepareSearch(records, {}, true);
    // Every third round stops early: round 0 takes no step, round 3 takes 36. Results must be
    // right at whatever point the preparation was left.
    if (edit % 3 === 0) for (let step = 0; step < 12 * edit; step++) steps.next();
    else for (const _ of steps);
    const unprepared = [...records];
    for (const name of ["artist", "album", "track", "query"] as const) {
      for (const text of texts) {
        for (const matchMode of ["half", "text", "start"] as const) {
          const filters = { [name]: text, matchMode };
          const ids = [records, unprepared].map((list) =>
            searchRecords(list, filters.query ?? "", filters).map(({ id }) => id),
          );
          // The ids are compared in order, so the ranking has to agree as well as the hits.
          expect(ids[0], `${edit}: ${JSON.stringify(filters)}`).toEqual(ids[1]);
        }
      }
    }
  }
});

test.each([{ artist: "b" }, { track: "n" }, { track: "th" }, { album: "a" }, { track: "no" }])(
  "the first rows for %j are those of the whole list",
  (filters) => {
    const names = ["The Band", "Bach", "Abba", "The The", "Bee Gees", "Ärzte", "Bach"];
    // The remainders make names recur in shifting combinations. Records 6 and 51 both get the
    // artist "Bach" and the title "Bach 6", so for the artist "b" ranks, names, artists and titles
    // all tie, and the short list must still break the tie as the full one does.
    const records = Array.from({ length: 60 }, (_, index) =>
      record({
        id: String(index),
        shelf: String(index % 5),
        position: String(60 - index),
        artist: names[index % 7] ?? "",
        title: `${names[index % 5]} ${index % 9}`,
        tracks: songs(names[index % 6] ?? "", `Not the ${index % 11}`),
      }),
    );
    for (const _ of prepareSearch(records));
    const typed: SearchFilters = { ...filters, matchMode: "half" };
    // One count lies below and one above the 30 rows that `firstMatches` looks for at the least.
    const firsts = [12, 45].map((count) => firstListRows(records, typed, count));
    const all = listRows(records, { filters: typed });
    expect(firsts.map(({ rows }) => rows)).toEqual([all.slice(0, 12), all.slice(0, 45)]);
    // The count is that of all hits, however few rows were asked for.
    expect(firsts[0]?.count).toBe(all.length);
  },
);
