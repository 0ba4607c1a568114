import { copyFileSync, renameSync, rmSync, statSync, truncateSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import type { Library } from "../library";
import {
  filesByTitle,
  freeFile,
  keepInStep,
  put,
  recordOf,
  scan,
  song,
  startLibrary,
} from "./testing/test-library";

/** On Windows only OneDrive itself frees the room of a file that stays listed. */
const cloudTest = test.skipIf(process.platform === "win32");

cloudTest(
  "no scan downloads what OneDrive has not downloaded yet, and each file is read once it has come",
  async () => {
    const folder = testFolder();
    const fileOf = (name: string) => join(folder, "Musik", name);
    const free = (name: string) => freeFile(fileOf(name));
    const content = song(0.4, { title: "Ferne", artist: "Band" });
    put(folder, "here.mp3", song(0.3, { title: "Hier" }));
    utimesSync(fileOf("here.mp3"), 1e9, 1e9);
    put(folder, "away.mp3", content);
    free("away.mp3");

    const library = await startLibrary(folder);
    keepInStep(library);
    const read = vi.spyOn(library.readers, "readSongs");
    const readFiles = () => read.mock.calls.splice(0).flatMap(([, paths]) => paths);
    expect(await scan(library)).toMatchObject({ phase: "complete", done: 2, total: 2, errors: 0 });
    expect(filesByTitle(library)).toEqual({ Hier: ["here.mp3"], away: ["away.mp3"] });

    free("here.mp3");
    put(folder, "later.mp3", content);
    free("later.mp3");
    const { scanId = "" } = await library.review.startPreview100();
    await library.job?.ended;
    const found = await library.review.actions.confirmScanFindings({ scanId, all: true });
    expect(found).toMatchObject({ accepted: 1, remaining: 0 });
    const { revision } = library.catalogue;
    await scan(library, true);
    expect(library.catalogue.revision).toBe(revision);
    expect(readFiles()).toEqual(["here.mp3"]);
    expect(recordOf(library, "Hier")).toMatchObject({ bitrate: 128_000 });
    expect(recordOf(library, "later").locations).toMatchObject([{ available: true, size: content.length }]);

    put(folder, "away.mp3", content);
    await scan(library);
    expect(readFiles()).toEqual(["away.mp3"]);
    expect(recordOf(library, "Ferne")).toMatchObject({ artist: "Band" });
  },
);

/** A library that has read none of its three songs. The second one is a favourite. */
async function startUnread() {
  const folder = testFolder();
  const fileOf = (name: string) => join(folder, "Musik", `${name}.mp3`);
  const contents = ["Null", "Eins", "Zwei"].map((title, number) => song(0.3 + number / 10, { title }));
  for (const [number, content] of contents.entries()) {
    put(folder, `0${number}.mp3`, content);
    utimesSync(fileOf(`0${number}`), 1e9 + number, 1e9 + number);
    freeFile(fileOf(`0${number}`));
  }
  const library = await startLibrary(folder);
  keepInStep(library);
  await scan(library);
  recordOf(library, "01").favourite = true;
  return {
    library,
    fileOf,
    rename: (from: string, to: string) => renameSync(fileOf(from), fileOf(to)),
    /** Brings the content of a file that has this name now. */
    download(name: string, number: number) {
      put(folder, `${name}.mp3`, contents[number] ?? "");
      utimesSync(fileOf(name), 1e9 + number, 1e9 + number);
    },
    favourites: () =>
      [...library.catalogue.records.values()].flatMap(({ favourite, title }) => (favourite ? title : [])),
  };
}

cloudTest(
  "songs that are renamed elsewhere before anybody has read them here keep their ratings",
  async () => {
    const { download, favourites, library, rename } = await startUnread();
    for (const number of [2, 1, 0]) rename(`0${number}`, `0${number + 1}`);
    await scan(library);
    expect(favourites()).toEqual(["02"]);

    rename("02", "neu");
    const { scanId } = await library.review.startPreview100();
    await library.job?.ended;
    await library.review.actions.confirmScanFindings({ scanId, all: true });
    expect(favourites()).toEqual(["neu"]);

    rename("neu", "alt");
    download("alt", 1);
    await scan(library);
    expect(favourites()).toEqual(["Eins"]);
    expect(filesByTitle(library)).toMatchObject({ Eins: expect.arrayContaining(["alt.mp3"]) });
  },
);

cloudTest("a song that is retagged elsewhere keeps its ratings beside a copy of what it was", async () => {
  const { favourites, fileOf, library } = await startUnread();
  copyFileSync(fileOf("01"), fileOf("Kopie"));
  utimesSync(fileOf("Kopie"), 1e9 + 1, 1e9 + 1);
  freeFile(fileOf("Kopie"));
  await scan(library);
  truncateSync(fileOf("01"), statSync(fileOf("01")).size + 100);
  await scan(library);
  expect(favourites()).toEqual(["01"]);
  expect(filesByTitle(library)).toMatchObject({ "01": expect.arrayContaining(["01.mp3"]) });
});

/** Beside the music folder many people have another one that is never there. */
function missFolder({ sources }: Library): void {
  const [music, ...others] = sources.roots();
  if (!music) throw new Error("No music folder");
  const away = { ...music, id: "fallback" as const, path: `${music.path} (away)` };
  vi.spyOn(sources, "roots").mockReturnValue([music, away, ...others]);
}

/** A talking book whose parts are equally long and old, and a playlist of them. The second one is a favourite. */
async function startBook(parts: readonly string[]) {
  const folder = testFolder();
  const fileOf = (path: string) => join(folder, "Musik", path);
  for (const part of parts) {
    put(folder, `Buch/${part}.mp3`, Buffer.alloc(5000));
    utimesSync(fileOf(`Buch/${part}.mp3`), 1e9, 1e9);
    freeFile(fileOf(`Buch/${part}.mp3`));
  }
  const start = async () => {
    const started = await startLibrary(folder);
    keepInStep(started);
    missFolder(started);
    return started;
  };
  const library = await start();
  await scan(library);
  const recordIds = [...library.catalogue.records.keys()];
  await library.lists.actions.playlist({ operation: "save", name: "Buch", recordIds });
  await library.lists.actions.update({ id: recordOf(library, "02").id, favouriteStage110: 1 });
  return { library, start, fileOf };
}

/** Where the files of the playlist are, as far as they are there; that of a favourite with a star. */
function listedFiles({ catalogue }: Library): string[] {
  return (catalogue.playlists[0]?.recordIds ?? []).flatMap((id) => {
    const { favourite, locations } = catalogue.records.get(id) ?? { locations: [] };
    const file = locations.find(({ available }) => available);
    return file ? `${file.relativePath}${favourite ? "*" : ""}` : [];
  });
}

cloudTest.each<
  [what: string, parts: string[], change: (fileOf: (path: string) => string) => void, files: string[]]
>([
  [
    "its folder gets another name",
    ["01", "02", "03"],
    (fileOf) => renameSync(fileOf("Buch"), fileOf("Neu")),
    ["Neu/01.mp3", "Neu/02.mp3*", "Neu/03.mp3"],
  ],
  ["one of two is deleted", ["01", "02"], (fileOf) => rmSync(fileOf("Buch/02.mp3")), ["Buch/01.mp3"]],
  [
    "one gets a title",
    ["01", "02", "03", "04"],
    (fileOf) => renameSync(fileOf("Buch/02.mp3"), fileOf("Buch/Vorwort.mp3")),
    ["Buch/01.mp3", "Buch/Vorwort.mp3*", "Buch/03.mp3", "Buch/04.mp3"],
  ],
])("the parts of a talking book keep what was made of them: %s", async (_, parts, change, files) => {
  const { fileOf, library } = await startBook(parts);
  change(fileOf);
  await scan(library);
  expect(listedFiles(library)).toEqual(files);
});

cloudTest.each([
  ["", "Neu"],
  [", also after it got one more name", "Neuer"],
])("a new file may be one of those that a later scan misses%s", async (_, last) => {
  const { fileOf, library, start } = await startBook(["01", "02", "03"]);
  renameSync(fileOf("Buch"), fileOf("Neu"));
  const { listFolders } = library.readers;
  vi.spyOn(library.readers, "listFolders").mockImplementation(async (...call) => {
    const contents = await listFolders(...call);
    return { ...contents, unread: [...contents.unread, "Buch"] };
  });
  await scan(library);
  if (last !== "Neu") renameSync(fileOf("Neu"), fileOf(last));
  const later = await start();
  await scan(later);
  expect(listedFiles(later)).toEqual([`${last}/01.mp3`, `${last}/02.mp3*`, `${last}/03.mp3`]);
});
