import { mkdirSync, renameSync, rmdirSync, rmSync, statSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { errorCode } from "../../shared/errors";
import type { Library } from "../library";
import { readSong } from "../reading/songs";
import {
  CATALOGUE,
  filesByTitle,
  hideFolder,
  put,
  recordOf,
  scan,
  song,
  startLibrary,
  wave,
} from "./testing/test-library";

/** The files in which a recording is now. */
function filesOf({ catalogue }: Library, id: string): string[] {
  const { locations = [] } = catalogue.findRecord(id) ?? {};
  return locations.filter(({ available }) => available).map(({ relativePath }) => relativePath);
}

linuxTest("a scan finds music with its tags, also after a restart, and then has nothing to do", async () => {
  const folder = testFolder();
  put(folder, "Top.mp3", song(0.3, { title: "Oben", genre: "Hip Hop", language: "ger" }));
  put(folder, "A/B/01.MP3", song(0.4, { title: "Lied", artist: "Band", album: "Platte", date: "1974" }));
  put(folder, "A/B/cover.jpg", "picture");
  put(folder, "A/B/Leer.mp3", "");
  put(folder, "Klangfach-Dubletten Archiv/02.mp3", "set aside");
  put(folder, "$RECYCLE.BIN/S-1-5-21/$R8F3K2A.mp3", "deleted");
  put(folder, "#recycle/A/03.mp3", "deleted on a network drive");
  put(folder, "A/B/._01.MP3", "notes of a Mac");
  symlinkSync(join(folder, "Musik/A"), join(folder, "Musik/Link"));
  const first = await startLibrary(folder);
  const errors = 1;
  expect(await scan(first)).toMatchObject({ running: false, phase: "complete", done: 3, total: 3, errors });
  const genre = first.records.genreForTag("HIP-HOP");
  expect(recordOf(first, "Oben")).toMatchObject({ genres: [genre], languages: ["de"], bitrate: 128_000 });
  expect(recordOf(first, "Lied")).toMatchObject({ artist: "Band", album: "Platte", year: 1974 });
  const files = { Oben: ["Top.mp3"], Leer: ["A/B/Leer.mp3"], Lied: ["A/B/01.MP3"] };
  expect(filesByTitle(first)).toEqual(files);

  const second = await startLibrary(folder);
  expect(filesByTitle(second)).toEqual(files);
  const { ino } = statSync(join(folder, CATALOGUE));
  const { revision } = second.catalogue;
  const read = vi.spyOn(second.readers, "readSongs");
  await scan(second);
  expect([second.catalogue.revision, statSync(join(folder, CATALOGUE)).ino]).toEqual([revision, ino]);
  expect(read).not.toHaveBeenCalled();
  const acousticPass = vi.spyOn(second.extensions, "acousticPass");
  await scan(second, true);
  expect(read.mock.calls.flatMap(([, paths]) => paths)).toHaveLength(3);
  expect(acousticPass).toHaveBeenCalledTimes(1);
  expect(second.catalogue.revision).toBe(revision);
});

test("files that an index told of can be played before they are read", async () => {
  const folder = testFolder();
  const file = song(0.3, { title: "Aus der Datei" });
  put(folder, "a.mp3", file);
  const library = await startLibrary(folder);
  const indexed = { rootId: "primary", source: "prepared-index1990", available: null };
  await library.catalogue.loadRecords([
    {
      id: "found",
      title: "Aus dem Index",
      locations: [{ ...indexed, relativePath: "a.mp3", size: file.length }],
    },
    { id: "gone", title: "Fehlt", locations: [{ ...indexed, relativePath: "b.mp3", size: 9 }] },
  ]);
  const { readSongs } = library.readers;
  const seen: object[] = [];
  vi.spyOn(library.readers, "readSongs").mockImplementation((...request) => {
    seen.push(filesByTitle(library));
    return readSongs(...request);
  });
  expect(await scan(library)).toMatchObject({ phase: "complete", done: 1, total: 1, errors: 0 });
  expect(seen).toEqual([{ "Aus dem Index": ["a.mp3"], Fehlt: ["(b.mp3)"] }]);
  expect(filesOf(library, "found")).toEqual(["a.mp3"]);
});

test("a file with new tags stays its recording; another recording in its place is a new one", async () => {
  const folder = testFolder();
  put(folder, "a.mp3", song(0.3, { title: "Alt", genre: "Rock" }));
  const library = await startLibrary(folder);
  await scan(library);
  const record = recordOf(library, "Alt");
  Object.assign(record, { favourite: true, albumIds: ["lp"] });
  put(folder, "a.mp3", song(0.3, { title: "Neu", genre: "Rock" }));
  await scan(library);
  expect(recordOf(library, "Neu")).toBe(record);

  put(folder, "a.mp3", song(0.5, { title: "Anderes Lied", genre: "Jazz" }));
  await scan(library);
  expect(record).toMatchObject({
    favourite: true,
    albumIds: ["lp"],
    locations: [{ superseded: true, available: false, lastError: "source_replaced" }],
  });
  const other = recordOf(library, "Anderes Lied");
  expect(other).toMatchObject({
    favourite: false,
    albumIds: [],
    genres: [library.records.genreForTag("Jazz")],
    verification: "changed-source-detached",
    locations: [{ relativePath: "a.mp3", superseded: false, available: true, scanned: true }],
  });
  const again = await startLibrary(folder);
  await scan(again);
  expect([...again.catalogue.records.keys()]).toEqual([record.id, other.id]);
});

test("files that exchange their names keep their ratings, also after one was away", async () => {
  const folder = testFolder();
  for (const number of [1, 2, 3]) put(folder, `Kapitel ${number}.wav`, wave(number));
  const library = await startLibrary(folder);
  await scan(library);
  const records = [1, 2, 3].map((number) => recordOf(library, `Kapitel ${number}`));
  for (const record of records) record.favourite = true;
  const files = () => records.map(({ id }) => filesOf(library, id));

  for (const number of [1, 2, 3]) put(folder, `Kapitel ${number}.wav`, wave(number - 1));
  await scan(library);
  expect(files()).toEqual([["Kapitel 2.wav"], ["Kapitel 3.wav"], []]);
  put(folder, "Kapitel 4.wav", wave(3));
  await scan(library);
  expect(files()).toEqual([["Kapitel 2.wav"], ["Kapitel 3.wav"], ["Kapitel 4.wav"]]);
  expect(records.map(({ id }) => library.catalogue.findRecord(id)?.favourite)).toEqual([true, true, true]);
});

test("a folder that can't be read keeps the files below it, and no others", async () => {
  const folder = testFolder();
  const names = ["a", "Pop/b", "Pop/Rock/c", "Popmusik/d"];
  for (const [number, name] of names.entries()) put(folder, `${name}.wav`, wave(number));
  const library = await startLibrary(folder);
  await scan(library);
  const all = { a: ["a.wav"], b: ["Pop/b.wav"], c: ["Pop/Rock/c.wav"], d: ["Popmusik/d.wav"] };
  for (const name of names) if (name !== "Pop/b") rmSync(join(folder, `Musik/${name}.wav`));
  const hidden = hideFolder(library, "Pop");
  expect(await scan(library)).toMatchObject({ phase: "complete", errors: 1, offlineRoots: ["primary"] });
  expect(filesByTitle(library)).toEqual({ ...all, a: ["(a.wav)"], d: ["(Popmusik/d.wav)"] });
  hidden.mockRestore();

  const music = join(folder, "Musik");
  renameSync(music, `${music}-away`);
  expect(await scan(library)).toMatchObject({ errors: 1, offlineRoots: ["primary"] });
  expect(filesByTitle(library)).toMatchObject({ b: ["Pop/b.wav"], c: ["Pop/Rock/c.wav"] });
  renameSync(`${music}-away`, music);
  await scan(library);
  expect(filesByTitle(library)).toMatchObject({ b: ["Pop/b.wav"], c: ["(Pop/Rock/c.wav)"] });
  for (const [number, name] of names.entries()) put(folder, `${name}.wav`, wave(number));
  await scan(library);
  expect(filesByTitle(library)).toEqual(all);
});

test("a source is away when its folder is gone or empty, or another disk has its letter", async () => {
  const folder = testFolder();
  put(folder, "a.wav", wave(1));
  const library = await startLibrary(folder);
  await scan(library);
  expect(library.progress.awayRoots).toBeUndefined();
  const away = { offlineRoots: ["primary"], awayRoots: ["primary"] };
  const music = join(folder, "Musik");
  renameSync(music, `${music}-away`);
  expect(await scan(library)).toMatchObject(away);
  mkdirSync(music);
  expect(await scan(library)).toMatchObject(away);
  rmdirSync(music);
  renameSync(`${music}-away`, music);
  expect((await scan(library)).awayRoots).toBeUndefined();
  library.device.rootIdentities.set("primary", { volumeId: "another", relative: "Musik" });
  expect(await scan(library)).toMatchObject(away);
  expect(filesByTitle(library)).toEqual({ a: ["a.wav"] });
});

test("a folder that goes away while it is scanned keeps its files", async () => {
  const folder = testFolder();
  for (let number = 1; number < 4; number++) put(folder, `${number}.wav`, wave(number));
  const library = await startLibrary(folder);
  await scan(library);
  const music = join(folder, "Musik");
  const { readSongs } = library.readers;
  vi.spyOn(library.readers, "readSongs").mockImplementationOnce(async (...files) => {
    renameSync(music, `${music}-away`);
    return readSongs(...files);
  });
  expect(await scan(library, true)).toMatchObject({ errors: 1, offlineRoots: ["primary"], done: 0 });
  expect(filesByTitle(library)).toEqual({ 1: ["1.wav"], 2: ["2.wav"], 3: ["3.wav"] });
});

test("a file that changes while it is read keeps its earlier data", async () => {
  const folder = testFolder();
  put(folder, "a.wav", wave(1));
  const library = await startLibrary(folder);
  await scan(library);
  const [before] = structuredClone(recordOf(library, "a").locations);
  put(folder, "a.wav", wave(2));
  vi.spyOn(library.readers, "readSongs").mockImplementation(async (root) => [
    await readSong(root, "a.wav", () => put(folder, "a.wav", Buffer.concat([wave(3), wave(3)]))),
  ]);
  expect(await scan(library)).toMatchObject({ phase: "complete", errors: 1 });
  expect(recordOf(library, "a").locations).toEqual([{ ...before, lastError: "EMUSIC_CHANGED" }]);
});

test("only one scan runs, and a cancelled one marks nothing as gone", async () => {
  const folder = testFolder();
  for (let number = 1; number < 9; number++) put(folder, `${number}.wav`, wave(number));
  const library = await startLibrary(folder);
  await scan(library);
  rmSync(join(folder, "Musik/1.wav"));
  const { jobId } = await library.scan.startScan(false);
  expect(await library.scan.startScan(true)).toEqual({ jobId, alreadyRunning: true });
  library.job?.controller.abort();
  await library.job?.ended;
  expect(library.progress).toMatchObject({ running: false, phase: "cancelled", jobId });
  expect(filesByTitle(library)).toMatchObject({ 1: ["1.wav"] });
  // Whoever changes the folders while a scan runs wants the new ones looked through.
  await library.scan.startScan(false);
  library.job?.controller.abort();
  expect(await library.scan.startScan(false)).not.toHaveProperty("alreadyRunning");
  await library.job?.ended;
  library.closed = true;
  expect(await library.scan.startScan(false).catch(errorCode)).toBe("closed");
  const trashing = await startLibrary(folder, () => ({ isTrashing: true }));
  expect(await trashing.scan.startScan(false).catch(errorCode)).toBe("onedrive_file_busy");
});

test("a catalogue that can't be saved ends the scan as failed", async () => {
  const folder = testFolder();
  put(folder, "a.wav", wave(1));
  const library = await startLibrary(folder);
  mkdirSync(join(folder, CATALOGUE, "blocked"), { recursive: true });
  expect(await scan(library)).toMatchObject({ running: false, phase: "failed", errors: 1 });
  expect(library.job).toBeUndefined();
  rmSync(join(folder, CATALOGUE), { recursive: true });
  expect(await scan(library)).toMatchObject({ phase: "complete" });
  expect(filesByTitle(await startLibrary(folder))).toEqual({ a: ["a.wav"] });
});
