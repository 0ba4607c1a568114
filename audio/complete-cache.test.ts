/*
 * Runs the complete audio cache against real folders, while the tests steer its clock, its
 * free-space reading and the pace of its sources. Most tests make a small recording, ask for its
 * copy and then compare three views: the lease, the cache's status and the files in the folder. A
 * restart is played by opening another cache on the same directory, which knows only what the
 * first one wrote there. Sources that stop midway let a test act while a copy is surely running.
 * The last test uses a real child process, because a kill can't be imitated from within.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  appendFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { buildSync } from "esbuild";
import { expect, onTestFinished, test } from "vitest";
import { sha256Hex } from "../host/files/sha256";
import { testFolder } from "../host/files/testing/test-folder";
import { waitFor } from "../shared/testing/wait";
import {
  type AudioSource,
  type CompleteAudioCacheOptions,
  createCompleteAudioCache1970,
} from "./complete-cache";

/**
 * Room that must stay free besides the copy. The disk test sets the reading to this plus 999 for a
 * recording of 1000 bytes, one byte short, and then adds that byte.
 */
const SPARE_BYTES = 256 * 1024 * 1024;

/**
 * Passing the directory of an earlier cache plays a restart on its files; without one, the cache
 * gets a folder of its own. Tests that close a cache themselves close it twice, which is allowed.
 */
function openCache(options: Partial<CompleteAudioCacheOptions> = {}) {
  const directory = options.directory ?? join(testFolder(), "cache");
  const cache = createCompleteAudioCache1970({ directory, ...options });
  onTestFinished(() => cache.close());
  return { cache, directory };
}

/** A recording of one file; its content is its name repeated up to the size. */
function makeRecording(name: string, size = 1000) {
  const path = join(testFolder({ [name]: name.repeat(size).slice(0, size) }), name);
  // The time is read back from the disk, because the copy is refused when the file's status
  // afterwards differs from this one. Tests break that agreement by changing the file later.
  const { mtimeMs } = statSync(path);
  const source: AudioSource = { path, stat: { size, mtimeMs } };
  const record = { id: `record-${name}`, title: `Title ${name}`, artist: "Artist", format: "mp3" };
  return { record, location: { id: `location-${name}` }, source };
}

/** A source that gives its blocks when the test says so. */
function streamedSource(size: number) {
  let finish = () => {};
  // The executor runs at once, so finish already opens the gate when the function returns.
  const gate = new Promise<void>((resolve) => {
    finish = resolve;
  });
  let opened = 0;
  const source: AudioSource = {
    path: "OneDrive/song.mp3",
    stat: { size, mtimeMs: 0 },
    // A generator's body starts with the first read, so the count shows reads that began. The
    // blocks add up to the declared size, for 1000 bytes 1 and 999. The abort signal is ignored on
    // purpose: stopping has to work without the source's help.
    async *openStream1990() {
      opened++;
      yield Buffer.alloc(1);
      await gate;
      yield Buffer.alloc(size - 1);
    },
  };
  return { source, finish: () => finish(), opened: () => opened };
}

const copies = (directory: string) => readdirSync(directory).filter((name) => name.endsWith(".audio"));
const partials = (directory: string) => readdirSync(directory).filter((name) => name.endsWith(".partial"));
/**
 * Compares the code alone and leaves the message free.
 */
const coded = (code: string) => expect.objectContaining({ code });

