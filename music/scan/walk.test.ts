import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/test-folder";
import { type FolderEntry, proveLink } from "./walk";

test("only a real link counts as one, whatever Windows lists", async () => {
  const folder = testFolder({ "song.mp3": "", "album/song.mp3": "" });
  symlinkSync("album", join(folder, "link"));
  const kinds = ["song.mp3", "album", "link", "gone"].map(async (name) => {
    const listed: FolderEntry = {
      name,
      isDirectory: () => false,
      isFile: () => false,
      isSymbolicLink: () => true,
    };
    const entry = await proveLink(folder, listed);
    return [entry.name, entry.isFile(), entry.isDirectory(), entry.isSymbolicLink()];
  });
  expect(await Promise.all(kinds)).toEqual([
    ["song.mp3", true, false, false],
    ["album", false, true, false],
    ["link", false, false, true],
    ["gone", false, false, true],
  ]);
});
