import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { wave } from "../scan/testing/test-library";
import { createReaders } from "./readers";

function startReaders() {
  const readers = createReaders();
  onTestFinished(readers.close);
  return readers;
}

test("songs are read beside each other, and one that can't be read keeps none of the others", async () => {
  const readers = startReaders();
  const folder = testFolder({ "a.wav": wave(1), "b.wav": wave(2), "empty.mp3": "" });
  const watch = { onProgress: () => {} };
  const [songs, others] = await Promise.all([
    readers.readSongs(folder, ["a.wav", "gone.mp3", "../a.wav", "empty.mp3"], watch),
    readers.readSongs(folder, ["b.wav"], watch),
  ]);
  expect(songs).toMatchObject([
    { metadata: { format: "wav", size: 4044 }, status: { size: 4044 } },
    { code: "ENOENT", rootUnavailable1970: false },
    { code: "invalid_path" },
    { status: { size: 0 } },
  ]);
  expect(others).toMatchObject([{ metadata: { format: "wav" } }]);
  const [lost] = await readers.readSongs(join(folder, "gone"), ["a.wav"], watch);
  expect(lost).toMatchObject({ code: "ENOENT", rootUnavailable1970: true });
});

test("a reading ends at once when nobody waits for it, and the next one isn't held up", async () => {
  const readers = startReaders();
  const folder = testFolder();
  const long = join(folder, "long.wav");
  writeFileSync(long, wave(1));
  // Nobody has the time to digest so many copies.
  const paths = Array<string>(1_000_000).fill("long.wav");
  const stopped = new AbortController();
  const reading = readers.readSongs(folder, paths, {
    onProgress: () => stopped.abort(),
    signal: stopped.signal,
  });
  await expect(reading).rejects.toThrow("ended");
  const refused = readers.readSongs(folder, paths, { onProgress: () => {}, signal: stopped.signal });
  await expect(refused).rejects.toBe(stopped.signal.reason);
  const late = readers.readSongs(folder, paths, {
    onProgress() {
      throw new Error("too late");
    },
  });
  await expect(late).rejects.toThrow("too late");
  expect(await readers.readSongs(folder, ["long.wav"], { onProgress: () => {} })).toHaveLength(1);
});
