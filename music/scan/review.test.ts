/*
 * Tests the search that notes new and vanished files and changes the catalogue only after a
 * confirmation. Most tests begin with three scanned songs, change the files on the disk, run a
 * preview and then confirm or discard what it found. In between they often change the files once
 * more, because a confirmation has to cope with a disk that is no longer as the search saw it. A
 * second library started on the same folder shows what was really written down. Failures are
 * brought about by folders in the place of files, hidden folders and replaced library functions.
 */
import { randomUUID } from "node:crypto";
import {
  appendFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { waitWithin } from "../../shared/async";
import { errorCode } from "../../shared/errors";
import type { MusicAnswer } from "../../shared/music";
import type { Library } from "../library";
import { keyPath } from "../paths";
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

/**
 * Where the review is stored below the test folder. Tests compare its bytes, damage it, or block
 * its place with a folder.
 */
const JOURNAL = "Daten/Einstellungen/music-scan-review100.json";

/** Looks for new and vanished files, and gives the id of the review. */
async function preview(library: Library): Promise<string> {
  // The start returns while the search still runs; the findings are complete once the job has
  // ended.
  const { scanId = "" } = await library.review.startPreview100();
  await library.job?.ended;
  return scanId;
}

async function confirmAll(library: Library, scanId: string): Promise<MusicAnswer<"confirmScanFindings">> {
  return library.review.actions.confirmScanFindings({ scanId, all: true });
}

/** A scanned library with the songs `a`, `b` and `c`. */
async function threeSongs() {
  const folder = testFolder();
  // The index picks the sound, so `wave(0)` gives the bytes of `a` again when a test brings that
  // file back. Tests use higher numbers for songs that the library doesn't have yet.
  for (const [index, name] of ["a", "b", "c"].entries()) {
    put(folder, `${name}.wav`, wave(index));
    // Written in one tick of the clock, one would look unchanged under the name of another.
    utimesSync(join(folder, "Musik", `${name}.wav`), 1_700_000_000, 1_700_000_000 + index);
  }
  const library = await startLibrary(folder);
  await scan(library);
  return { folder, library, music: join(folder, "Musik") };
}

test("a review changes nothing until it is confirmed, and outlasts a restart", async () => {
  const { folder, library, music } = await threeSongs();
  const rated = recordOf(library, "a");
  const lost = recordOf(library, "b");
  rated.favourite = true;
  // The playlist holds a song that will vanish and one that will be renamed. After the
  // confirmation just the renamed one may be left in it.
  library.catalogue.playlists = [
    { id: "list", name: "Liste", albumMode: false, recordIds: [lost.id, rated.id] },
  ];
  // The rating and the playlist have to reach the disk, because the libraries started later in
  // this test read them from there.
  library.catalogue.touch();
  await library.catalogue.save();
  renameSync(join(music, "a.wav"), join(music, "A neu.wav"));
  rmSync(join(music, "b.wav"));
  put(folder, "Neu/d.mp3", song(0.3, { title: "Lied", artist: "Band" }));
  const { revision } = library.catalogue;
  const scanId = await preview(library);
  // This total counts the files that are there: `A neu.wav`, `c.wav` and `Neu/d.mp3`. The total of
  // the waiting review further down counts the two findings among them.
  expect(library.progress).toMatchObject({ running: false, phase: "review", scanId, total: 3, errors: 0 });
  expect(library.catalogue.revision).toBe(revision);

  const again = await startLibrary(folder);
  const { actions, pendingReview } = again.review;
  expect(pendingReview()).toEqual({ scanId, phase: "review", total: 2, running: false, removalCount: 2 });
  const answer = { jobId: scanId, scanId, reviewPending: true };
  // While a review waits, neither kind of scan begins; both answer with the id of that review.
  expect([await again.scan.startScan(false), await again.review.startPreview100()]).toEqual([answer, answer]);
  // The renamed file has no tags, so the finding is titled after its new file name. Nothing tells
  // the user here that it is the old song `a`.
  expect(await actions.scanFindings({ scanId, offset: 0, limit: 1 })).toMatchObject({
    total: 2,
    records: [{ title: "A neu", artist: "", path: join(music, "A neu.wav"), format: "wav" }],
  });
  const { records } = await actions.scanFindings({ scanId, offset: 1 });
  expect(records).toMatchObject([
    { title: "Lied", artist: "Band", relativePath: "Neu/d.mp3", bitrate: 128_000 },
  ]);

  // Both findings are taken in and both old places go, `a.wav` and `b.wav`. The record of `a`
  // survives since its sound was found under the new name, while that of `b` has no file left.
  expect(await confirmAll(again, scanId)).toEqual({
    accepted: 2,
    skipped: 0,
    remaining: 0,
    scanId,
    removed: 2,
    remainingRemovals: 0,
  });
  expect(pendingReview()).toBeUndefined();
  const last = await startLibrary(folder);
  expect(filesByTitle(last)).toEqual({ a: ["A neu.wav"], c: ["c.wav"], Lied: ["Neu/d.mp3"] });
  expect(recordOf(last, "a")).toMatchObject({ id: rated.id, favourite: true });
  expect(last.catalogue.playlists).toMatchObject([{ recordIds: [rated.id] }]);
  expect(last.review.pendingReview()).toBeUndefined();
});

// Each row gives the name that `a.wav` gets before the search, something that happens between
// search and confirmation, and the file under which the song must be found in the end, which is
// the new name unless the row says otherwise.
test.each<
  [what: string, name: string, interfere: (library: Library, music: string) => unknown, file?: string]
>([
  ["in another song's place", "b.wav", () => {}],
  [
    "in a place that a cancelled confirmation didn't read",
    "b.wav",
    (library) =>
      vi.spyOn(library.files, "metadata").mockImplementationOnce((_file, { signal } = {}) => {
        // The first file to be looked at never answers. The abort comes a moment later, when the
        // wait has begun, so the confirmation is cancelled in the middle of reading; later calls
        // reach the real function again.
        setImmediate(() => library.job?.controller.abort());
        return waitWithin(() => new Promise<never>(() => {}), { signal });
      }),
  ],
  [
    "in a new file that changed after the search",
    "d.wav",
    (_library, music) => appendFileSync(join(music, "d.wav"), "tags"),
  ],
  [
    "in such a file, and whose digests an older catalogue writes in capitals",
    "d.wav",
    (library, music) => {
      // The file no longer matches its finding, so the song has to be recognised by the stored
      // digests, and those are now in capitals.
      appendFileSync(join(music, "d.wav"), "tags");
      for (const location of recordOf(library, "a").locations) {
        Object.assign(location, {
          sha256: location.sha256?.toUpperCase(),
          audioHash: location.audioHash?.toUpperCase(),
        });
      }
    },
  ],
  [
    "under a name that it got after the search",
    "b.wav",
    (_library, music) => renameSync(join(music, "b.wav"), join(music, "d.wav")),
    "d.wav",
  ],
  [
    "on a drive that isn't plugged in",
    "b.wav",
    async ({ catalogue, device }, music) => {
      // The song's file is nowhere to be found, but a second root is known and away. The song
      // could be there, so its old place stays in the catalogue as unavailable, which is the
      // `(a.wav)` that the row expects.
      rmSync(join(music, "b.wav"));
      device.settings.additionalRoot = `${music}-away`;
      await catalogue.loadRecords([{ locations: [{ rootId: "additional", relativePath: "e.wav" }] }]);
    },
    "(a.wav)",
  ],
])(
  "a song that is %s keeps its ratings when its old name goes",
  async (_what, name, interfere, file = name) => {
    const { library, music } = await threeSongs();
    const rated = recordOf(library, "a");
    rated.favourite = true;
    renameSync(join(music, "a.wav"), join(music, name));
    const scanId = await preview(library);
    await interfere(library, music);
    const { kept, remaining } = await confirmAll(library, scanId);
    const old = recordOf(library, "a").locations.find(({ relativePath }) => relativePath === "a.wav");
    // Two outcomes are right: the old place is still there, counted as kept and marked
    // unavailable, or it is gone and the answer has no such count.
    expect([kept, old?.available]).toEqual(old ? [1, false] : [undefined, undefined]);
    // Findings that couldn't be taken in keep the review open, and an open review would hold back
    // the next scan.
    if (remaining > 0) await library.review.actions.discardScanFindings({ scanId });
    await scan(library);
    // The record may hold its old place as well, so the list just has to contain the expected
    // file.
    expect(filesByTitle(library)).toMatchObject({ a: expect.arrayContaining([file]) });
    expect(recordOf(library, "a")).toMatchObject({ id: rated.id, favourite: true });
  },
);

test("a song that was only wished for keeps its wishes as well", async () => {
  const { library, music } = await threeSongs();
  const { id } = recordOf(library, "a");
  // The song is no favourite and in no playlist; the wish is all that hangs on its id.
  await library.wishes.request({ operation: "add", id, click: randomUUID() });
  // The rename replaces `b.wav`, so the search meets the sound of `a` in a place that the
  // catalogue knows as another song's.
  renameSync(join(music, "a.wav"), join(music, "b.wav"));
  await confirmAll(library, await preview(library));
  expect(recordOf(library, "a")).toMatchObject({ id });
});

test("a new file under the name of a renamed one is a recording of its own", async () => {
  const { folder, library, music } = await threeSongs();
  const { id } = recordOf(library, "a");
  renameSync(join(music, "a.wav"), join(music, "z.wav"));
  await confirmAll(library, await preview(library));
  put(folder, "a.wav", wave(9));
  await scan(library);
  // Two records now have the title `a`, and a list by title shows one of them. That is why the
  // records themselves are compared next.
  expect(filesByTitle(await startLibrary(folder))).toMatchObject({ a: ["a.wav"] });
  const holders = [...library.catalogue.records.values()].filter((record) => record.title === "a");
  expect(holders.map(({ locations }) => locations.map((file) => file.relativePath))).toEqual([
    ["z.wav"],
    ["a.wav"],
  ]);
  // The old id still leads to the renamed song and not to the newcomer that took over its file
  // name.
  expect(library.catalogue.findRecord(id)).toBe(holders[0]);
});

test("nothing that was said of a removed song passes to the next one with its file name", async () => {
  const { folder, library, music } = await threeSongs();
  const { id } = recordOf(library, "a");
  rmSync(join(music, "a.wav"));
  await confirmAll(library, await preview(library));
  put(folder, "a.wav", wave(9));
  // The new start makes sure that the old record doesn't come back from the disk either.
  const again = await startLibrary(folder);
  await scan(again);
  expect(filesByTitle(again)).toMatchObject({ a: ["a.wav"] });
  // The new `a.wav` has another sound, so it gets a record of its own, and the old id leads
  // nowhere.
  expect(again.catalogue.findRecord(id)).toBeUndefined();
});

test("chosen findings leave the rest and all removals for later", async () => {
  const { folder, library, music } = await threeSongs();
  rmSync(join(music, "a.wav"));
  put(folder, "d.wav", wave(4));
  put(folder, "e.wav", wave(5));
  put(folder, "f.wav", wave(6));
  const scanId = await preview(library);
  const { actions } = library.review;
  const { records } = await actions.scanFindings({ scanId });
  const ids = records.slice(0, 2).map((finding) => finding.id);
  // The file has other content than the search saw, so its finding can't be taken in as it stands.
  put(folder, "e.wav", Buffer.concat([wave(5), wave(5)]));
  // Of the chosen `d` and `e`, the first is accepted and the changed one skipped, which leaves `e`
  // and `f`. The removal of `a.wav` isn't touched, since single ids were chosen and not
  // everything.
  const first = { accepted: 1, skipped: 1, remaining: 2, removed: 0, remainingRemovals: 1 };
  expect(await actions.confirmScanFindings({ scanId, ids })).toEqual({ scanId, ...first });
  const left = await actions.scanFindings({ scanId });
  expect(left.records.map(({ lastError, title }) => [title, lastError])).toEqual([
    ["e", "source_changed"],
    ["f", undefined],
  ]);
  // The same choice again brings nothing: `d` is no longer pending and `e` is still changed, so
  // both are skipped.
  expect(await actions.confirmScanFindings({ scanId, ids })).toMatchObject({ accepted: 0, skipped: 2 });

  // The file is back before its removal is confirmed.
  put(folder, "a.wav", wave(0));
  // This time `f` is accepted and `e` is left over. The file `a.wav` is there again, so its record
  // keeps its place instead of being removed.
  expect(await confirmAll(library, scanId)).toEqual({ scanId, accepted: 1, skipped: 2, remaining: 1 });
  expect(filesByTitle(library)).toMatchObject({ a: ["a.wav"], d: ["d.wav"], f: ["f.wav"] });
  expect(await actions.discardScanFindings({ scanId })).toEqual({ scanId, discarded: 1 });
  expect(library.progress).toMatchObject({ running: false, phase: "discarded" });
  expect((await startLibrary(folder)).review.pendingReview()).toBeUndefined();
});

linuxTest("what is wrong with a file isn't lost among folders that can't be read or are empty", async () => {
  const { library, music } = await threeSongs();
  const { discardScanFindings, scanFindings } = library.review.actions;
  // Each round discards its review at the end, as the next preview couldn't start otherwise.
  async function faults() {
    const scanId = await preview(library);
    const findings = await scanFindings({ scanId });
    await discardScanFindings({ scanId });
    return findings;
  }
  // Links aren't followed, and count as files that weren't read.
  symlinkSync("a.wav", join(music, "Verweis.wav"));
  const hidden = hideFolder(library, "b.wav");
  const offlineRoots = ["primary"];
  // One of the two errors is the link, the other comes from what was hidden and is also counted as
  // a folder error.
  expect(await faults()).toMatchObject({ errors: 2, folderErrors: 1, offlineRoots });
  hidden.mockRestore();
  // With the songs gone, the link is all that is left. Its error must still be reported, though a
  // folder without music counts as offline.
  for (const name of ["a", "b", "c"]) rmSync(join(music, `${name}.wav`));
  expect(await faults()).toMatchObject({ errors: 1, folderErrors: 0, offlineRoots });
});

test("files leave the catalogue only when their folder could be listed anew", async () => {
  const { folder, library, music } = await threeSongs();
  put(folder, "Pop/d.wav", wave(4));
  put(folder, "Pop/e.wav", wave(5));
  await scan(library);
  rmSync(join(music, "a.wav"));
  rmSync(join(music, "Pop/d.wav"));
  const scanId = await preview(library);
  // The whole folder is away, so an absent file proves nothing: both removals wait and all five
  // records stay.
  renameSync(music, `${music}-away`);
  const left = { accepted: 0, removed: 0, remainingRemovals: 2 };
  expect(await confirmAll(library, scanId)).toMatchObject(left);
  expect(await library.review.actions.scanFindings({ scanId })).toMatchObject({ offlineRoots: ["primary"] });
  expect(library.catalogue.records.size).toBe(5);
  renameSync(`${music}-away`, music);
  // Now the main folder can be listed but `Pop` can't. So `a.wav` leaves the catalogue, while
  // `Pop/d.wav` has to wait until its own folder can be read.
  const hidden = hideFolder(library, "Pop");
  expect(await confirmAll(library, scanId)).toMatchObject({ removed: 1, remainingRemovals: 1 });
  hidden.mockRestore();
  expect(await confirmAll(library, scanId)).toMatchObject({ removed: 1, remainingRemovals: 0 });
  expect(filesByTitle(library)).toEqual({ b: ["b.wav"], c: ["c.wav"], e: ["Pop/e.wav"] });
});

test.each(["before the search", "after it"])(
  "music that went to a folder that the library doesn't know yet, %s, keeps its ratings",
  async (when) => {
    const { folder, library, music } = await threeSongs();
    const rated = recordOf(library, "a");
    rated.favourite = true;
    const other = join(folder, "Platte");
    // An empty folder takes the old one's place, so the root is still there and looks as if all
    // its songs had been deleted.
    const move = () => {
      renameSync(music, other);
      mkdirSync(music);
    };
    if (when === "before the search") move();
    else rmSync(join(music, "c.wav"));
    const scanId = await preview(library);
    if (when === "after it") move();
    expect(await confirmAll(library, scanId)).toMatchObject({ accepted: 0, remaining: 0 });
    if (library.review.pendingReview()) await library.review.actions.discardScanFindings({ scanId });

    // The library scans the other folder only from here on; it is set as the second root and also
    // approved under its key.
    library.device.settings.additionalRoot = other;
    library.device.approved.add(keyPath(other));
    await scan(library);
    const files = library.catalogue.findRecord(rated.id)?.locations ?? [];
    expect(rated.favourite).toBe(true);
    // The old place may still be listed as unavailable, so just the places that are there are
    // compared.
    expect(files.filter(({ available }) => available).map(({ rootId }) => rootId)).toEqual(["additional"]);
  },
);

test("the end of the program doesn't wait until a whole folder is listed anew", async () => {
  const { folder, library, music } = await threeSongs();
  rmSync(join(music, "a.wav"));
  // The second folder gives the listing another step, which must not be reached after the library
  // has closed.
  mkdirSync(join(music, "Pop"));
  const scanId = await preview(library);
  const { deadline } = library;
  // The original function was taken out before the spy was set, so the call goes on to it. The
  // library closes during the first listing, and the single call counted below shows that no
  // second one followed.
  const listed = vi.spyOn(library, "deadline").mockImplementation((...call) => {
    library.closed = true;
    return deadline(...call);
  });
  await expect(confirmAll(library, scanId)).rejects.toMatchObject({ code: "closed" });
  expect(listed).toHaveBeenCalledTimes(1);
  expect(library.catalogue.records.size).toBe(3);
  // The confirmation broke off without removing anything, so the next start finds the review still
  // waiting with its one removal.
  expect((await startLibrary(folder)).review.pendingReview()).toMatchObject({ removalCount: 1 });
});

test("when the catalogue can't be saved, what left it comes back", async () => {
  const { folder, library, music } = await threeSongs();
  const { catalogue } = library;
  const { id } = recordOf(library, "a");
  // An alias and a playlist entry hang on the record as well, and both have to come back together
  // with it.
  catalogue.aliases.set("old", id);
  catalogue.playlists = [{ id: "list", name: "Liste", albumMode: false, recordIds: [id] }];
  rmSync(join(music, "a.wav"));
  put(folder, "d.wav", wave(4));
  const scanId = await preview(library);
  const journal = readFileSync(join(folder, JOURNAL));
  renameSync(join(folder, CATALOGUE), join(folder, "catalogue"));
  // A folder that isn't empty stands where the catalogue file belongs, so saving must fail.
  mkdirSync(join(folder, CATALOGUE, "blocked"), { recursive: true });
  await expect(confirmAll(library, scanId)).rejects.toThrow();
  // The removed song is back as unavailable, while the new one stays in the catalogue in memory.
  expect(filesByTitle(library)).toMatchObject({ a: ["(a.wav)"], d: ["d.wav"] });
  expect(catalogue.findRecord("old")?.id).toBe(id);
  expect(catalogue.playlists[0]?.recordIds).toEqual([id]);
  // The stored review is unchanged to the byte, so the same confirmation can be repeated.
  expect(readFileSync(join(folder, JOURNAL))).toEqual(journal);

  rmSync(join(folder, CATALOGUE), { recursive: true });
  // On the second try `d.wav` is in the catalogue already and is therefore skipped instead of
  // accepted, but it doesn't remain as a finding. The removal is carried out now.
  expect(await confirmAll(library, scanId)).toMatchObject({
    accepted: 0,
    skipped: 1,
    remaining: 0,
    removed: 1,
  });
  expect(filesByTitle(await startLibrary(folder))).toEqual({ b: ["b.wav"], c: ["c.wav"], d: ["d.wav"] });
});

test("a damaged review holds scans back until it is discarded", async () => {
  const { folder, library } = await threeSongs();
  const scanId = await preview(library);
  const sound = readFileSync(join(folder, JOURNAL), "utf8");
  // In turn: text that breaks off, a list instead of an object, an object without fields, another
  // schema number, and an entry that has nothing but an id.
  const damaged = ["{", "[]", "{}", sound.replace("100", "99"), sound.replace("[]", '[{"id":"a"}]')];
  for (const text of damaged) {
    writeFileSync(join(folder, JOURNAL), text);
    // The stored review is read when a library starts, so each damaged text needs a new one.
    const again = await startLibrary(folder);
    const pending = again.review.pendingReview();
    expect(pending).toMatchObject({ phase: "failed", total: 0 });
    // The unreadable review gets a new id, so a client that still has the old one can't act on it
    // by mistake.
    expect(pending?.scanId).not.toBe(scanId);
    expect(await again.scan.startScan(false)).toMatchObject({ reviewPending: true });
    const page = await again.review.actions.scanFindings({ scanId: pending?.scanId });
    expect(page).toMatchObject({ errors: 1, error: "review_unreadable" });
    await again.review.actions.discardScanFindings({ scanId: pending?.scanId });
    expect(await scan(again)).toMatchObject({ phase: "complete" });
  }
});

test("a preview can be cancelled or discarded while it runs, and nothing else runs beside it", async () => {
  const { folder, library } = await threeSongs();
  // Ten more files give the search something to do, so that it is still running during the next
  // calls.
  for (let number = 10; number < 20; number++) put(folder, `${number}.wav`, wave(number));
  const { actions, startPreview100 } = library.review;
  const { scanId } = await startPreview100();
  // Turns a refusal into its code. A request that succeeds gives its answer instead, and the
  // comparison with a code then fails.
  const code = (request: Promise<unknown>) => request.catch(errorCode);
  expect(await startPreview100()).toEqual({
    jobId: scanId,
    scanId,
    reviewPending: true,
    alreadyRunning: true,
  });
  expect(await code(actions.confirmScanFindings({ scanId, all: true }))).toBe("scan_running");
  library.job?.controller.abort();
  await library.job?.ended;
  // A cancelled search reports no removals: files it didn't get to see aren't taken for vanished.
  expect(library.review.pendingReview()).toMatchObject({ phase: "cancelled", removalCount: 0 });
  // A cancelled review may still be confirmed, so what is refused here is the missing selection
  // and not the phase.
  expect(await code(actions.confirmScanFindings({ scanId }))).toBe("invalid_selection");
  await actions.discardScanFindings({ scanId });
  // A discarded review can still be found by its id until another one takes its place, which is
  // why this error is not `scan_not_found`.
  expect(await code(actions.confirmScanFindings({ scanId, all: true }))).toBe("scan_discarded");

  const next = await startPreview100();
  await actions.discardScanFindings({ scanId: next.scanId });
  // Discarding a running preview first stops it and waits for its end, so no job is left when the
  // call returns.
  expect([library.job, library.progress.phase]).toEqual([undefined, "discarded"]);
  expect(await code(actions.scanFindings({ scanId }))).toBe("scan_not_found");
  await library.scan.startScan(false);
  expect(await code(startPreview100())).toBe("scan_busy");
  // The scan must not go on working in the folder after the test is over.
  await library.job?.ended;
});

test("a review that can't be written holds scans back and says why", async () => {
  const { folder, library } = await threeSongs();
  // A folder that isn't empty blocks the place of the stored review, so the very first write
  // fails.
  mkdirSync(join(folder, JOURNAL, "blocked"), { recursive: true });
  await expect(library.review.startPreview100()).rejects.toThrow();
  // The failed review stays in memory and counts as waiting, and that is what holds back the scan
  // below.
  expect(library.review.pendingReview()).toMatchObject({ phase: "failed", running: false });
  expect(await library.scan.startScan(false)).toMatchObject({ reviewPending: true });
});
