import { statSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { type FolderEntry, listFolders, proveLink } from "./folders";

test("only a real link counts as one, whatever Windows lists", () => {
  const folder = testFolder({ "song.mp3": "", "album/song.mp3": "" });
  symlinkSync("album", join(folder, "link"));
  const kinds = ["song.mp3", "album", "link", "gone"].map((name) => {
    const listed: FolderEntry = {
      name,
      isDirectory: () => false,
      isFile: () => false,
      isSymbolicLink: () => true,
    };
    const entry = proveLink(folder, listed);
    return [entry.name, entry.isFile(), entry.isDirectory(), entry.isSymbolicLink()];
  });
  expect(kinds).toEqual([
    ["song.mp3", true, false, false],
    ["album", false, true, false],
    ["link", false, false, true],
    ["gone", false, false, true],
  ]);
});

linuxTest("folders are listed with all that is below them, in parts that don't get too long", () => {
  const songs = Array.from({ length: 1001 }, (_, number) => [`Viele/${number}.mp3`, ""]);
  const names = [
    "A/1.MP3",
    "A/B/2.flac",
    "A/cover.jpg",
    "A/$RECYCLE.BIN/3.mp3",
    "A/._1.MP3",
    "Dublettenarchiv/4.mp3",
  ];
  const folder = testFolder({
    ...Object.fromEntries(songs),
    ...Object.fromEntries(names.map((name) => [name, ""])),
  });
  symlinkSync("A", join(folder, "A/Link"));
  const first = listFolders(folder, ["A", "gone", "Viele"], false, () => {});
  expect([first.files.length, first.rest, first.unread]).toEqual([1001, ["A", "gone"], []]);
  const { files, links, rest, statuses, unread } = listFolders(folder, first.rest, true, () => {});
  expect({ files, links, rest, unread }).toEqual({
    files: ["A/1.MP3", "A/B/2.flac"],
    links: 1,
    rest: [],
    unread: ["gone"],
  });
  expect(statuses).toEqual(
    Float64Array.from(files.flatMap((file) => [0, statSync(join(folder, file)).mtimeMs, 0])),
  );
});
