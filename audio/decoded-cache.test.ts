import { readdirSync, readFileSync, statSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { workerFile } from "../host/processes/worker-file";
import { waitFor } from "../shared/testing/wait";
import { createAlacCache1601, type DecodedAudioOptions, removeAbandonedDecodes } from "./decoded-cache";
import { makeSound } from "./testing/sounds";

/** A worker with this program; `job` is what it is asked for. */
const worker = (code: string) =>
  new URL(
    `data:text/javascript,${encodeURIComponent(`
      import { appendFileSync, existsSync, writeFileSync } from "node:fs";
      import { parentPort, workerData as job } from "node:worker_threads";
      ${code}`)}`,
  );
/** Copies 1,000 bytes for each file and notes the start beside the input. */
const fakeDecoder = worker(`
  appendFileSync(job.input + ".log", "x");
  writeFileSync(job.output, "x".repeat(1000));
  parentPort.postMessage({ ok: true, bytes: 1000 });`);

function openCache(options: DecodedAudioOptions = {}) {
  const userDataPath = join(testFolder(), "Einstellungen");
  const cache = createAlacCache1601(userDataPath, options);
  onTestFinished(() => cache.close());
  /** The decoded files, as far as there are any. */
  const files = () =>
    readdirSync(userDataPath, { recursive: true }).filter((name) => `${name}`.includes(".wav"));
  return { cache, files, userDataPath };
}

function makeInput(content: string | Buffer = "sound") {
  const file = join(testFolder({ input: content }), "input");
  return { file, status: statSync(file), starts: () => readFileSync(`${file}.log`, "utf8").length };
}

test("the real workers decode side by side, and closing deletes what they made", async () => {
  const alac = makeInput(makeSound("a.m4a", 1, "-c:a", "alac"));
  const aiff = makeInput(makeSound("a.aiff", 1));
  const alacCache = openCache();
  const aiffCache = openCache({ workerFile: workerFile("aiff-worker1604") });
  const [decodedAlac, decodedAiff] = await Promise.all([
    alacCache.cache.decode(alac.file, alac.status, 1),
    aiffCache.cache.decode(aiff.file, aiff.status, 1),
  ]);
  expect(decodedAlac).toMatch(/Einstellungen.diz-audio1601-.{6}.[0-9a-f]{64}-[0-9a-f-]{36}\.wav$/);
  expect([statSync(decodedAlac).size, statSync(decodedAiff).size]).toEqual([352_844, 176_444]);

  await alacCache.cache.close();
  expect(readdirSync(alacCache.userDataPath)).toEqual([]);
  await expect(alacCache.cache.decode(alac.file, alac.status)).rejects.toThrow("Audio decoder closed");
});

test("one decode serves all who ask for the same file, until its room is needed", async () => {
  const { cache, files } = openCache({ workerFile: fakeDecoder, maximumBytes: 2500 });
  const [a, b, c] = [makeInput(), makeInput(), makeInput()];
  const [first, second] = await Promise.all([
    cache.acquire(a.file, a.status),
    cache.acquire(a.file, a.status),
  ]);
  expect(second.file).toBe(first.file);
  expect(a.starts()).toBe(1);

  await cache.decode(b.file, b.status);
  first.release();
  first.release();
  await cache.decode(c.file, c.status);
  // The second lease still holds a, so b had to go.
  expect((await cache.acquire(a.file, a.status)).file).toBe(first.file);
  await waitFor(() => expect(files()).toHaveLength(2));
  await cache.decode(b.file, b.status);
  expect([a.starts(), b.starts(), c.starts()]).toEqual([1, 2, 1]);

  utimesSync(a.file, 1, 1);
  await cache.decode(a.file, statSync(a.file));
  expect(a.starts()).toBe(2);
});

test("a failed decode leaves nothing and is tried again", async () => {
  const cases = {
    "Missing ALAC format": `parentPort.postMessage({ ok: false, error: "Missing ALAC format" });`,
    "out of order": `throw new Error("out of order");`,
    "ALAC decoder exited 3": `writeFileSync(job.output + ".tmp", "x"); process.exit(3);`,
  };
  for (const [message, code] of Object.entries(cases)) {
    const once = `
      writeFileSync(job.output, "x");
      if (existsSync(job.input + ".log")) parentPort.postMessage({ ok: true, bytes: 1 });
      else { writeFileSync(job.input + ".log", ""); ${code} }`;
    const { cache, files } = openCache({ workerFile: worker(once) });
    const { file, status } = makeInput();
    await expect(cache.acquire(file, status)).rejects.toMatchObject({ code: "audio_decode_failed", message });
    expect(files()).toEqual([]);
    await cache.decode(file, status);
  }

  const { cache, files } = openCache({
    workerFile: worker(`
    writeFileSync(job.output, "x"); writeFileSync(job.input, "other");
    parentPort.postMessage({ ok: true, bytes: 1 });`),
  });
  const { file, status } = makeInput();
  const changed = await cache.decode(file, status).catch((error) => error);
  expect([changed.message, changed.code, files()]).toEqual(["Audio changed during decoding", undefined, []]);
});

test("a decode that doesn't end is ended: after its time, or when the cache closes", async () => {
  const endless = worker(`appendFileSync(job.output + ".tmp", "x"); setInterval(() => {}, 1000);`);
  const { cache, files } = openCache({ workerFile: endless });
  const { file, status } = makeInput();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const late = expect(cache.decode(file, status)).rejects.toThrow("ALAC decoding timed out");
  while (vi.getTimerCount() === 0) await new Promise(setImmediate);
  vi.advanceTimersByTime(34_999);
  await new Promise(setImmediate);
  vi.advanceTimersByTime(1);
  await late;
  vi.useRealTimers();
  expect(files()).toEqual([]);

  const stopped = expect(cache.decode(file, status)).rejects.toMatchObject({ code: "audio_decode_failed" });
  await waitFor(() => expect(files()).toHaveLength(1));
  await cache.close();
  await stopped;
});

test("what a crash left is deleted at the next start, and nothing else", async () => {
  const folder = testFolder({
    "diz-audio1601-abc123/x.wav": "x",
    "diz-audio1601-def456/x.wav": "x",
    keep: "",
  });
  const removal = removeAbandonedDecodes(folder);
  const cache = createAlacCache1601(folder, { workerFile: fakeDecoder });
  const { file, status } = makeInput();
  const decoded = await cache.decode(file, status);
  await removal;
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^diz-audio1601-/), "keep"]);
  expect(readFileSync(decoded, "utf8")).toHaveLength(1000);
  await cache.close();
  await removeAbandonedDecodes(join(folder, "missing"));
});