test("a recording is copied once, proven after a restart, and made anew when its copy was altered", async () => {
  const { record, location, source } = makeRecording("song");
  // The fixed clock makes lastUsed predictable, so the whole index can be compared as text, in
  // which the order of the fields counts too.
  const { cache, directory } = openCache({ now: () => 5000 });
  const lease = await cache.prepare(record, location, source);
  expect(readFileSync(lease.file)).toEqual(readFileSync(source.path));
  const sha256 = sha256Hex(readFileSync(source.path));
  const entry = {
    key: lease.key,
    recordId: "record-song",
    locationId: "location-song",
    bytes: 1000,
    sourceBytes: 1000,
    sourceMtimeMs: source.stat.mtimeMs,
    sourcePath: source.path,
    sha256,
    format: "mp3",
    bitrate: null,
    durationSec: null,
    lastUsed: 5000,
  };
  const index = readFileSync(join(directory, "index1970.json"), "utf8");
  expect(index).toBe(JSON.stringify({ format: "DIZ-COMPLETE-AUDIO-1970", entries: [entry], failures: [] }));
  expect(readdirSync(directory).sort()).toEqual([`${lease.key}.audio`, "index1970.json"]);

  const again = openCache({ directory }).cache;
  await again.ready;
  // With the source gone, whatever the restarted cache still gives must come from its own copy.
  rmSync(source.path);
  expect(again.available(record.id, [location])).toBe(true);
  expect((await again.acquireKey(lease.key))?.entry.sha256).toBe(sha256);
  // Checksums may come in capitals; the comparison lowers them first.
  const upperCase = { ...location, size: 1000, sha256: sha256.toUpperCase() };
  expect((await again.lookup(record.id, upperCase))?.key).toBe(lease.key);
  expect(again.available(record.id, [{ ...location, size: 999 }])).toBe(false);
  expect(again.available("another", [location])).toBe(false);
  // Something that is not a checksum is turned down before it is used as a key, so it can't lead
  // to a file elsewhere.
  expect(await again.acquireKey("../index1970")).toBeUndefined();

  // The length stays 1000, so the size alone would not give the alteration away. The lookup has to
  // notice it and also drop the entry, which the check of available confirms.
  writeFileSync(lease.file, "x".repeat(1000));
  writeFileSync(source.path, "new ".repeat(250));
  // Takes seconds, so this 1 is the mtimeMs of 1000 that is declared below.
  utimesSync(source.path, 1, 1);
  expect(await again.lookup(record.id, location)).toBeUndefined();
  expect(again.available(record.id, [location])).toBe(false);
  const renewed = await again.prepare(record, location, { ...source, stat: { size: 1000, mtimeMs: 1000 } });
  expect(readFileSync(renewed.file, "utf8")).toBe("new ".repeat(250));
});

test("a source that isn't what it said leaves no copy, and its file waits before the next attempt", async () => {
  // Each change comes after the status was taken. A grown file yields 1001 bytes where 1000 were
  // declared, a cut one yields 1, a touched one has the right bytes but another time, and a
  // missing one can't be opened.
  const cases = {
    grown: (file: string) => appendFileSync(file, "x"),
    cut: (file: string) => writeFileSync(file, "x"),
    touched: (file: string) => utimesSync(file, 1, 1),
    missing: (file: string) => rmSync(file),
  };
  const messages: Record<string, string> = {};
  const { cache, directory } = openCache();
  for (const [name, change] of Object.entries(cases)) {
    const { record, location, source } = makeRecording(name);
    change(source.path);
    // If a copy were made after all, its name would be missing from the messages and the
    // comparison below would fail.
    await cache.prepare(record, location, source).catch(({ code, message }) => {
      messages[name] = `${code}: ${message}`;
    });
    // The failure is noted before the caller hears of it, so the waiting time already runs here
    // and the second call is refused without reading the file.
    expect(cache.waiting(location.id)).toBe(true);
    await expect(cache.prepare(record, location, source)).rejects.toEqual(coded("copy_retry_wait"));
  }
  // This file is intact and only the location's checksum disagrees, which shows once everything is
  // read. The partial file has to go even then.
  const { record, location, source } = makeRecording("other");
  const expected = { ...location, sha256: "0".repeat(64) };
  await expect(cache.prepare(record, expected, source)).rejects.toThrow(
    "Recording checksum changed during preparation",
  );
  expect(messages).toEqual({
    grown: "source_changed: Audio exceeds declared size",
    cut: "source_changed: Recording changed during complete preparation",
    touched: "source_changed: Recording changed during complete preparation",
    missing: expect.stringMatching(/^ENOENT: /),
  });
  // The last size is one byte above the default limit. Each gets a location of its own, or the
  // first refusal would make the others fail with copy_retry_wait.
  for (const size of [0, 1.5, 1024 ** 3 + 1]) {
    const impossible = { ...source, stat: { size, mtimeMs: 0 } };
    await expect(cache.prepare(record, { id: `${size}` }, impossible)).rejects.toEqual(
      coded("cache_file_limit"),
    );
  }
  expect([copies(directory), partials(directory)]).toEqual([[], []]);
});

