import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { errorMessage } from "../../shared/errors";
import type { MusicRecord1500 } from "../../shared/music";
import { createFileRecords } from "../scan/file-records";
import { createStartUp } from "../start-up";
import { testLibrary } from "../testing/library";
import { loadPrivateMusic6800 } from "./load-package";
import { DIRECTORY, installPrivateMusic6800 } from "./package";
import { COVER, INDEX, makePackage, type Parts, row, UNUSED } from "./testing/make-package";

test("a package is installed whole or not at all, and never replaced", async () => {
  const [first, second] = [makePackage(), makePackage({ rows: [row(3)] })];
  const dataPath = testFolder({ "keep.json": "{}" });
  const wrong = "Die Prüfsumme des privaten Musikindex stimmt nicht.";
  await expect(installPrivateMusic6800(first.folder, dataPath, second.hash)).rejects.toThrow(wrong);
  const longer = makePackage({ changed: { [`covers/${COVER}`]: "cover!" } });
  await expect(installPrivateMusic6800(longer.folder, dataPath, longer.hash)).rejects.toThrow("beschädigt");
  expect(readdirSync(dataPath)).toEqual(["keep.json"]);

  for (const _time of ["first", "again"]) await installPrivateMusic6800(first.folder, dataPath, first.hash);
  await expect(installPrivateMusic6800(second.folder, dataPath, second.hash)).rejects.toThrow(wrong);
  expect(readdirSync(dataPath).sort()).toEqual([DIRECTORY, "keep.json"]);
  expect(await loadPrivateMusic6800(dataPath)).toMatchObject({ hash: first.hash });
});

test("what a package must not be is refused by name", async () => {
  const file = { bytes: 1, sha256: "" };
  const many = Array.from({ length: 2047 }, (_, number) => [`${number}`, file]);
  const same = row(2, { source: { relativePath: "pop/1.MP3", bytes: 1001 } });
  const cases: [Parts, string][] = [
    [{ manifest: { records: 0 } }, "unbekanntes Datenformat"],
    [{ manifest: { files: { [INDEX]: file } } }, "unbekanntes Datenformat"],
    [
      { manifest: { files: { "covers.json": file, [INDEX]: file, ...Object.fromEntries(many) } } },
      "Zu viele",
    ],
    [
      { manifest: { files: { "../x.jpg": file, "covers.json": file, [INDEX]: file } } },
      "Ungültiger Dateiname",
    ],
    [{ changed: { "covers.json": "[]" } }, "beschädigt"],
    [{ rows: [row(1), same] }, "doppelt enthalten"],
    [{ manifest: { records: 3 } }, "Die Titelzahl"],
  ];
  for (const [parts, message] of cases) {
    const { folder } = makePackage(parts);
    expect(await loadPrivateMusic6800(dirname(folder)).catch(errorMessage)).toContain(message);
  }
  expect(await loadPrivateMusic6800(testFolder())).toBeUndefined();
});

test("covers come from the package itself or from known archives", async () => {
  const { folder } = makePackage({
    covers: {
      own: { url: "https://i.discogs.com/a.jpg", file: COVER },
      outside: { url: "https://I.DISCOGS.com/a.jpg", file: `${"e".repeat(64)}.jpg` },
      query: { url: "https://i.discogs.com/a.jpg?x=1" },
      port: { url: "https://i.discogs.com:8443/a.jpg" },
      plain: { url: "http://i.discogs.com/a.jpg" },
      stranger: { url: "https://example.com/a.jpg" },
      none: null,
    },
  });
  const music = await loadPrivateMusic6800(dirname(folder));
  expect(Object.fromEntries(music?.artwork ?? [])).toEqual({
    own: `app://klangfach/kf-cover6800/${COVER}`,
    outside: "https://i.discogs.com/a.jpg",
  });
  expect(readFileSync(music?.imageFile(COVER) ?? "", "utf8")).toBe("cover");
  expect([UNUSED, "../covers.json"].map((name) => music?.imageFile(name))).toEqual([undefined, undefined]);
});

test("a package fills what the catalogue lacks and leaves what the user set, or becomes the first catalogue", async () => {
  const { folder } = makePackage({ covers: { wellen: { file: COVER } } });
  const dataPath = dirname(folder);
  async function start(): Promise<MusicRecord1500[]> {
    const library = testLibrary({ dataPath, personalHome6800: true }, { records: createFileRecords });
    createStartUp(library).begin();
    await library.ready;
    library.schedule.stopProbing();
    return [...library.catalogue.records.values()];
  }

  const filled = {
    album: "Wellen",
    year: 1990,
    genres: [expect.stringMatching(/^tag-/)],
    languages: ["de"],
    languageAssignment: { source: "Datei-Tag" },
    artwork6800: { url: `app://klangfach/kf-cover6800/${COVER}`, album: "Wellen (LP)", suggested: true },
  };
  const places = [{ rootId: "primary" }, { rootId: "fallback" }];
  const [made] = await start();
  expect(made).toMatchObject({
    ...filled,
    id: `idx6800-${"1".repeat(64)}`,
    title: "Title 1",
    locations: places,
  });

  const song = (number: number, fields: object) => ({
    id: `${number}`,
    title: "Own title",
    locations: [{ id: `file ${number}`, relativePath: `pop/${number}.mp3`, size: 1000 + number }],
    ...fields,
  });
  const own = { genres: ["unknown"], userGenres: true, languages: ["en"], album: "Own album" };
  writeFileSync(join(dataPath, "music-library-1500.json"), JSON.stringify([song(1, {}), song(2, own)]));
  const [known, edited] = await start();
  expect(known).toMatchObject({ ...filled, title: "Own title", artist: "Mira Tal" });
  expect(edited).toMatchObject(own);
});
