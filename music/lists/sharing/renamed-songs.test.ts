import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../../host/files/testing/test-folder";
import type { FavouriteStage } from "../../../shared/music";
import { randomCases } from "../../../shared/testing/random-cases";
import { freeFile, keepInStep, put, recordOf, song } from "../../scan/testing/test-library";
import type { SharedFavourite } from "./shared-lists";
import { carryLists, carryMusic, type SharingComputer, startSharing } from "./testing/sharing-computer";
import { createSyncedFolders } from "./testing/synced-folders";

const TITLES = ["Null", "Eins", "Zwei"];
const songs = new Map<string, Buffer>();

function contentOf(title: string): Buffer {
  const content = songs.get(title) ?? song(0.2 + songs.size * 0.1, { title, artist: "Band" });
  songs.set(title, content);
  return content;
}

function start(): Promise<SharingComputer> {
  const folder = testFolder();
  for (const [number, title] of TITLES.entries()) put(folder, `Album/0${number}.mp3`, contentOf(title));
  return startSharing(folder);
}

function rename({ music }: SharingComputer, from: string, to: string): void {
  mkdirSync(join(music, to, ".."), { recursive: true });
  renameSync(join(music, from), join(music, to));
}

/** Lets each file of the album take the next one's name, and the last one that of the first. */
function renumber(computer: SharingComputer): void {
  for (const number of [2, 1, 0]) rename(computer, `Album/0${number}.mp3`, `Album/0${number + 1}.mp3`);
  rename(computer, "Album/03.mp3", "Album/00.mp3");
}

const listFile = ({ music }: SharingComputer) => join(music, "Klangfach-Listen.json");

/** The songs with a heart, as programs find them that know no more than paths. */
function favouritePaths(computer: SharingComputer): string[] {
  const { favorites } = JSON.parse(readFileSync(listFile(computer), "utf8"));
  return favorites.flatMap(({ path, stage }: SharedFavourite) => (stage > 0 ? [path] : []));
}

async function sync(from: SharingComputer, to: SharingComputer): Promise<void> {
  await from.sync.flush();
  carryLists(from, to);
  await to.sync.flush();
}

test.each<[string, (computer: SharingComputer) => Promise<void>]>([
  ["a scan", (computer) => computer.scan()],
  [
    "a look for changes",
    async (computer) => {
      rename(computer, "Album/01.mp3", "Null.mp3");
      await computer.review();
    },
  ],
  [
    "a scan that was cut off before the lists heard of it",
    async (computer) => {
      vi.spyOn(computer.sync, "reapply").mockResolvedValue();
      await computer.scan();
      await computer.restart();
      await computer.scan();
    },
  ],
  [
    "a heart that was taken away and given back before the scan",
    async (computer) => {
      await computer.rate("Null", 0);
      await computer.sync.flush();
      await computer.rate("Null", 2);
      await computer.scan();
    },
  ],
])("songs whose files were renumbered keep their hearts and lists after %s", async (_, find) => {
  const computer = await start();
  await computer.rate("Null", 2);
  await computer.saveList("list", ["Zwei", "Null"]);
  await computer.saveList("album", ["Null", "Eins", "Null"], true);
  await computer.sync.flush();
  renumber(computer);
  await find(computer);
  await computer.sync.flush();
  expect(computer.lists()).toEqual({ Null: 2, list: ["Zwei", "Null"], album: ["Null", "Eins", "Null"] });
});

test("another computer may get the lists before or after it learns of new names", async () => {
  const [one, other] = [await start(), await start()];
  await one.rate("Null", 2);
  await sync(one, other);
  renumber(one);
  await one.scan();
  await one.rate("Eins", 1);
  await one.saveList("list", ["Zwei", "Eins"]);
  await sync(one, other);
  expect(other.lists()).toEqual(one.lists());

  renumber(one);
  await one.scan();
  carryMusic(one, other);
  await other.rate("Null", 0);
  await sync(other, one);
  await other.scan();
  await sync(one, other);
  for (const computer of [one, other]) expect(computer.lists()).toEqual({ Eins: 1, list: ["Zwei", "Eins"] });
});

test("after a folder was renamed the lists name its new paths, and no old one comes back", async () => {
  const [one, other] = [await start(), await start()];
  await one.rate("Null", 1);
  await one.rate("Eins", 2);
  await sync(one, other);
  rename(one, "Album", "Alben/Album");
  await one.review();
  await sync(one, other);
  expect(favouritePaths(one)).toEqual(["Alben/Album/00.mp3", "Alben/Album/01.mp3"]);
  carryMusic(one, other);
  await other.review();
  await other.rate("Null", 0);
  await sync(other, one);
  expect(favouritePaths(one)).toEqual(["Alben/Album/01.mp3"]);
  for (const computer of [one, other]) {
    expect(computer.lists()).toEqual({ Eins: 2 });
    expect(computer.sync.status()).toMatchObject({ pending: 0, unresolved: 0, error: null });
  }
});