test("the oldest copies make room, but never one that is in use", async () => {
  let time = 0;
  // Every reading of the clock is later than the one before, so no two copies tie for the oldest.
  // The limit holds exactly three recordings of 1000 bytes.
  const { cache, directory } = openCache({ maxBytes: 3000, now: () => ++time });
  const prepare = async (name: string) => {
    const { record, location, source } = makeRecording(name);
    return cache.prepare(record, location, source);
  };
  // All three leases are still held, so nothing may be deleted for the fourth.
  const [a, b, c] = [await prepare("a"), await prepare("b"), await prepare("c")];
  await expect(prepare("d")).rejects.toEqual(coded("cache_limit"));
  expect(copies(directory)).toHaveLength(3);

  a.release();
  a.release();
  // Now b has two leases. Its first is released twice below; if the second call counted as well,
  // it would end this lease and b could be deleted.
  const second = await cache.acquireKey(b.key);
  b.release();
  b.release();
  c.release();
  // Taken and given back at once, only to make a's last use later than c's.
  (await cache.acquireKey(a.key))?.release();
  // Now c was used longest ago, and b is still held by its second lease.
  (await prepare("e")).release();
  expect(copies(directory)).not.toContain(`${c.key}.audio`);
  expect(copies(directory)).toContain(`${b.key}.audio`);

  // What can't be deleted, as a file in use on Windows, stays, and the next one goes.
  rmSync(a.file);
  mkdirSync(a.file);
  // The lease of e was given back, so e goes in place of a. Left are the folder in a's place, b
  // and f.
  await prepare("f");
  expect(copies(directory)).toHaveLength(3);
  expect(copies(directory)).toEqual(expect.arrayContaining([`${a.key}.audio`, `${b.key}.audio`]));
  second?.release();
});

test("a copy needs its own size and some spare room on the disk", async () => {
  let free = SPARE_BYTES + 999;
  const { cache } = openCache({ freeBytes: async () => free });
  const { record, location, source } = makeRecording("song");
  await expect(cache.prepare(record, location, source)).rejects.toEqual(coded("disk_space"));
  // The refusal went to the failure list like others do, so any waiting time has to end before the
  // same location is tried again.
  await cache.retry();
  free++;
  await cache.prepare(record, location, source);
});

test("callers share one copy, which goes on until the last of them leaves", async () => {
  // Room for either copy, but not for 1000 and 1200 bytes together.
  const { cache, directory } = openCache({ maxBytes: 1500 });
  const { record, location } = makeRecording("song");
  const first = streamedSource(1000);
  const leaving = new AbortController();
  const left = cache.prepare(record, location, first.source, leaving.signal);
  const stayed = cache.prepare(record, location, first.source);
  await waitFor(() => expect(first.opened()).toBe(1));
  expect(cache.status().copying).toBe(1);
  leaving.abort();
  await expect(left).rejects.toEqual(coded("request_cancelled"));
  first.finish();
  // Giving the lease back matters: while it is held, the copies of 1200 bytes below would find no
  // room.
  (await stayed).release();
  expect(first.opened()).toBe(1);

  // This one's stream never goes on and doesn't listen when it is stopped.
  const hanging = streamedSource(1200);
  const alone = new AbortController();
  const given = cache.prepare(record, location, hanging.source, alone.signal);
  await waitFor(() => expect(hanging.opened()).toBe(1));
  alone.abort();
  await expect(given).rejects.toEqual(coded("request_cancelled"));
  // Whoever comes right then is not taken for cancelled, and finds the room free again.
  const next = streamedSource(1200);
  next.finish();
  // Record, location, size and time are those of the hanging source, so the key is the same. The
  // call meets the job that is being stopped, has to wait for its end and then starts its own.
  const lease = await cache.prepare(record, location, next.source);
  expect(lease.stat.size).toBe(1200);
  expect(partials(directory)).toEqual([]);
  // The 1000 bytes made way for the 1200, and the cancelled attempts do not count as failures.
  expect(cache.status()).toMatchObject({ ready: 1, bytes: 1200, copying: 0, failures: [] });
});

