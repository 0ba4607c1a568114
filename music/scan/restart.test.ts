/*
 * Checks that songs and ratings survive when the program dies in the middle of its work. The first
 * test prepares one rated library, changes its files, and lets a child process work on copies of
 * it, killed after various waits. A new library then opens each copy, finishes the work, and must
 * reach the same contents whatever the moment of the kill. The second test stays in one process:
 * it keeps scans from being saved while ratings are given, then opens the same folder with another
 * library.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { cpSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { bundleProgram } from "../../host/processes/testing/bundle-program";
import type { Library } from "../library";
import { keyPath } from "../paths";
import { CATALOGUE, put, recordOf, scan, startLibrary, wave } from "./testing/test-library";

const NAMES = ["a", "b", "c", "d", "e", "f", "g", "h"];

/** Brings everything in line, whatever an earlier start of the program left undone. */
async function finish(library: Library): Promise<void> {
  const { actions, pendingReview, startPreview100 } = library.review;
  const left = pendingReview();
  if (left) {
    // Findings left by the killed run are confirmed first; what confirming can't settle is
    // discarded, so that a fresh review can start below.
    await actions.confirmScanFindings({ scanId: left.scanId, all: true });
    if (pendingReview()) await actions.discardScanFindings({ scanId: left.scanId });
  }
  await scan(library);
  const { scanId } = await startPreview100();
  // The review's id is there before its walk ends, and confirming needs all findings, so the job
  // must end first.
  await library.job?.ended;
  await actions.confirmScanFindings({ scanId, all: true });
}

/** Each recording with its rating and its files. */
function contents({ catalogue }: Library): string[] {
  const records = [...catalogue.records.values()].map(({ favourite, locations }) => {
    const files = locations.map(
      ({ relativePath, superseded }) => `${superseded ? "once " : ""}${relativePath}`,
    );
    // Both sorts make the result independent of the order in which files were found. The joined
    // list puts capitals first, as in "Kopie/e.wav,e.wav".
    return `${favourite ? "rated" : "new"}: ${files.sort()}`;
  });
  return records.sort();
}

/** A folder as the catalogue names it. */
const inJson = (path: string) => JSON.stringify(keyPath(path)).slice(1, -1);

test("a program that is killed while it scans or takes files in loses nothing", async () => {
  const program = bundleProgram("music/testing/scan-once.ts", testFolder());

  const start = testFolder();
  for (const [number, name] of NAMES.entries()) put(start, `${name}.wav`, wave(number));
  const before = await startLibrary(start);
  await scan(before);
  for (const record of before.catalogue.records.values()) record.favourite = true;
  before.catalogue.touch();
  await before.catalogue.save();
  const music = join(start, "Musik");
  renameSync(join(music, "a.wav"), join(music, "y.wav"));
  renameSync(join(music, "b.wav"), join(music, "z.wav"));
  put(start, "c.wav", wave(21));
  rmSync(join(music, "d.wav"));
  // The same sound as e.wav, which has index 4 in NAMES, so both files must end in one rated
  // recording.
  put(start, "Kopie/e.wav", wave(4));
  put(start, "new.wav", wave(22));

  /** Lets the program run for a while, or to its end. */
  async function run(way: string, wait?: number): Promise<Library> {
    const folder = testFolder();
    cpSync(start, folder, { recursive: true, preserveTimestamps: true });
    const catalogue = readFileSync(join(start, CATALOGUE), "utf8");
    // The catalogue holds the absolute folder, so each copy must name its own. The times are kept
    // above because files are compared by size and time.
    writeFileSync(join(folder, CATALOGUE), catalogue.replaceAll(inJson(start), inJson(folder)));
    await startLibrary(folder);
    const child = spawn(process.execPath, [program, join(folder, "Daten"), way], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    const ended = once(child, "close");
    await once(child.stdout, "data");
    // The wait counts from the child's first output, so its start-up time doesn't use it up.
    if (wait !== undefined) {
      await pause(wait);
      child.kill("SIGKILL");
    }
    await ended;
    return startLibrary(folder);
  }

  async function killAfter(way: string, wait: number): Promise<string[]> {
    const library = await run(way, wait);
    await finish(library);
    return contents(library);
  }

  const expected = [
    "new: c.wav",
    "new: new.wav",
    "rated: Kopie/e.wav,e.wav",
    "rated: f.wav",
    "rated: g.wav",
    "rated: h.wav",
    "rated: once c.wav",
    "rated: y.wav",
    "rated: z.wav",
  ];
  // Uninterrupted runs must take in new.wav by themselves, without `finish`; otherwise the kills
  // below would prove nothing.
  for (const way of ["scan", "review"]) expect(contents(await run(way))).toContain("new: new.wav");
  // Under Wine each end takes a minute.
  const waits = process.platform === "win32" ? [0, 50, 200] : [0, 15, 30, 50, 80, 120];
  // Six waits and two ways give twelve runs at once, each in its own folder.
  const runs = waits.flatMap((wait) => [killAfter("scan", wait), killAfter("review", wait)]);
  for (const found of await Promise.all(runs)) expect(found).toEqual(expected);
});

test("what the user rated during a scan stays so when the program is killed before the scan is saved", async () => {
  const folder = testFolder();
  put(folder, "a.wav", wave(1));
  const first = await startLibrary(folder);
  await scan(first);
  const rate = (title: string, favouriteStage110: 0 | 2) =>
    first.lists.actions.update({ id: recordOf(first, title).id, favouriteStage110 });
  const { save } = first.catalogue;
  async function scanUnsaved() {
    const saving = vi.spyOn(first.catalogue, "save").mockResolvedValue();
    await scan(first);
    // Saving works again from here, but what this scan found was not written by it.
    saving.mockImplementation(save);
  }
  const heartsAfterKill = async () => {
    const library = await startLibrary(folder);
    await scan(library);
    return [...library.catalogue.records.values()].map(({ title, topFavourite110 }) => [
      title,
      topFavourite110,
    ]);
  };

  // The copy gets a heart before the scan knows that it is one, and loses it afterwards.
  put(folder, "copy.wav", wave(1));
  // Skipping one merge leaves the copy as a song of its own, which can be rated; the next scan
  // joins it to "a".
  vi.spyOn(first.merging, "mergeVerified").mockResolvedValueOnce(0);
  await scanUnsaved();
  await rate("copy", 2);
  put(folder, "b.wav", wave(2));
  await scanUnsaved();
  expect(recordOf(first, "a").topFavourite110).toBe(true);
  await rate("a", 0);
  // The heart given to the copy must not return after it was taken from "a".
  expect(await heartsAfterKill()).toEqual([
    ["a", false],
    ["b", false],
  ]);

  put(folder, "c.wav", wave(3));
  await scanUnsaved();
  await rate("c", 2);
  expect((await heartsAfterKill()).at(-1)).toEqual(["c", true]);
});
