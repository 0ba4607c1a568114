import { existsSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { inventory } from "../files/proven-copy";
import { sha256Hex } from "../files/sha256";
import { testFolder } from "../files/testing/test-folder";
import { coverIndex } from "./cover-index";
import { openLocalData } from "./data-folder";
import { prepareDirectData } from "./prepare-data";

const DATA_ID = "0a1b2c3d-0000-4000-8000-00000000000f";
const COVER_URL = "https://i.discogs.com/a.jpg";
const COVER_KEY = sha256Hex(COVER_URL);
const COVER = { url: COVER_URL, sha256: "a".repeat(64), mime: "image/jpeg" };

function readJson(...path: string[]): unknown {
  return JSON.parse(readFileSync(join(...path), "utf8"));
}

test("a first installation gets an empty data folder that opens", () => {
  const stage = testFolder();
  const folders = prepareDirectData({ target: "/anywhere", stage });
  expect(readdirSync(folders.dataPath).sort()).toEqual(["Datenstand.json", "Einstellungen", "Profil"]);
  const marker = readFileSync(join(folders.dataPath, "Datenstand.json"), "utf8");
  expect(marker).toBe(
    `{"format":"DIZ-PORTABLE-DATA-1","dataId":"${openLocalData(stage).dataId}","profile":"Profil","layout":2}\n`,
  );
  expect(() => prepareDirectData({ target: "/anywhere", stage })).toThrow("EEXIST");
});

test("earlier data is taken over, the source before the old profile, and both stay as they are", () => {
  const target = "/programs/Klangfach";
  const source = testFolder({
    "Datenstand.json": JSON.stringify({ format: "DIZ-PORTABLE-DATA-1", dataId: DATA_ID, profile: "Profil" }),
    "music-library-1500.json": JSON.stringify({ tracks: ["a"], playlists: ["mine"] }),
    "music-history-1601.json": "[]",
    "music-wishes-120.json": "source",
    "Profil/IndexedDB/1": "source",
    "Einstellungen/kf-cloud-v1.json": "source",
    "Einstellungen/unknown.json": "{}",
    "Einstellungen/music-device-1500.json": JSON.stringify({
      primaryRoot: `${target}/Musik`,
      fallbackRoot: "/elsewhere",
      portableRoots: { fallbackRoot: "stale" },
    }),
    "Einstellungen/one-drive-list-sync.json": JSON.stringify({
      pending: { playlists: ["a"], ratings: [1] },
      localOnlyPlaylists: ["b"],
    }),
  });
  const legacyProfile = testFolder({
    "IndexedDB/1": "profile",
    "Local Storage/1": "profile",
    "music-wishes-120.json": "profile",
    "kf-update-1200.json": "profile",
    "kf-cloud-v1.json": "profile",
    "kf-discogs-v1.json": JSON.stringify({ covers: { [COVER_KEY]: { ...COVER, extra: 1 } } }),
    "Complete-Audio-1970/song": "song",
  });
  const before = [inventory(source), inventory(legacyProfile)];

  const stage = testFolder();
  const { dataPath, userDataPath } = prepareDirectData({ source, legacyProfile, target, stage });

  expect(openLocalData(stage).dataId).toBe(DATA_ID);
  expect([...inventory(dataPath).keys()]).toEqual([
    "Datenstand.json",
    "Einstellungen/Complete-Audio-1970/song",
    "Einstellungen/kf-cloud-v1.json",
    "Einstellungen/kf-discogs-v1.json",
    "Einstellungen/music-device-1500.json",
    "Einstellungen/one-drive-list-sync.json",
    "Profil/IndexedDB/1",
    "Profil/Local Storage/1",
    "kf-discogs-cache-v1.json",
    "kf-update-1200.json",
    "music-library-1500.json",
    "music-wishes-120.json",
  ]);
  for (const kept of ["Profil/IndexedDB/1", "music-wishes-120.json", "Einstellungen/kf-cloud-v1.json"]) {
    expect(readFileSync(join(dataPath, kept), "utf8")).toBe("source");
  }
  expect(readFileSync(join(dataPath, "music-library-1500.json"), "utf8")).toBe(
    '{"tracks":["a"],"playlists":[]}\n',
  );
  expect(readJson(userDataPath, "music-device-1500.json")).toMatchObject({
    portableRoots: { primaryRoot: "Musik" },
  });
  expect(readJson(userDataPath, "one-drive-list-sync.json")).toEqual({
    pending: { playlists: [], ratings: [1] },
    localOnlyPlaylists: [],
  });
  expect(readJson(dataPath, "kf-discogs-cache-v1.json")).toEqual({
    format: "DIZ-PORTABLE-COVERS-1",
    version: 1,
    covers: { [COVER_KEY]: COVER },
  });
  expect([inventory(source), inventory(legacyProfile)]).toEqual(before);
});

test("a source without a valid marker ends the preparation before the new folder counts", () => {
  const source = testFolder({ "Datenstand.json": "{}" });
  mkdirSync(join(source, "Einstellungen"));
  const stage = testFolder();
  expect(() => prepareDirectData({ source, target: stage, stage })).toThrow("nicht eindeutig");
  expect(existsSync(join(stage, "Daten", "Datenstand.json"))).toBe(false);
});

test("one wrong cover refuses the whole old cover list", () => {
  const wrong: Record<string, unknown>[] = [
    { ["b".repeat(64)]: COVER },
    { [COVER_KEY]: { ...COVER, mime: "image/gif" } },
    { [COVER_KEY]: { ...COVER, sha256: "A".repeat(64) } },
    { [COVER_KEY]: null },
  ];
  for (const url of ["http://i.discogs.com/a.jpg", "https://i.discogs.com:8443/a", "https://example.org/a"]) {
    wrong.push({ [sha256Hex(url)]: { ...COVER, url } });
  }
  for (const covers of wrong) {
    expect(() => coverIndex({ covers })).toThrow("Ein vorhandener Coververweis ist ungültig.");
  }
  const many = Object.fromEntries(Array.from({ length: 5001 }, (_, index) => [index, COVER]));
  for (const covers of [many, [], undefined]) {
    expect(() => coverIndex({ covers })).toThrow("Das vorhandene Coververzeichnis ist ungültig.");
  }
});
