import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { buildSync } from "esbuild";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import type { MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { testLibrary } from "../testing/library";
import { idFor } from "../values";
import { findCatalogue, takeCatalogue } from "./load";

const NAME = "music-library-1500.json";

function catalogueFile({ options }: Library): string {
  return join(options.dataPath, NAME);
}

function readSaved(library: Library) {
  return JSON.parse(readFileSync(catalogueFile(library), "utf8"));
}

async function load(library: Library): Promise<void> {
  const stored = await findCatalogue(library);
  if (!stored) throw new Error("No catalogue");
  await takeCatalogue(library, stored);
}

function song(id: string, fields: object = {}) {
  return { id, title: id, locations: [{ id: `${id}-file`, relativePath: `${id}.mp3` }], ...fields };
}

test("stored records come in the form that the library relies on", async () => {
  const { catalogue } = testLibrary();
  const digest = "AB".repeat(32);
  await catalogue.loadRecords([
    null,
    "text",
    song("no music file", { locations: [{ relativePath: "cover.jpg" }, { relativePath: "../a.mp3" }, {}] }),
    song("rated", { favourite: true, topFavourite110: true, disliked: true, genres: [" rock ", "rock", 1] }),
    {
      id: "full",
      title: 7,
      format: "doc",
      durationSec: -1,
      bitrate: 320_000,
      languages: ["Deutsch", "ger"],
      identityKind: "bytes",
      favourite: 1,
      topFavourite110: true,
      userLanguages: true,
      locations: [
        { relativePath: "a.wave", rootId: "old", role: "fallback", path: "/secret/a.wave", sha256: digest },
        { relativePath: "b.mp3", rootId: "old", bitrate: null, sha256: "short", audioHash: 5, acoustic: {} },
      ],
    },
  ]);
  expect([...catalogue.records.keys()]).toEqual(["rated", "full"]);
  expect(catalogue.records.get("rated")).toMatchObject({
    disliked: true,
    favourite: false,
    topFavourite110: false,
    genres: ["rock"],
    languages: ["unknown"],
    format: "mp3",
  });
  const common = { size: null, mtimeMs: null, durationSec: null };
  expect(catalogue.records.get("full")).toEqual({
    id: "full",
    title: "7",
    artist: "",
    album: "",
    format: "mp3",
    durationSec: null,
    bitrate: 320_000,
    genres: ["unknown"],
    languages: ["de"],
    originalGenres: [],
    originalLanguages: ["Deutsch", "ger"],
    albumIds: [],
    identityKind: "bytes",
    disliked: false,
    favourite: true,
    topFavourite110: true,
    userLanguages: true,
    locations: [
      {
        ...common,
        id: idFor("fallback|a.wave"),
        rootId: "fallback",
        role: "fallback",
        relativePath: "a.wave",
        format: "wav",
        bitrate: 320_000,
        sha256: digest,
      },
      {
        ...common,
        id: idFor("primary|b.mp3"),
        rootId: "primary",
        role: "primary",
        relativePath: "b.mp3",
        format: "mp3",
        bitrate: null,
      },
    ],
  });
});

test("a catalogue comes back as it was saved, and is written only after a change", async () => {
  const library = testLibrary();
  const { catalogue, ratings } = library;
  await catalogue.loadRecords([song("a"), song("b", { artist: "Łódź „Größe“ 東京" })]);
  catalogue.genres = [{ id: "rock", name: "Rock", enabled: false, tagAliases: ["Rock'n'Roll"] }];
  catalogue.playlists = [{ id: "p", name: "P", albumMode: true, recordIds: ["a", "b", "a"] }];
  catalogue.aliases.set("old", "a").set("__proto__", "b");
  catalogue.albumChoices.set('["album","id:1"]', { signature: "s", recordId: "a" });
  ratings.revision = 4;
  for (const revision of [4, 5]) {
    ratings.changes.set(`${revision}`, { id: `${revision}`, stage: 1, disliked: false, revision });
  }
  await catalogue.save();
  expect(existsSync(catalogueFile(library))).toBe(false);
  catalogue.touch();
  await catalogue.save();
  expect([...ratings.changes.keys()]).toEqual(["5"]);

  const written = statSync(catalogueFile(library)).ino;
  await catalogue.save();
  expect(statSync(catalogueFile(library)).ino).toBe(written);
  expect(readdirSync(library.options.dataPath).filter((name) => name.endsWith(".tmp"))).toEqual([]);

  const { dataPath } = library.options;
  const later = testLibrary({ dataPath });
  await load(later);
  for (const field of ["records", "genres", "playlists", "aliases", "albumChoices"] as const) {
    expect(later.catalogue[field]).toEqual(catalogue[field]);
  }
  expect(later.ratings.revision).toBe(4);

  // No later rating could be told from those that the file holds.
  later.ratings.revision = Number.MAX_SAFE_INTEGER;
  later.catalogue.touch();
  await later.catalogue.save();
  const last = testLibrary({ dataPath });
  await load(last);
  expect(last.ratings.revision).toBe(0);
});

test("a save that was asked for later holds what changed before it began", async () => {
  const library = testLibrary();
  const { catalogue } = library;
  await catalogue.loadRecords([song("a")]);
  catalogue.touch();
  const first = catalogue.save();
  const second = catalogue.save();
  await first;
  const record = catalogue.findRecord("a") as MusicRecord1500;
  record.title = "New";
  catalogue.touch();
  await catalogue.save();
  await second;
  expect(readSaved(library).records[0].title).toBe("New");
});

test("a merge in the middle of a save is in the file with both its halves", async () => {
  const library = testLibrary();
  const { catalogue } = library;
  await catalogue.loadRecords(Array.from({ length: 5000 }, (_, number) => song(`${number}`)));
  catalogue.touch();
  const saving = catalogue.save();
  const { dataPath } = library.options;
  while (!existsSync(dataPath) || !readdirSync(dataPath).some((name) => name.endsWith(".tmp")))
    await pause(1);
  const [target, source] = ["0", "4999"].map((id) => catalogue.records.get(id) as MusicRecord1500);
  target?.locations.push(...(source?.locations ?? []));
  catalogue.records.delete("4999");
  catalogue.aliases.set("4999", "0");
  catalogue.touchTogether();
  await saving;
  const { aliases, records } = readSaved(library);
  expect([aliases, records.length, records[0].locations.length]).toEqual([{ 4999: "0" }, 4999, 2]);
});

test("a catalogue over its limit isn't written, and the old one stays", async () => {
  const library = testLibrary({ catalogLimitBytes: 2000 });
  const { catalogue } = library;
  await catalogue.loadRecords([song("a")]);
  catalogue.touch();
  await catalogue.save();
  const before = readFileSync(catalogueFile(library));
  await catalogue.loadRecords([song("b", { title: "b".repeat(2000) })]);
  catalogue.touch();
  await expect(catalogue.save()).rejects.toMatchObject({ code: "index_size" });
  expect(readFileSync(catalogueFile(library))).toEqual(before);
  expect(readdirSync(library.options.dataPath).sort()).toEqual(["Einstellungen", NAME]);
});

test("a process that is killed while it saves leaves a whole catalogue and nothing else", async () => {
  const program = join(testFolder(), "save-forever.mjs");
  const entryPoints = [join(import.meta.dirname, "../testing/save-forever.ts")];
  buildSync({ entryPoints, outfile: program, bundle: true, format: "esm", platform: "node" });
  const dataPath = testFolder();
  for (let wait = 0; wait < 60; wait += 12) {
    const child = spawn(process.execPath, [program, dataPath], { stdio: ["ignore", "pipe", "inherit"] });
    const ended = once(child, "close");
    await once(child.stdout, "data");
    await pause(wait);
    child.kill("SIGKILL");
    await ended;
    const library = testLibrary({ dataPath });
    await load(library);
    const records = [...library.catalogue.records.values()];
    expect([records.length, new Set(records.map((record) => record.album)).size]).toEqual([2000, 1]);
    expect(readdirSync(dataPath).sort()).toEqual(["Einstellungen", NAME]);
  }
});

test("no new record or file takes an id that ever meant another", async () => {
  const { catalogue } = testLibrary();
  const id = idFor("primary|a.mp3");
  await catalogue.loadRecords([song(id), song("other")]);
  catalogue.aliases.set(idFor("primary|b.mp3"), "other");
  for (const name of ["a", "b"]) {
    const fresh = catalogue.freshRecordId(`primary|${name}.mp3`);
    expect(fresh).not.toBe(idFor(`primary|${name}.mp3`));
    expect(fresh).toBe(catalogue.freshRecordId(`primary|${name}.mp3`));
  }
  expect(catalogue.freshRecordId("primary|c.mp3")).toBe(idFor("primary|c.mp3"));
});

test("ids are followed through merges, also where they run in a circle", async () => {
  const { catalogue } = testLibrary();
  await catalogue.loadRecords([song("a"), song("b")]);
  catalogue.aliases = new Map([
    ["old", "older"],
    ["older", "a"],
    ["x", "y"],
    ["y", "x"],
  ]);
  expect(["old", "x", "b"].map(catalogue.canonical)).toEqual(["a", "x", "b"]);
  const ids = ["b", "old", 1, "a", "gone", "b"];
  expect(catalogue.queueIds(ids, false)).toEqual(["b", "a"]);
  expect(catalogue.queueIds(ids, true)).toEqual(["b", "a", "a", "b"]);
});

test("the page gets a copy that doesn't tell where folders lie", async () => {
  const { catalogue } = testLibrary();
  await catalogue.loadRecords([song("a")]);
  const record = catalogue.findRecord("a") as MusicRecord1500;
  for (const location of record.locations) location.checkedRoot = "/home/secret";
  const copy = catalogue.expose(record);
  copy.locations.pop();
  expect(JSON.stringify(copy)).not.toContain("secret");
  expect(record.locations).toHaveLength(1);
});
