/*
 * Moves real files into a trash below a fresh temporary home and reads the outcome from the disk:
 * the item under `files`, its note under `info`. The empty environment keeps the machine's own
 * `XDG_DATA_HOME` out of it. What a test leaves outside that home is listed in `foreign` and
 * removed with it afterwards.
 */
import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { moveToTrash } from "./trash";

let home: string;
const foreign: string[] = [];

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "trash-"));
});
afterEach(() => {
  // `splice(0)` empties the list while handing it over, so no later test removes the same paths
  // again.
  for (const folder of [home, ...foreign.splice(0)]) rmSync(folder, { recursive: true, force: true });
});

test("keeps files of one name apart, with the place and time that bring each back", async () => {
  const trash = join(home, ".local/share/Trash");
  for (const folder of ["one", "zwei & drei%"]) {
    mkdirSync(join(home, folder));
    // The content is the folder's name, which tells later which of the two files got the number.
    writeFileSync(join(home, folder, "Blaue Stunde.flac"), folder);
    await moveToTrash(join(home, folder, "Blaue Stunde.flac"), { home, environment: {} });
  }
  expect(readdirSync(join(trash, "files")).sort()).toEqual(["Blaue Stunde.2.flac", "Blaue Stunde.flac"]);
  expect(readFileSync(join(trash, "files", "Blaue Stunde.2.flac"), "utf8")).toBe("zwei & drei%");
  const note = readFileSync(join(trash, "info", "Blaue Stunde.2.flac.trashinfo"), "utf8");
  expect(note).toMatch(/^\[Trash Info\]\nPath=\/.+\nDeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\n$/);
  // Each part of the path is encoded by itself: the slashes stay, while blank, `&` and `%` become
  // `%20`, `%26` and `%25`.
  expect(note).toContain("/zwei%20%26%20drei%25/Blaue%20Stunde.flac\n");
  expect(readdirSync(join(home, "one"))).toEqual([]);
});

test("moves a link and leaves what it points to; a missing file is an error that leaves no note", async () => {
  writeFileSync(join(home, "song.mp3"), "music");
  symlinkSync(join(home, "song.mp3"), join(home, "link.mp3"));
  await moveToTrash(join(home, "link.mp3"), { home, environment: {} });
  expect(readFileSync(join(home, "song.mp3"), "utf8")).toBe("music");
  // The missing file is noticed before a name is reserved, hence no note for it.
  await expect(moveToTrash(join(home, "gone.mp3"), { home, environment: {} })).rejects.toThrow("ENOENT");
  expect(readdirSync(join(home, ".local/share/Trash/info"))).toEqual(["link.mp3.trashinfo"]);
});

const otherVolume = "/dev/shm";
const hasOtherVolume = lstatSync(otherVolume, { throwIfNoEntry: false })?.dev !== lstatSync(tmpdir()).dev;

test.runIf(hasOtherVolume)("a file of another volume stays on it", async () => {
  const folder = mkdtempSync(join(otherVolume, "trash-"));
  foreign.push(folder);
  writeFileSync(join(folder, "film.mkv"), "film");
  await moveToTrash(join(folder, "film.mkv"), { home, environment: {} });
  // The home's trash lies on another device, so the one at the top of the file's own volume is
  // used, named by the user's id.
  const trash = join(otherVolume, `.Trash-${process.getuid?.()}`);
  // Such a trash notes places relative to the volume's top: `/dev/shm/trash-ab/film.mkv` is kept
  // as `trash-ab/film.mkv`.
  const place = join(folder.slice(otherVolume.length + 1), "film.mkv");
  // This trash outlives the test and may hold other files, even another `film.mkv`, so the note is
  // found by its path and not by its name.
  const notes = readdirSync(join(trash, "info")).filter((name) =>
    readFileSync(join(trash, "info", name), "utf8").includes(`Path=${place}\n`),
  );
  expect(notes).toHaveLength(1);
  const name = (notes[0] as string).replace(/\.trashinfo$/, "");
  expect(readFileSync(join(trash, "files", name), "utf8")).toBe("film");
  // Only this file and its note are removed; the trash folder itself stays.
  foreign.push(join(trash, "files", name), join(trash, "info", notes[0] as string));
});
