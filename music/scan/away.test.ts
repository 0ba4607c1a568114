import { statSync, truncateSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { filesByTitle, put, recordOf, scan, song, startLibrary } from "./testing/test-library";

/** On Windows only OneDrive itself frees the room of a file that stays listed. */
const cloudTest = test.skipIf(process.platform === "win32");

cloudTest(
  "no scan downloads what OneDrive has not downloaded yet, and each file is read once it has come",
  async () => {
    const folder = testFolder();
    const fileOf = (name: string) => join(folder, "Musik", name);
    /** Takes the content of a file from the disk, as OneDrive does for more room. */
    function free(name: string): void {
      const { atime, mtime, size } = statSync(fileOf(name));
      truncateSync(fileOf(name), 0);
      truncateSync(fileOf(name), size);
      utimesSync(fileOf(name), atime, mtime);
    }
    const content = song(0.4, { title: "Ferne", artist: "Band" });
    put(folder, "here.mp3", song(0.3, { title: "Hier" }));
    utimesSync(fileOf("here.mp3"), 1e9, 1e9);
    put(folder, "away.mp3", content);
    free("away.mp3");

    const library = await startLibrary(folder);
    const roots = library.sources.roots();
    vi.spyOn(library.sources, "roots").mockReturnValue(roots.map((root) => ({ ...root, kind: "onedrive" })));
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