test("a caller who comes while the last one leaves is not taken for cancelled", async () => {
  const { cache } = openCache();
  const { record } = makeRecording("song");
  // Steps below zero lie between the new caller and the other's leaving, not the other way round.
  for (let steps = -20; steps < 40; steps++) {
    // A location for each round, so that no round finds the copy of an earlier one.
    const location = { id: `${steps}` };
    const { source, opened, finish } = streamedSource(1000);
    const leaving = new AbortController();
    const left = cache.prepare(record, location, source, leaving.signal).catch((error) => error.code);
    await waitFor(() => expect(opened()).toBe(1));
    if (steps >= 0) leaving.abort();
    // Each await lets the queued promise callbacks advance by one turn. With steps at 5, the
    // caller comes five turns after the abort; with -5, the abort comes five turns after the
    // caller.
    for (let step = 0; step < steps; step++) await undefined;
    const stayed = cache.prepare(record, location, source).catch((error) => error.code);
    for (let step = 0; step > steps; step--) await undefined;
    // For steps from zero on this is a second abort, which changes nothing.
    leaving.abort();
    finish();
    // The steps stand in the comparison so that a failing round names itself. A lease is an
    // object, while a caught error would be its code, a string.
    expect([steps, await left, await stayed]).toEqual([steps, "request_cancelled", expect.any(Object)]);
  }
});

test("closing stops the copies and keeps what is complete", async () => {
  const { cache, directory } = openCache();
  const { record, location, source } = makeRecording("song");
  await cache.prepare(record, location, source);
  // Its gate is never opened, so only closing can end this copy.
  const running = streamedSource(1000);
  const stopped = cache.prepare(record, { id: "other" }, running.source);
  // Attached before closing, because the rejection arrives while close is still awaited and would
  // otherwise count as unhandled.
  const check = expect(stopped).rejects.toEqual(coded("request_cancelled"));
  await waitFor(() => expect(running.opened()).toBe(1));
  await cache.close();
  await check;
  // Refused although the copy exists: whether the cache is open is asked before the lookup.
  await expect(cache.prepare(record, location, source)).rejects.toEqual(coded("closed"));
  expect([copies(directory).length, partials(directory)]).toEqual([1, []]);
  await openCache({ directory })
    .cache.lookup(record.id, location)
    .then((lease) => expect(lease).toBeDefined());
});

test("each failure of a file doubles its waiting time until the user asks for it", async () => {
  let time = 1_000_000;
  const { cache, directory } = openCache({ now: () => time });
  const record = { id: "record", title: "T".repeat(3000) };
  const waits: number[] = [];
  for (let attempt = 1; attempt <= 7; attempt++) {
    const error = Object.assign(new Error("gone"), { code: "ENOENT" });
    cache.recordFailure(record, { id: "file" }, error);
    // The same error object reported again counts once, so fourteen calls make seven attempts. A
    // new object counts even though the clock stands still.
    cache.recordFailure(record, { id: "file" }, error);
    const [failure] = cache.status().failures;
    waits.push(((failure?.retryAt ?? 0) - time) / 1000);
  }
  // Doubling from 15 seconds gives 240 at the fifth attempt; the sixth would be 480 and is held at
  // 300.
  expect(waits).toEqual([15, 30, 60, 120, 240, 300, 300]);
  // A cancellation leaves the list as it was, with seven attempts. The title of 3000 characters is
  // kept to 2000.
  cache.recordFailure(record, { id: "file" }, Object.assign(new Error(), { name: "AbortError" }));
  expect(cache.status().failures).toEqual([
    {
      recordId: "record",
      locationId: "file",
      title: "T".repeat(2000),
      artist: "",
      code: "ENOENT",
      attempts: 7,
      at: time,
      retryAt: time + 300_000,
    },
  ]);

  // An empty list means no record, not all of them. The call also waits for the index to be
  // written, so the next cache finds the failure there.
  await cache.retry([]);
  expect(cache.waiting("file")).toBe(true);
  const restarted = openCache({ directory, now: () => time }).cache;
  await restarted.ready;
  expect(restarted.waiting("file")).toBe(true);
  // A clock that was set back lets nobody wait for years.
  time -= 1000;
  expect(restarted.waiting("file")).toBe(false);
  time += 1000;
  await restarted.retry(["record"]);
  expect(restarted.waiting("file")).toBe(false);

  // Exactly at retryAt the waiting is over.
  time += 300_000;
  expect(cache.waiting("file")).toBe(false);
  cache.recordFailure(record, { id: "file" }, "text");
  // A thousand newer files push the first out of the list, while the oldest of the thousand still
  // waits.
  for (let file = 0; file < 1000; file++) cache.recordFailure(record, { id: `${file}` }, new Error());
  expect([cache.waiting("file"), cache.waiting("0")]).toEqual([false, true]);
});