test("a recording stays in the lists when the file goes by which others know it", async () => {
  const [one, other] = [await start(), await start()];
  put(join(one.music, ".."), "Album/Besser.mp3", contentOf("Null, besser"));
  carryMusic(one, other);
  for (const computer of [one, other]) await computer.scan();
  const { library } = one;
  const [target, better] = [recordOf(library, "Null"), recordOf(library, "Null, besser")];
  library.merging.absorb(target, better, "acoustic", "");
  library.catalogue.touchTogether();
  await one.rate("Null", 2);
  await one.saveList("list", ["Null", "Zwei"]);
  await sync(one, other);
  rmSync(join(one.music, "Album/00.mp3"));
  carryMusic(one, other);
  for (const computer of [one, other]) await computer.review();
  await sync(one, other);
  expect(other.lists()).toEqual({ "Null, besser": 2, list: ["Null, besser", "Zwei"] });
});

test("a heart reaches the other computers although the program ended before it was noted for them", async () => {
  const [one, other] = [await start(), await start()];
  await one.rate("Zwei", 1);
  await sync(one, other);
  const noted = vi.spyOn(one.sync, "remember").mockReturnValue(new Promise(() => {}));
  void one.rate("Null", 2);
  await expect.poll(() => noted.mock.calls.length).toBe(1);
  await one.restart();
  await sync(one, other);
  expect(other.lists()).toEqual(one.lists());
});

test("a heart goes out with its song's path, for programs that know nothing else", async () => {
  const computer = await start();
  await computer.rate("Null", 2);
  await computer.sync.flush();
  expect(favouritePaths(computer)).toEqual(["Album/00.mp3"]);
});

/** On Windows only OneDrive itself frees the room of a file that stays listed. */
const cloudTest = test.skipIf(process.platform === "win32");

/** A computer on which OneDrive lists the songs, but hasn't downloaded them. It knows them by their files' names. */
function startAway(): Promise<SharingComputer> {
  const folder = testFolder();
  for (const [number, title] of TITLES.entries()) {
    put(folder, `Album/0${number}.mp3`, contentOf(title));
    freeFile(join(folder, `Musik/Album/0${number}.mp3`));
  }
  return startSharing(folder, keepInStep);
}

cloudTest(
  "a computer that has read no song means the right ones, whatever others call them by now",
  async () => {
    const [one, away] = [await start(), await startAway()];
    await one.rate("Zwei", 1);
    await sync(one, away);
    expect(away.lists()).toEqual({ "02": 1 });
    renumber(one);
    await one.scan();
    await away.rate("00", 2);
    await away.saveList("list", ["01", "02"]);
    await sync(one, away);
    expect(away.lists()).toEqual({ "00": 2, "02": 1, list: ["01", "02"] });
    await sync(away, one);
    expect(one.lists()).toEqual({ Null: 2, Zwei: 1, list: ["Eins", "Zwei"] });

    renumber(away);
    await away.scan();
    await sync(one, away);
    expect(away.lists()).toEqual({ "01": 2, "00": 1, list: ["02", "00"] });
  },
);

cloudTest(
  "a song that two computers named after different paths gets one name, and the file comes to rest",
  async () => {
    const [one, other, third] = [await startAway(), await startAway(), await startAway()];
    await one.saveList("list", ["00", "01"]);
    for (const computer of [one, other, third]) {
      rename(computer, "Album", "Neu");
      await computer.scan();
    }
    await other.rate("00", 2);
    await other.scan();
    await sync(one, other);
    await sync(other, one);
    const written = readFileSync(listFile(one), "utf8");
    await sync(one, other);
    await sync(other, third);
    for (const computer of [one, other, third]) {
      expect(computer.lists()).toEqual({ "00": 2, list: ["00", "01"] });
      expect(readFileSync(listFile(computer), "utf8")).toBe(written);
    }
  },
);

cloudTest(
  "a heart that was taken away stays away when the song is read before others hear of it",
  async () => {
    const computer = await startAway();
    await computer.rate("00", 1);
    await computer.sync.flush();
    const late = `${listFile(computer)}-late`;
    renameSync(listFile(computer), late);
    await computer.sync.flush();
    await computer.rate("00", 0);
    put(join(computer.music, ".."), "Album/00.mp3", contentOf("Null"));
    await computer.scan();
    renameSync(late, listFile(computer));
    for (let round = 0; round < 2; round++) await computer.sync.flush();
    expect(computer.lists()).toEqual({});
    expect(favouritePaths(computer)).toEqual([]);
  },
);

cloudTest("a heart goes to no other song that is just as long as one that is missing here", async () => {
  const one = await start();
  const folder = testFolder();
  put(folder, "Anderes/Lied.mp3", Buffer.alloc(contentOf("Null").length));
  freeFile(join(folder, "Musik/Anderes/Lied.mp3"));
  const away = await startSharing(folder, keepInStep);
  await one.rate("Null", 2);
  await sync(one, away);
  expect(away.lists()).toEqual({});
});

