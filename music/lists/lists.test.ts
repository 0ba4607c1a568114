import { existsSync, readFileSync, statSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { errorCode } from "../../shared/errors";
import type { MusicGenre1500, MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import type { SharedListChange } from "./sharing/shared-lists";
import { ask, dataFile, listLibrary } from "./testing/test-library";

const CATALOGUE = "music-library-1500.json";

function genresOf(library: Library): string[][] {
  return [...library.catalogue.records.values()].map(({ genres }) => genres);
}

test("playlists are saved, replaced and deleted, and one that stayed the same writes nothing", async () => {
  const library = await listLibrary(["a", "b"], { programDirectory: "/program" });
  const { catalogue } = library;
  catalogue.aliases.set("old", "a");
  const { caches } = catalogue;
  const list = { id: "p", name: ` ${"n".repeat(200)} `, recordIds: ["b", "old", "none", "b"] };
  expect(await ask(library, "playlist", { operation: "save", ...list })).toEqual({
    playlists: [{ id: "p", name: "n".repeat(200), albumMode: false, recordIds: ["b", "a"] }],
  });
  const written = () => statSync(dataFile(library, CATALOGUE)).ino;
  const before = written();
  await ask(library, "playlist", { operation: "save", ...list });
  await ask(library, "playlist", { operation: "save", ...list, recordIds: ["b", "a"] });
  await ask(library, "playlist", { operation: "delete", id: "none" });
  expect(written()).toBe(before);

  await ask(library, "playlist", { operation: "save", ...list, albumMode: true, name: "P" });
  const { playlists } = await ask(library, "playlist", { operation: "save", name: "Q" });
  expect(playlists).toEqual([
    { id: "p", name: "P", albumMode: true, recordIds: ["b", "a", "b"] },
    { id: expect.stringMatching(/^diz60-[0-9a-f-]{36}$/), name: "Q", albumMode: false, recordIds: [] },
  ]);
  expect(JSON.parse(readFileSync(dataFile(library, CATALOGUE), "utf8")).playlists).toEqual(playlists);
  expect((await ask(library, "playlist", { operation: "delete", id: "p" })).playlists).toHaveLength(1);
  expect(await ask(library, "playlist", { operation: "save", name: "  " }).catch(errorCode)).toBe(
    "invalid_name",
  );
  expect(catalogue.caches).toBe(caches);
});

test("a change that couldn't be saved is saved when the user tries again", async () => {
  const library = await listLibrary(["a"], { catalogLimitBytes: 512 });
  const { options } = library;
  const save = () => ask(library, "playlist", { operation: "save", id: "p", name: "P" }).catch(errorCode);
  expect(await save()).toBe("index_size");
  expect(await save()).toBe("index_size");
  options.catalogLimitBytes = 5000;
  expect(await save()).toMatchObject({ playlists: [{ name: "P" }] });
  expect(existsSync(dataFile(library, CATALOGUE))).toBe(true);
});

test("genres are renamed, switched off and removed", async () => {
  const library = await listLibrary(["a", "b"]);
  const { catalogue } = library;
  catalogue.genres = [
    { id: "1", name: "Rock", enabled: true, tagAliases: ["rock'n'roll"] },
    { id: "2", name: "Pop", enabled: true, tagAliases: [] },
  ];
  for (const record of catalogue.records.values())
    record.genres = record.id === "a" ? ["2"] : ["1", "2", "x"];
  const forget = vi.spyOn(library.records, "forgetTagGenres");
  const genres = [
    { id: "3", name: " Jazz " },
    { id: "1", name: "Beat", enabled: false },
  ];
  expect(await ask(library, "genres", { operation: "save", genres })).toEqual({
    genres: [
      { id: "3", name: "Jazz", enabled: true, tagAliases: [] },
      { id: "1", name: "Beat", enabled: false, tagAliases: ["rock'n'roll", "Rock"] },
    ],
    enabledGenreIds: ["3"],
  });
  expect(genresOf(library)).toEqual([["unknown"], ["1", "x"]]);
  expect(forget).toHaveBeenCalledOnce();
});

test("what a scan adds while the list of genres is edited stays, also under a name that is added, too", async () => {
  const library = await listLibrary(["a"]);
  const { catalogue } = library;
  const [pop, own, tango] = ["Pop", "TANGO", "Tango"].map((name, id) => ({
    id: `${id}`,
    name,
    enabled: true,
  }));
  const record = [...catalogue.records.values()][0] as MusicRecord1500;
  Object.assign(record, { genres: ["2"] });
  catalogue.genres = [pop, tango].map((genre) => ({ ...genre, tagAliases: [] })) as MusicGenre1500[];
  await ask(library, "genres", { operation: "save", genres: [pop, own], seen: ["0"] });
  expect([catalogue.genres.map(({ name }) => name), record.genres]).toEqual([["Pop", "Tango"], ["2"]]);
});

test("a genre list can be saved however many genres scans brought, but not with thousands of new ones", async () => {
  const library = await listLibrary([]);
  const { catalogue } = library;
  const genre = (number: number) => ({
    id: `${number}`,
    name: `Genre ${number}`,
    enabled: true,
    tagAliases: [],
  });
  catalogue.genres = Array.from({ length: 1500 }, (_, number) => genre(number));
  const save = (genres: unknown) => ask(library, "genres", { operation: "save", genres }).catch(errorCode);
  expect(await save([...catalogue.genres, genre(1500)])).toMatchObject({ genres: { length: 1501 } });
  const others = Array.from({ length: 1001 }, (_, number) => genre(number + 5000));
  const refused: [genres: unknown, code: string][] = [
    [others, "invalid_genres"],
    [undefined, "invalid_genres"],
    [[null], "invalid_genres"],
    [[{ id: "1", name: " " }], "invalid_genres"],
    [[{ id: "1", name: "n".repeat(101) }], "invalid_genres"],
    [[genre(1), { id: "x", name: "GENRE-1" }], "duplicate_genre"],
    [[genre(1), { id: "1", name: "Other" }], "duplicate_genre"],
  ];
  for (const [genres, code] of refused) expect(await save(genres)).toBe(code);
  expect(catalogue.genres).toHaveLength(1501);
});

test("the export holds the whole catalogue and tells nothing of where folders lie", async () => {
  const library = await listLibrary(["a", "b"]);
  const { catalogue } = library;
  for (const { location } of catalogue.locations.values()) {
    Object.assign(location, { checkedRoot: "/secret", sourcePathAtImport: "/secret/a.mp3" });
  }
  catalogue.albumChoices.set("key", { signature: "s", recordId: "a" });
  const { content, mime, name } = await ask(library, "export", {});
  expect([name, mime]).toEqual(["DIZ-Pro-1500-Musikkatalog.json", "application/json"]);
  expect(content).not.toContain("secret");
  const exported = JSON.parse(content);
  expect(Object.keys(exported).join(" ")).toBe(
    "albumChoices albumSources schema createdAt records genres playlists languageRules stats",
  );
  expect(exported).toMatchObject({
    albumChoices: [["key", { signature: "s", recordId: "a" }]],
    schema: "kf-music-portable-1500",
    records: [{ id: "a", locations: [{ relativePath: "shared/a.mp3" }] }, { id: "b" }],
    stats: { totalRecords: 2 },
  });
  expect(JSON.parse((await ask(await listLibrary([]), "export", {})).content).records).toEqual([]);
});

test("others hear of playlists that they can play", async () => {
  const remembered: SharedListChange[] = [];
  const library = await listLibrary(["a", "b"], {}, remembered);
  await library.catalogue.loadRecords([{ id: "away", locations: [{ relativePath: "away.mp3" }] }]);
  const save = (id: string, ...recordIds: string[]) =>
    ask(library, "playlist", { operation: "save", id, name: "P", recordIds });
  await save("p", "b", "a");
  await save("p", "b", "a");
  await save("q", "a", "away");
  await save("kf-current-queue1500", "a");
  await save("not an id", "a");
  await ask(library, "playlist", { operation: "delete", id: "p" });
  expect(remembered).toEqual([
    { playlist: { id: "p", name: "P", albumMode: false, tracks: ["b.mp3", "a.mp3"] } },
    { localOnlyId: "q" },
    { playlist: { id: "p", deleted: true } },
  ]);
});

test("shared lists are given and taken by the files' paths", async () => {
  const library = await listLibrary(["a", "b", "c", "twice"]);
  const { catalogue, lists } = library;
  await catalogue.loadRecords([{ id: "again", locations: [{ relativePath: "shared/TWICE.mp3" }] }]);
  await ask(library, "update", { id: "a", favouriteStage110: 2 });
  await ask(library, "update", { id: "b", disliked: true });
  await ask(library, "playlist", { operation: "save", id: "gone", name: "Gone", recordIds: ["a"] });
  await ask(library, "playlist", { operation: "save", id: "own", name: "Own", recordIds: [] });
  const playlist = (id: string, ...tracks: string[]) => ({ id, name: id, albumMode: false, tracks });
  expect(await lists.collect("/music/shared")).toEqual({
    favorites: [{ path: "a.mp3", stage: 2 }],
    playlists: [
      { ...playlist("gone", "a.mp3"), name: "Gone" },
      { ...playlist("own"), name: "Own" },
    ],
    localOnlyPlaylists: [],
  });

  const rows = {
    favorites: [
      { path: "a.mp3", stage: 0 as const },
      { path: "B.mp3", stage: 1 as const },
      { path: "twice.mp3", stage: 2 as const },
      { path: "none.mp3", stage: 0 as const },
    ],
    playlists: [
      playlist("new", "c.mp3", "a.mp3", "c.mp3"),
      playlist("own", "a.mp3"),
      playlist("unknown", "a.mp3", "missing.mp3", "Missing.mp3"),
      { id: "gone", deleted: true as const },
    ],
  };
  expect((await lists.apply("/music/shared", rows, new Set(["own"]))).unresolved).toBe(2);
  const favourites = [...catalogue.records.values()].filter(({ favourite }) => favourite);
  expect(favourites).toMatchObject([{ id: "b", disliked: false, topFavourite110: false }]);
  expect(catalogue.playlists).toEqual([
    { id: "own", name: "Own", albumMode: false, recordIds: [] },
    { id: "new", name: "new", albumMode: false, recordIds: ["c", "a"] },
  ]);
  const { revision } = catalogue;
  expect((await lists.apply("/music/shared", rows, new Set(["own"]))).unresolved).toBe(2);
  expect([catalogue.revision, catalogue.persistedRevision]).toEqual([revision, revision]);
});

test("the sync of lists is switched on for the folder that the user picks", async () => {
  const enabled: string[] = [];
  let picked: string | undefined = "M:\\Musik\\";
  const library = await listLibrary([], {
    pickFolder: async (role) => (role === "listSync" ? picked : undefined),
  });
  const { listSync } = library.extensions;
  Object.assign(listSync, { enable: async (folder: string) => enabled.push(folder) });
  const sync = (operation: string) => ask(library, "oneDriveListSync", { operation }).catch(errorCode);
  expect(await sync("enable")).toEqual(listSync.status());
  picked = "relative";
  expect(await sync("enable")).toBe("invalid_root");
  picked = undefined;
  for (const operation of ["enable", "status", "sync", "disable"])
    expect(await sync(operation)).toEqual(listSync.status());
  expect(enabled).toEqual(["M:\\Musik"]);
  expect(await sync("other")).toBe("invalid");
  expect(await ask(await listLibrary([]), "oneDriveListSync", { operation: "enable" }).catch(errorCode)).toBe(
    "unavailable",
  );
});