test("a start keeps the copies that its index lists, and deletes what a crash left", async () => {
  const { cache, directory } = openCache();
  const { record, location, source } = makeRecording("song");
  const { key } = await cache.prepare(record, location, source);
  await cache.close();
  const file = join(directory, "index1970.json");
  const index = JSON.parse(readFileSync(file, "utf8"));
  const other = "a".repeat(64);
  // The file for this key will have the right size, so nothing but the entry's place in the list
  // can rule it out.
  const unlisted = { ...index.entries[0], key: other };
  const leftovers = [
    `${other}.audio`,
    `${other}.0123456789abcdef.partial`,
    "index1970.json.tmp-0123456789abcdef",
  ];
  // Puts the leftovers back before each start, since the previous one deleted them, and gives the
  // names that remain once the folder is tidied.
  const openWith = async (text: string) => {
    for (const name of [...leftovers, "notes.txt"]) writeFileSync(join(directory, name), "x".repeat(1000));
    writeFileSync(file, text);
    await openCache({ directory }).cache.ready;
    return readdirSync(directory).sort();
  };

  const bad = [{ ...unlisted, bytes: 999 }, { ...unlisted, sha256: "?" }, { ...unlisted, key: "../x" }, null];
  // The four bad entries and 9995 fillers put the real one at place 10,000, the last that is read.
  // The unlisted one comes next and is passed over, so its file goes.
  const many = Array(10_000 - bad.length - 1).fill(0);
  const entries = [...bad, ...many, ...index.entries, unlisted];
  const kept = [`${key}.audio`, "index1970.json", "notes.txt"].sort();
  expect(await openWith(JSON.stringify({ ...index, entries }))).toEqual(kept);
  // An index of another format counts for nothing, so even the good copy is deleted. The notes
  // stay, because their name is none of the cache's.
  expect(await openWith(JSON.stringify({ ...index, format: "another" }))).toEqual([
    "index1970.json",
    "notes.txt",
  ]);
});

test("a process that is killed at any moment costs no finished copy and leaves nothing else", async () => {
  const program = join(testFolder(), "copy-forever.mjs");
  const entryPoints = [join(import.meta.dirname, "testing/copy-forever.ts")];
  // The child runs under plain Node, so the program is bundled into a single module first.
  buildSync({ entryPoints, outfile: program, bundle: true, format: "esm", platform: "node" });
  const files = Array.from({ length: 400 }, (_, file) => [`${file}`, Buffer.alloc(100_000, file)]);
  const sources = testFolder(Object.fromEntries(files));
  const directory = join(testFolder(), "cache");

  let finished = 1;
  // Ten rounds on the same folder, killed 0 to 36 milliseconds after the first output. All 400
  // files take 40 MB, far below the default limit, so no copy is lost to make room.
  for (let wait = 0; wait < 40; wait += 4) {
    const child = spawn(process.execPath, [program, directory, sources]);
    // Listens before the kill, so the event can't be missed. The folder is opened only after the
    // child has ended, or it might still write there.
    const ended = once(child, "close");
    // The first copy is there, and others are being made.
    await once(child.stdout, "data");
    await pause(wait);
    child.kill("SIGKILL");
    await ended;

    const { cache } = openCache({ directory });
    await cache.ready;
    const { ready } = cache.status();
    expect(ready).toBeGreaterThanOrEqual(finished);
    finished = ready;
    // As many files as the index lists: an unfinished or unlisted one would make the number
    // larger.
    expect(readdirSync(directory).filter((name) => name !== "index1970.json")).toHaveLength(ready);
    for (const name of copies(directory)) {
      expect(await cache.acquireKey(name.slice(0, 64))).toBeDefined();
    }
    await cache.close();
  }
});