test("files that got other names just before the program learned to name songs keep their hearts", async () => {
  const computer = await start();
  await computer.rate("Null", 2);
  await computer.saveList("list", ["Zwei", "Null"]);
  await computer.scan();
  await computer.sync.flush();
  const notes = join(computer.library.options.userDataPath, "one-drive-list-sync.json");
  const isPath = ({ path }: SharedFavourite) => !path.startsWith("klangfach-listen.json/");
  const lists = JSON.parse(readFileSync(listFile(computer), "utf8"));
  lists.favorites = lists.favorites.filter(isPath);
  writeFileSync(listFile(computer), JSON.stringify(lists));
  const { moved, unmet, written, ...earlier } = JSON.parse(readFileSync(notes, "utf8"));
  writeFileSync(notes, JSON.stringify({ ...earlier, mirror: lists, fingerprint: undefined }));

  renumber(computer);
  await computer.restart();
  await computer.scan();
  await computer.sync.flush();
  expect(computer.lists()).toEqual({ Null: 2, list: ["Zwei", "Null"] });
});

/** Gives a heart as programs do that know songs by their paths alone. */
function rateElsewhere(computer: SharingComputer, path: string): void {
  const lists = JSON.parse(readFileSync(listFile(computer), "utf8"));
  lists.favorites.push({ path, stage: 2 });
  writeFileSync(listFile(computer), JSON.stringify({ ...lists, revision: lists.revision + 1 }));
}

test("songs that another program named by their paths are known from then on", async () => {
  const computer = await start();
  await computer.rate("Zwei", 1);
  await computer.sync.flush();
  rateElsewhere(computer, "Album/00.mp3");
  await computer.sync.flush();
  renumber(computer);
  await computer.scan();
  await computer.sync.flush();
  expect(computer.lists()).toEqual({ Null: 2, Zwei: 1 });
  expect(favouritePaths(computer)).toEqual(["Album/00.mp3", "Album/01.mp3"]);
  await computer.rate("Null", 0);
  await computer.sync.flush();
  expect(computer.lists()).toEqual({ Zwei: 1 });
});

test("a path that another program named waits for the next scan when its file was exchanged", async () => {
  const computer = await start();
  await computer.rate("Zwei", 1);
  await computer.sync.flush();
  renumber(computer);
  rateElsewhere(computer, "Album/01.mp3");
  await computer.sync.flush();
  expect(computer.lists()).toEqual({ Zwei: 1 });
  await computer.scan();
  expect(computer.lists()).toEqual({ Null: 2, Zwei: 1 });
});

const anyStep = fc.record({
  what: fc.constantFrom(
    "renumber",
    "rename",
    "music",
    "sync",
    "carry",
    "rate",
    "list",
    "scan",
    "review",
    "restart",
  ),
  at: fc.nat(1),
  song: fc.nat(2),
  stage: fc.nat(2),
});

test("whenever two computers learn of new names and lists, each song keeps what was said of it", async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(anyStep, { minLength: 5, maxLength: 15 }), async (steps) => {
      const computers = [await start(), await start()] as const;
      const [first, second] = computers;
      const folders = createSyncedFolders([first.music, second.music]);
      const expected: Record<string, unknown> = {};
      let folder = "Album";
      for (const { at, song, stage, what } of steps) {
        const computer = computers[at] as SharingComputer;
        // Only the first one renames files, and each song and list has one computer that changes it.
        const title = TITLES[song] as string;
        const owner = computers[song % 2] as SharingComputer;
        if (what === "renumber" && folder === "Album") renumber(first);
        else if (what === "rename") {
          rename(first, folder, folder === "Album" ? "Neu" : "Album");
          folder = folder === "Album" ? "Neu" : "Album";
        } else if (what === "music") carryMusic(first, second);
        else if (what === "sync") await computer.sync.flush();
        else if (what === "carry") folders[at]?.carry();
        else if (what === "rate") {
          await owner.rate(title, stage as FavouriteStage);
          expected[title] = stage || undefined;
        } else if (what === "list") {
          const titles = TITLES.slice(stage).concat(title);
          await computer.saveList(`list-${at}`, titles, true);
          expected[`list-${at}`] = titles;
        } else if (what === "scan") await computer.scan();
        else if (what === "review") await computer.review();
        else await computer.restart();
      }
      carryMusic(first, second);
      for (const computer of computers) await computer.scan();
      for (let round = 0; round < 8; round++) {
        folders[round % 2]?.carry();
        await computers[round % 2]?.sync.flush();
        folders[round % 2]?.carry();
      }
      for (const computer of computers) expect(computer.lists()).toEqual(expected);
    }),
    randomCases(15),
  );
});
