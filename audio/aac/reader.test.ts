import { expect, test } from "vitest";
import { readTrackBitrate3100 } from "../metadata";
import { oldTag, tag, text } from "../testing/mp3-bytes";
import { makeSound, readSound } from "../testing/sounds";

interface FrameOptions {
  readonly rateIndex?: number;
  readonly channels?: number;
  readonly length?: number;
  /** Raw data blocks after the first one. */
  readonly furtherBlocks?: number;
  readonly hasCrc?: boolean;
}

function frame({
  rateIndex = 4,
  channels = 2,
  length = 500,
  furtherBlocks = 0,
  hasCrc,
}: FrameOptions = {}): Buffer {
  const bytes = Buffer.alloc(500);
  bytes.writeUInt32BE(
    (0xfff00000 | ((hasCrc ? 0 : 1) << 16) | (rateIndex << 10) | (channels << 6) | (length >> 11)) >>> 0,
  );
  bytes.writeUInt16BE((length & 0x7ff) << 5, 4);
  bytes[6] = furtherBlocks;
  return bytes;
}

const frames = Buffer.concat(Array(10).fill(frame()));
const SECONDS_OF_TEN = (10 * 1024) / 44_100;

test("the frames tell the sound, whatever tags stand around them, and a tag in front the names", async () => {
  const leading = tag(text("TIT2", "Wellen"), { version: 4, footer: true });
  const cases: [Buffer[], object][] = [
    [[frames], { durationSec: SECONDS_OF_TEN, title: null }],
    [[leading, frames, oldTag({ title: "Unread" })], { durationSec: SECONDS_OF_TEN, title: "Wellen" }],
    [[frame({ furtherBlocks: 3, hasCrc: true })], { durationSec: (4 * 1024) / 44_100, title: null }],
  ];
  for (const [parts, expected] of cases) {
    for (const hash of [true, false]) {
      const read = await readSound("a.aac", Buffer.concat(parts), { hash });
      const bytes = (parts[1] ?? parts[0])?.length ?? 0;
      const bitrate = Math.round((bytes * 8) / (read.durationSec ?? 0));
      const sound = { codec: "aac", sampleRate: 44_100, channels: 2, bitrate };
      expect(read).toMatchObject({ ...expected, ...sound, audioHash: null, errors: [] });
    }
  }
  const real = await readSound("a.aac", makeSound("a.aac", 60, "-b:a", "256k"));
  expect(real).toMatchObject({ sampleRate: 44_100, channels: 2 });
  expect(real.durationSec).toBeCloseTo(60, 0);
});

test("a broken file is refused by its fault", async () => {
  const tagged = (size: number[]) => Buffer.concat([Buffer.from("ID3\x04\0\0"), Buffer.from(size), frames]);
  const cases: [Buffer[], string][] = [
    [[Buffer.alloc(0)], "Incomplete AAC stream"],
    [[tagged([0, 0, 100, 0])], "Incomplete AAC stream"],
    [[tagged([0, 0, 0, 128])], "Invalid AAC ID3 prefix"],
    [[frames, Buffer.from("TAG")], "Invalid AAC ADTS frame"],
    [[frames, frame().subarray(0, 499)], "Invalid AAC audio format"],
    [[frames, frame({ channels: 1 })], "Invalid AAC audio format"],
    [[frames, frame({ rateIndex: 3 })], "Invalid AAC audio format"],
    [[frame({ rateIndex: 13 })], "Invalid AAC audio format"],
    [[frame({ channels: 0 })], "Invalid AAC audio format"],
    [[frame({ length: 6 })], "Invalid AAC audio format"],
    [[frame({ length: 8, hasCrc: true })], "Invalid AAC audio format"],
    // The fault is found while more of the file is on its way.
    [[Buffer.alloc(500 * 10_000, frame()), Buffer.alloc(5_000_000)], "Invalid AAC ADTS frame"],
  ];
  for (const [parts, message] of cases) {
    for (const hash of [true, false]) {
      const reading = readSound("a.aac", Buffer.concat(parts), { hash });
      await expect(reading, message).rejects.toMatchObject({ code: "invalid_audio", message });
    }
  }
});

test("the bitrate of a long remote file comes from its first part", async () => {
  const long = Buffer.alloc(500 * 10_000, frame());
  let fetched = 0;
  const read = async (target: Uint8Array, offset: number, length: number, position: number) => {
    fetched += length;
    return { bytesRead: long.copy(target, offset, position, position + length) };
  };
  expect(await readTrackBitrate3100(read, long.length, "a.aac")).toBe(Math.round((500 * 8 * 44_100) / 1024));
  expect(fetched).toBeLessThan(1024 * 1024);
});
