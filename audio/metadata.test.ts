import { createHash } from "node:crypto";
import { appendFileSync, readdirSync, readlinkSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { waitFor } from "../shared/testing/wait";
import { readMusicMetadata1500, readTrackBitrate3100 } from "./metadata";
import { createMetadata, issueSink } from "./record";
import { audioFrame, audioFrames, frame, infoFrame, tag, text } from "./testing/mp3-bytes";
import { makeSound, readSound } from "./testing/sounds";

const sha256 = (...parts: (string | Uint8Array)[]) => {
  const hash = createHash("sha256");
  for (const part of parts) hash.update(part);
  return hash.digest("hex");
};

test("real files of several blocks give tags, sound and both digests", async () => {
  const tags = ["-metadata", "title=Größe", "-metadata", "artist=Ärzte", "-metadata", "date=1998"];
  const expected = { title: "Größe", artist: "Ärzte", year: 1998, errors: [] };
  const cbr = makeSound("a.mp3", 100, "-b:a", "320k", "-id3v2_version", "3", "-write_id3v1", "1", ...tags);
  const vbr = makeSound("a.mp3", 60, "-q:a", "0", "-id3v2_version", "4", ...tags);
  const wav = makeSound("a.wav", 10);
  const start = 10 + cbr.readUInt32BE(6);
  const frames = cbr.subarray(start, -128);

  expect(await readSound("a.mp3", cbr)).toMatchObject({
    ...expected,
    bitrate: 320_000,
    bitrateMode: "cbr",
    sha256: sha256(cbr),
    audioHash: sha256("DIZ-AUDIO1500\0mp3\0", frames),
  });
  const read = await readSound("a.mp3", vbr);
  expect(read).toMatchObject({ ...expected, bitrateMode: "vbr", sha256: sha256(vbr) });
  expect(read.durationSec).toBeCloseTo(60, 0);
  expect(await readSound("a.mp3", vbr, { hash: false })).toMatchObject({
    ...read,
    sha256: null,
    audioHash: null,
    soundHash: null,
    mtimeMs: expect.any(Number),
  });

  const format = sha256(wav.subarray(20, 36));
  expect(await readSound("a.wav", wav)).toMatchObject({
    durationSec: 10,
    bitrate: 1_411_200,
    sha256: sha256(wav),
    audioHash: sha256(`DIZ-AUDIO1500\0wav\0fmt-sha256\0${format}\0`, wav.subarray(-1_764_000)),
  });
});

test("the name or the first bytes tell the format", async () => {
  const mp3 = audioFrames(2);
  const wav = Buffer.from("RIFF\x04\0\0\0WAVE", "latin1");
  const cases: [string, Buffer, string | null][] = [
    ["a.MP3", mp3, "mp3"],
    ["a.mp3", wav, "wav"],
    ["a.Wave", mp3, "wav"],
    ["a.wav.bin", mp3, "mp3"],
    ["a", tag(text("TIT2", "A")), "mp3"],
    ["a.txt", Buffer.from("words"), null],
  ];
  for (const [name, bytes, format] of cases)
    expect([name, (await readSound(name, bytes)).format]).toEqual([name, format]);

  const copy = await readSound("copy.part", wav, { sourceName1990: "Album.flac/01 Song.wav" });
  expect(copy).toMatchObject({ format: "wav", errors: ["wav:no-complete-audio"] });
  expect(await readSound("a.txt", Buffer.from("words"))).toMatchObject({
    errors: ["audio:unsupported-format"],
    sha256: sha256("words"),
    audioHash: null,
  });
});

test("no more than 32 issues are listed, each once", () => {
  const meta = createMetadata(0, null);
  const issue = issueSink(meta);
  const codes = Array.from({ length: 40 }, (_, number) => `mp3:${number}`);
  for (const code of [...codes, ...codes]) issue(code);
  expect(meta.errors).toEqual(codes.slice(0, 32));
});

/** A signal that acts at the given step of a reading, as it is asked before each of them. */
function atStep(step: number, act: (controller: AbortController) => void): AbortSignal {
  const controller = new AbortController();
  const { signal } = controller;
  let steps = 0;
  signal.throwIfAborted = () => {
    if (++steps === step) act(controller);
    AbortSignal.prototype.throwIfAborted.call(signal);
  };
  return signal;
}

const long = Buffer.alloc(417 * 20_000, audioFrame());
const cancelled = { name: "AbortError", code: "ABORT_ERR", message: "Music metadata read cancelled" };

test("a file that changes while it is read gives no result", async () => {
  for (let step = 4; step < 16; step += 3) {
    const file = join(testFolder({ "a.mp3": long }), "a.mp3");
    const longer = readMusicMetadata1500(file, { signal: atStep(step, () => appendFileSync(file, "more")) });
    await expect(longer).rejects.toMatchObject({
      code: "EMUSIC_CHANGED",
      message: "Music file changed during metadata read",
    });
    const shorter = readMusicMetadata1500(file, {
      signal: atStep(step, () => truncateSync(file, 1_000_000)),
    });
    await expect(shorter).rejects.toMatchObject({
      code: "EMUSIC_CHANGED",
      message: "Music file changed while hashing",
    });
  }
});

test("a reading can be given up at every step and leaves no file open", async () => {
  const folder = testFolder({ "a.mp3": long });
  const file = join(folder, "a.mp3");
  for (let step = 1; step < 16; step++) {
    const signal = atStep(step, (controller) => controller.abort("enough"));
    await expect(readMusicMetadata1500(file, { signal })).rejects.toMatchObject(cancelled);
  }
  const controller = new AbortController();
  const reading = readMusicMetadata1500(file, { signal: controller.signal });
  controller.abort();
  await expect(reading).rejects.toMatchObject(cancelled);

  await expect(readMusicMetadata1500(folder)).rejects.toMatchObject({
    code: "EMUSIC_FILE",
    message: "Music source is not a supported regular file",
  });
  await expect(readMusicMetadata1500(join(folder, "gone.mp3"))).rejects.toMatchObject({ code: "ENOENT" });
  await waitFor(() => expect(openFiles().filter((path) => path.startsWith(folder))).toEqual([]));
});

function openFiles(): string[] {
  return readdirSync("/proc/self/fd").flatMap((file) => {
    try {
      return [readlinkSync(`/proc/self/fd/${file}`)];
    } catch {
      return [];
    }
  });
}

test("whoever waits for a reading hears of each block, and can end it there", async () => {
  const file = join(testFolder({ "a.mp3": new Uint8Array(3_500_000) }), "a.mp3");
  const onRead = vi.fn();
  await readMusicMetadata1500(file, { onRead });
  expect(onRead.mock.calls.length).toBeGreaterThan(3);
  onRead.mockImplementation(() => {
    throw new Error("Enough");
  });
  await expect(readMusicMetadata1500(file, { onRead })).rejects.toThrow("Enough");
});

test("the bitrate of a remote file costs little, however long the file is", async () => {
  const mixed = Buffer.concat([long, audioFrame(160), long]);
  const counts = (frames: number) => infoFrame(frames, 417 + mixed.length, { name: "Xing" });
  const cover = Buffer.alloc(20_000_000);
  const average = (mixed.length * 8 * 44_100) / (40_001 * 1152);
  const cases: [string, Buffer, number | null][] = [
    ["constant, behind a large cover", Buffer.concat([tag(frame("APIC", cover)), long]), 128_000],
    ["counted by the encoder", Buffer.concat([counts(40_001), mixed]), average],
    ["wrongly counted", Buffer.concat([counts(2), mixed]), 128_000],
    ["changing from the start", Buffer.concat([audioFrames(3), audioFrame(160), long]), null],
    [
      "short and changing",
      Buffer.concat([audioFrame(), audioFrame(160)]),
      ((417 + 522) * 8 * 44_100) / (2 * 1152),
    ],
    ["no sound", Buffer.alloc(5_000_000), null],
    ["empty", Buffer.alloc(0), null],
  ];
  for (const [what, bytes, bitrate] of cases) {
    let fetched = 0;
    const read = async (target: Uint8Array, offset: number, length: number, position: number) => {
      fetched += length;
      return { bytesRead: bytes.copy(target, offset, position, position + length) };
    };
    const found = await readTrackBitrate3100(read, bytes.length, "a.mp3");
    expect([what, found && Math.round(found / 100)]).toEqual([what, bitrate && Math.round(bitrate / 100)]);
    expect(fetched).toBeLessThan(1024 * 1024);
  }

  const failing = async () => {
    throw new Error("offline");
  };
  await expect(readTrackBitrate3100(failing, 1000, "a.mp3")).rejects.toThrow("offline");
  const silent = () => new Promise<never>(() => {});
  await expect(readTrackBitrate3100(silent, 1000, "a.mp3", AbortSignal.timeout(20))).rejects.toMatchObject(
    cancelled,
  );
});
