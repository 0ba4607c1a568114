import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { errorCode } from "../../shared/errors";
import type { MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { ratingAfter } from "./ratings";
import type { SharedListChange } from "./sharing/shared-lists";
import { ask, dataFile, listLibrary } from "./testing/test-library";

const JOURNAL = "music-ratings-2000.json";
const CATALOGUE = "music-library-1500.json";

function ratingOf(library: Library, id: string) {
  const { disliked, favourite, topFavourite110 } = library.catalogue.findRecord(id) as MusicRecord1500;
  return { disliked, favourite, topFavourite110 };
}

test.each<[before: string, changes: object, after: string]>([
  ["0", { favourite: true }, "1"],
  ["2", { favourite: true }, "2"],
  ["0 disliked", { favourite: true }, "1"],
  ["2", { favourite: false }, "0"],
  ["0 disliked", { favourite: false }, "0 disliked"],
  ["2", { disliked: true }, "0 disliked"],
  ["1", { disliked: false }, "1"],
  ["0 disliked", { disliked: "yes" }, "0"],
  ["0 disliked", { favouriteStage110: 2 }, "2"],
  ["0 disliked", { favouriteStage110: 0 }, "0 disliked"],
  ["1", { favourite: true, disliked: true }, "0 disliked"],
])("a rating of %s becomes after %j one of %s", (before, changes, after) => {
  const [stage, disliked] = before.split(" ");
  const rating = ratingAfter(
    { stage: Number(stage) as 0 | 1 | 2, disliked: disliked !== undefined },
    changes,
  );
  expect(`${rating.stage}${rating.disliked ? " disliked" : ""}`).toBe(after);
});

test("ratings survive a restart without a write of the catalogue, which takes them over later", async () => {
  const dataPath = testFolder();
  const first = await listLibrary(["a", "b", "c"], { dataPath });
  first.catalogue.touch();
  await first.catalogue.save();
  const saved = readFileSync(dataFile(first, CATALOGUE));
  await ask(first, "update", { id: "a", favouriteStage110: 2 });
  await ask(first, "update", { id: "b", disliked: true });
  const { record } = await ask(first, "update", { id: "a", favourite: true });
  expect(record).toMatchObject({ id: "a", topFavourite110: true });
  expect(readFileSync(dataFile(first, CATALOGUE))).toEqual(saved);
  expect(JSON.parse(readFileSync(dataFile(first, JOURNAL), "utf8"))).toEqual([
    { id: "a", stage: 2, disliked: false, revision: 1 },
    { id: "b", stage: 0, disliked: true, revision: 2 },
  ]);

  writeFileSync(dataFile(first, `${JOURNAL}.0123456789abcdef.tmp`), "half");
  const second = await listLibrary(["a", "b", "c"], { dataPath });
  await second.lists.readRatings();
  expect(existsSync(dataFile(first, `${JOURNAL}.0123456789abcdef.tmp`))).toBe(false);
  expect(ratingOf(second, "a")).toEqual({ disliked: false, favourite: true, topFavourite110: true });
  expect(ratingOf(second, "b")).toEqual({ disliked: true, favourite: false, topFavourite110: false });
  expect(second.ratings.revision).toBe(2);
  second.catalogue.touch();
  await second.catalogue.save();
  expect(second.ratings.changes.size).toBe(0);

  const third = await listLibrary(["a", "b", "c"], { dataPath });
  third.ratings.revision = 1;
  await third.lists.readRatings();
  expect([ratingOf(third, "a").favourite, ratingOf(third, "b").disliked]).toEqual([false, true]);
  await third.lists.dropRatingsFile();
  expect(existsSync(dataFile(third, JOURNAL))).toBe(false);
});

test.each([
  ["damaged", "[{"],
  ["no list", "{}"],
  [
    "one bad entry",
    JSON.stringify([
      { id: "a", stage: 1, disliked: false, revision: 1 },
      { id: "b", stage: 3 },
    ]),
  ],
])("a journal that is %s stays as it is, and every further rating fails", async (_what, journal) => {
  const dataPath = testFolder({ [JOURNAL]: journal });
  const library = await listLibrary(["a"], { dataPath });
  await library.lists.readRatings();
  expect(ratingOf(library, "a").favourite).toBe(false);
  await expect(ask(library, "update", { id: "a", favourite: true })).rejects.toMatchObject({
    code: "ratings_unreadable",
    message: "Die Datei mit den Titelbewertungen kann nicht gelesen werden.",
  });
  expect(readFileSync(join(dataPath, JOURNAL), "utf8")).toBe(journal);
});

test("a rating that can't be stored isn't shown either", async () => {
  const library = await listLibrary(["a"]);
  mkdirSync(dataFile(library, JOURNAL), { recursive: true });
  expect(await ask(library, "update", { id: "a", favourite: true }).catch(errorCode)).toBeDefined();
  expect([ratingOf(library, "a").favourite, library.ratings.changes.size]).toEqual([false, 0]);
});

test("what the user says about a title beside its rating goes into the catalogue", async () => {
  const library = await listLibrary(["a"]);
  const fields = { favourite: true, languages: ["Deutsch", "ger"], genres: [], albumIds: [" cd ", "cd"] };
  const { record } = await ask(library, "update", { id: "a", ...fields });
  expect(record).toMatchObject({
    favourite: true,
    languages: ["de"],
    userLanguages: true,
    languageAssignment: { source: "user-assigned" },
    genres: ["unknown"],
    userGenres: true,
    albumIds: ["cd"],
  });
  const { persistedRevision, revision } = library.catalogue;
  expect([existsSync(dataFile(library, JOURNAL)), persistedRevision]).toEqual([false, revision]);
  await ask(library, "update", { id: "a", ...fields });
  expect(library.catalogue.revision).toBe(revision);
});

test("updates of nothing are refused", async () => {
  const library = await listLibrary(["a"]);
  const code = (fields: object) => ask(library, "update", fields).catch(errorCode);
  expect(await code({ id: "none", favourite: true })).toBe("not_found");
  expect(await code({ id: "a", favouriteStage110: 3 })).toBe("invalid_update");
});

test("many titles get their languages at once, or none of them", async () => {
  const library = await listLibrary(["a", "b", "c"]);
  library.catalogue.aliases.set("old", "a");
  const update = (ids: unknown, languages: unknown = ["eng"]) =>
    ask(library, "updateMany", { ids, languages }).catch(errorCode);
  for (const ids of [undefined, [], ["a", " "], [5], ["x".repeat(501)]])
    expect(await update(ids)).toBe("invalid_update");
  expect(await update(["a"], [])).toBe("invalid_update");
  expect(await update(["a", "none"])).toBe("not_found");
  expect(library.catalogue.findRecord("a")?.languages).toEqual(["unknown"]);
  expect(await update(["a", "old", "b"])).toEqual({ updated: 2 });
  const languages = [...library.catalogue.records.values()].map((record) => record.languages);
  expect(languages).toEqual([["en"], ["en"], ["unknown"]]);
});

test("many titles get genres and media at once, beside what they have or in its place", async () => {
  const library = await listLibrary(["a", "b"]);
  const records = [...library.catalogue.records.values()];
  Object.assign(records[1] as MusicRecord1500, { genres: ["jazz"], albumIds: ["lp"] });
  const update = async (fields: object) => {
    await ask(library, "updateMany", { ids: ["a", "b"], ...fields });
    return records.map(({ albumIds, genres }) => [...genres, ...albumIds].join(" "));
  };
  expect(await update({ genres: ["pop"], keepGenres: true })).toEqual(["pop", "jazz pop lp"]);
  expect(await update({ addedAlbumIds: ["lp", "cd"] })).toEqual(["pop lp cd", "jazz pop lp cd"]);
  expect(await update({ genres: ["unknown", "soul"] })).toEqual(["soul lp cd", "soul lp cd"]);
  expect(await update({}).catch(errorCode)).toBe("invalid_update");
});

test("others hear of a favourite by the paths of its files", async () => {
  const remembered: SharedListChange[] = [];
  const library = await listLibrary(["b"], {}, remembered);
  const record = library.catalogue.findRecord("b") as MusicRecord1500;
  for (const relativePath of ["shared/Ä/a.mp3", "shared/ä/A.mp3", "elsewhere/c.mp3"]) {
    library.catalogue.indexLocation(record, { relativePath });
  }
  library.catalogue.indexLocation(record, { relativePath: "shared/d.mp3", superseded: true });
  library.catalogue.indexLocation(record, { relativePath: "shared/e.mp3", rootId: "fallback" });
  await ask(library, "update", { id: "b", favourite: true });
  await ask(library, "update", { id: "b", disliked: false });
  expect(remembered).toEqual([{ favoritePaths: ["b.mp3", "Ä/a.mp3"], stage: 1 }]);
});
