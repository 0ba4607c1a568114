import { appendFileSync, chmodSync, existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterEach, expect, test, vi } from "vitest";
import { makeSound } from "../audio/testing/sounds";
import { testFolder } from "../host/files/testing/test-folder";
import { CodedError, errorCode } from "../shared/errors";
import type { MusicAction, MusicAnswer, MusicArguments, TrackFileInspection3100 } from "../shared/music";
import { createMusicLibrary1500 } from "./create-library";

const recycled: string[] = [];
let hasBin = true;
let pickIndex = async (): Promise<undefined> => undefined;

afterEach(() => {
  vi.useRealTimers();
  recycled.length = 0;
  hasBin = true;
});

/** A library with a plain music folder and one that OneDrive keeps in step. */
async function openLibrary() {
  const song = (title: string, seconds: number) =>
    makeSound("a.mp3", seconds, "-b:a", "128k", "-metadata", `title=${title}`);
  const folder = testFolder({
    "Musik/a.mp3": song("Lokal", 1),
    "OneDrive/Klangfach/b.mp3": song("Wolke", 2),
  });
  const synced = join(folder, "OneDrive/Klangfach");
  const roots = { primaryRoot: join(folder, "Musik"), additionalRoot: synced };
  const userDataPath = join(folder, "Daten/Einstellungen");
  mkdirSync(userDataPath, { recursive: true });
  writeFileSync(
    join(userDataPath, "music-device-1500.json"),
    JSON.stringify({ ...roots, approvedRoots: Object.values(roots), autoScan: false }),
  );
  const library = createMusicLibrary1500({
    dataPath: join(folder, "Daten"),
    userDataPath,
    sourceDiscovery1980: {
      load: async () => {},
      kind: (path) => (path === synced ? "onedrive" : "local"),
      oneDriveRoots: () => [join(folder, "OneDrive")],
      validOneDriveRoot: (path) => path === synced,
      accountFor: () => null,
      candidates: () => [],
    },
    pickIndex1990: () => pickIndex(),
    async recycleOneDriveFile(file) {
      if (!hasBin) throw new CodedError("no_bin", "This drive has no recycle bin");
      recycled.push(file);
      rmSync(file);
    },
  });
  const ask = <Action extends MusicAction>(action: Action, fields: MusicArguments<Action>) =>
    library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
  async function scan(): Promise<void> {
    await ask("scan", {});
    while ((await ask("status", { light1970: true })).progress.running) await pause(5);
  }
  async function inspect(q: string) {
    const [{ id = "", locations = [] } = {}] = (await ask("query", { q })).records;
    const file = { id, locationId: locations[0]?.id ?? "" };
    const answer = await ask("trackFile3100", { operation: "inspect", ...file });
    return { ...file, ...(answer as TrackFileInspection3100) };
  }
  const trash = ({ fileId, id, locationId, tag }: Awaited<ReturnType<typeof inspect>>) =>
    ask("trackFile3100", { operation: "trash", id, locationId, fileId, tag, confirmed: true }).catch(
      errorCode,
    );
  await scan();
  return { ...library, ask, scan, inspect, trash, file: join(synced, "b.mp3") };
}

test("a synced file goes to the recycle bin only as it was confirmed, and leaves the catalogue", async () => {
  const library = await openLibrary();
  const local = await library.inspect("lokal");
  expect(local).toMatchObject({ bitrate: 128_000, canTrash: false, tag: "" });
  expect(await library.trash(local)).toBe("onedrive_file_changed");

  const first = await library.inspect("wolke");
  expect(first).toMatchObject({ bitrate: 128_000, canTrash: true, fileId: first.locationId });
  const { fileId, id, locationId, tag } = first;
  const unconfirmed = { operation: "trash", id, locationId, fileId, tag } as MusicArguments<"trackFile3100">;
  expect(await library.ask("trackFile3100", unconfirmed).catch(errorCode)).toBe("invalid");
  appendFileSync(library.file, "more");
  expect(await library.trash(first)).toBe("onedrive_file_changed");
  expect(await library.inspect("wolke")).toMatchObject({ canTrash: false, tag: "" });

  await library.scan();
  const late = await library.inspect("wolke");
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 120_000 });
  expect(await library.trash(late)).toBe("onedrive_file_changed");
  vi.useRealTimers();

  const other = await library.inspect("wolke");
  const switchOff = { sourceEnabled3000: { additional: false } };
  await library.ask("configure", { settings: switchOff });
  await library.ask("configure", { settings: { sourceEnabled3000: { additional: true } } });
  expect(await library.trash(other)).toBe("onedrive_file_changed");
  expect([recycled, existsSync(library.file)]).toEqual([[], true]);

  const last = await library.inspect("wolke");
  expect(await library.trash(last)).toEqual({ trashed: true });
  expect(recycled).toEqual([library.file]);
  expect((await library.ask("query", {})).records.map(({ title }) => title)).toEqual(["Lokal"]);
  expect(await library.trash(last)).toBe("onedrive_file_changed");
  await library.close();
});

test("what was said of a song outlasts the deletion of one of its two files", async () => {
  const library = await openLibrary();
  for (const title of ["Album", "Auswahl"]) {
    const sound = makeSound("a.flac", 1, "-metadata", `title=${title}`);
    writeFileSync(join(library.file, "..", `${title}.flac`), sound);
  }
  await library.scan();
  const chosen = await library.inspect("auswahl");
  await library.ask("update", { id: chosen.id, favouriteStage110: 2 });
  expect(await library.trash(chosen)).toEqual({ trashed: true });
  const { records } = await library.ask("query", { q: "album" });
  expect(records).toMatchObject([{ title: "Album", topFavourite110: true }]);
  await library.close();
});

test("a file for which there is no bin stays, and goes when there is one", async () => {
  const library = await openLibrary();
  hasBin = false;
  expect(await library.trash(await library.inspect("wolke"))).toBe("no_bin");
  expect((await library.ask("query", {})).total).toBe(2);
  hasBin = true;
  expect(await library.trash(await library.inspect("wolke"))).toEqual({ trashed: true });
  await library.close();
});

test("a file that may only be read, and one while the library is being worked on, stay", async () => {
  const library = await openLibrary();
  const before = await library.inspect("wolke");
  await library.ask("scan", { preview: true });
  expect(await library.trash(before)).toBe("onedrive_file_busy");
  while ((await library.ask("status", { light1970: true })).progress.running) await pause(5);
  const file = await library.inspect("wolke");
  pickIndex = async () => void expect(await library.trash(file)).toBe("onedrive_file_busy");
  expect(await library.ask("importIndex1990", {})).toEqual({ cancelled: true });
  chmodSync(library.file, 0o444);
  expect(await library.inspect("wolke")).toMatchObject({ canTrash: false, tag: "" });
  expect(recycled).toEqual([]);
  await library.close();
});
