import { expect, test } from "vitest";
import { makeSound, readSound } from "../testing/sounds";

function block(type: number, content: Buffer, { isLast = false, size = content.length } = {}): Buffer {
  const header = Buffer.alloc(4);
  header.writeUInt32BE(size);
  header[0] = type | (isLast ? 128 : 0);
  return Buffer.concat([header, content]);
}

function streamInfo({ rate = 44_100, samples = 88_200 } = {}): Buffer {
  const content = Buffer.alloc(34);
  // Two channels of 16 bits.
  const word = (BigInt(rate) << 44n) | (1n << 41n) | (15n << 36n) | BigInt(samples);
  content.writeBigUInt64BE(word, 10);
  return block(0, content);
}

function comments(...texts: string[]): Buffer {
  const parts = ["vendor", ...texts].map((text) => [number(Buffer.byteLength(text)), Buffer.from(text)]);
  parts.splice(1, 0, [number(texts.length)]);
  return block(4, Buffer.concat(parts.flat()));
}

const number = (value: number) => Buffer.from(new Uint32Array([value]).buffer);
const file = (...parts: Buffer[]) => Buffer.concat([Buffer.from("fLaC"), ...parts]);
const end = block(1, Buffer.alloc(8), { isLast: true });
const audio = Buffer.alloc(10_000, "audio");

test("tags and sound of a real file are read past a large cover", async () => {
  const tags = ["-metadata", "TITLE=Größe", "-metadata", "album_artist=Various", "-metadata", "ARTIST=Ärzte"];
  const sound = makeSound("a.flac", 2, "-sample_fmt", "s32", "-ar", "96000", ...tags);
  const cover = block(6, Buffer.alloc(5_000_000));
  const read = await readSound("a.flac", Buffer.concat([sound.subarray(0, 42), cover, sound.subarray(42)]));
  expect(read).toMatchObject({
    format: "flac",
    codec: "flac",
    title: "Größe",
    artist: "Ärzte",
    sampleRate: 96_000,
    channels: 2,
    bitDepth: 24,
    durationSec: 2,
    audioHash: null,
    errors: [],
  });
  expect(read.bitrate).toBeGreaterThan(1_000_000);
  expect(read.bitrate).toBeLessThan((sound.length * 8) / 2);
});

test("what the encoder couldn't know is left out, and a long comment is passed over", async () => {
  const cases: [Buffer, object][] = [
    [file(streamInfo(), end, audio), { durationSec: 2, bitrate: 40_000, errors: [] }],
    [
      file(streamInfo({ samples: 2 ** 36 - 1 }), end, audio),
      { durationSec: (2 ** 36 - 1) / 44_100, bitrate: null },
    ],
    [file(streamInfo({ samples: 0 }), end, audio), { durationSec: null, bitrate: null, sampleRate: 44_100 }],
    [
      file(streamInfo(), comments(`LYRICS=${"la".repeat(35_000)}`, "title=Song"), end, audio),
      { title: "Song", errors: ["flac:oversized-comment"] },
    ],
  ];
  for (const [bytes, expected] of cases) expect(await readSound("a.flac", bytes)).toMatchObject(expected);
});

test("a broken file is refused by its fault", async () => {
  const cases: [Buffer, string][] = [
    [Buffer.from("ID3\x03"), "Invalid FLAC signature"],
    [file(), "Truncated FLAC block"],
    [file(streamInfo(), Buffer.from([1, 0])), "Truncated FLAC block"],
    [file(end, audio), "Invalid FLAC metadata"],
    [file(streamInfo(), block(127, Buffer.alloc(8)), end, audio), "Invalid FLAC metadata"],
    [file(streamInfo(), block(1, Buffer.alloc(8), { size: 90_000 }), end, audio), "Invalid FLAC metadata"],
    [file(block(0, Buffer.alloc(33)), end, audio), "Invalid FLAC STREAMINFO"],
    [file(streamInfo(), streamInfo(), end, audio), "Invalid FLAC STREAMINFO"],
    [file(streamInfo({ rate: 0 }), end, audio), "Invalid FLAC sample rate"],
    [file(streamInfo(), ...Array(4095).fill(block(1, Buffer.alloc(0))), end, audio), "FLAC metadata limit"],
    [file(streamInfo(), end), "FLAC has no audio frames"],
  ];
  for (const [bytes, message] of cases) {
    await expect(readSound("a.flac", bytes)).rejects.toMatchObject({ code: "invalid_audio", message });
  }
});
