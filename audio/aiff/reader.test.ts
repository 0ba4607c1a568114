import { expect, test } from "vitest";
import { tag, text } from "../testing/mp3-bytes";
import { makeSound, readSound } from "../testing/sounds";

function chunk(id: string, content: Buffer | string, size?: number): Buffer {
  const data = Buffer.from(content);
  const header = Buffer.alloc(8);
  header.write(id);
  header.writeUInt32BE(size ?? data.length, 4);
  return Buffer.concat([header, data, Buffer.alloc(data.length % 2)]);
}

function form(
  chunks: readonly Buffer[],
  { type = "AIFF", size = undefined as number | undefined } = {},
): Buffer {
  return chunk("FORM", Buffer.concat([Buffer.from(type), ...chunks]), size);
}

interface Description {
  channels?: number;
  frames?: number;
  bits?: number;
  rate?: number;
  /** Sign and exponent of the rate. */
  exponent?: number;
}

/** A rate below 32,768 needs one less in the exponent, as its first bit must stand in front. */
function description(
  { channels = 2, frames = 1000, bits = 16, rate = 44_100, exponent = 16_383 + 15 }: Description = {},
  coding = "",
): Buffer {
  const data = Buffer.alloc(18);
  data.writeUInt16BE(channels, 0);
  data.writeUInt32BE(frames, 2);
  data.writeUInt16BE(bits, 6);
  data.writeUInt16BE(exponent, 8);
  data.writeBigUInt64BE(BigInt(rate) << 48n, 10);
  return chunk("COMM", Buffer.concat([data, Buffer.from(coding)]));
}

const samples = chunk("SSND", Buffer.alloc(8 + 4000));

test("the samples of real files lie where the record says", async () => {
  const cases: [string, string[], object][] = [
    ["a.aiff", [], { bits: 16, littleEndian: false }],
    ["a.aif", ["-c:a", "pcm_s24be", "-ar", "192000"], { bits: 24, littleEndian: false, sampleRate: 192_000 }],
    ["a.aifc", ["-f", "aiff", "-c:a", "pcm_s16le"], { bits: 16, littleEndian: true }],
  ];
  for (const [name, options, expected] of cases) {
    const bytes = makeSound(name, 1, "-metadata", "title=Größen", ...options);
    const read = await readSound(name, bytes);
    const layout = { channels: 2, sampleRate: 44_100, ...expected, frames: read.aiff1604?.sampleRate };
    expect(read).toMatchObject({
      format: "aiff",
      codec: "aiff-pcm",
      title: "Größen",
      durationSec: 1,
      channels: 2,
      aiff1604: layout,
      bitDepth: read.aiff1604?.bits,
      bitrate: (read.aiff1604?.dataBytes ?? 0) * 8,
      audioHash: null,
      errors: [],
    });
    const { dataBytes = 0, dataStart = 0 } = read.aiff1604 ?? {};
    expect(dataStart + dataBytes).toBe(bytes.length);
  }
});

test("texts are taken as they stand, and samples may begin later in their chunk", async () => {
  const shifted = Buffer.alloc(8 + 100 + 4000);
  shifted.writeUInt32BE(100);
  const parts = [
    chunk("NAME", Buffer.alloc(65_537, "A")),
    chunk("NAME", "\0"),
    chunk("NAME", " Song\0"),
    chunk("NAME", "Other"),
    chunk("AUTH", "Ärzte"),
    chunk("SSND", shifted),
    description({ frames: 1 }),
    description({}, "later"),
  ];
  const dataStart = form(parts.slice(0, 5)).length + 8 + 8 + 100;
  expect(await readSound("a.aiff", Buffer.concat([form(parts), Buffer.alloc(50)]))).toMatchObject({
    title: " Song",
    artist: "Ärzte",
    bitrate: 2 * 44_100 * 16,
    aiff1604: { frames: 1000, dataStart, dataBytes: 4000 },
  });

  const tags = Buffer.concat([text("TIT2", "Song"), text("TALB", "Platte"), text("TRCK", "3/9")]);
  const tagged = form([description(), samples, chunk("ID3 ", tag(tags))]);
  expect(await readSound("a.aiff", tagged)).toMatchObject({
    title: "Song",
    album: "Platte",
    trackNumber: "3/9",
    errors: [],
  });
});

test("a broken file is refused by its fault", async () => {
  const unsupported = "Unsupported AIFF PCM configuration";
  const cases: [Buffer, string][] = [
    [Buffer.from("FORM\0\0\0\0AI"), "Invalid AIFF container"],
    [form([description(), samples], { type: "8SVX" }), "Invalid AIFF container"],
    [form([description(), samples]).subarray(0, -1), "Invalid AIFF container"],
    [form([description(), chunk("SSND", samples, 90_000)]), "Truncated AIFF chunk"],
    [form([chunk("COMM", Buffer.alloc(17)), samples]), "Invalid AIFF description"],
    [form([description(), samples], { type: "AIFC" }), "Invalid AIFF description"],
    [form([description(), chunk("SSND", Buffer.alloc(7))]), "Invalid AIFF sound chunk"],
    [form([description(), chunk("SSND", Buffer.alloc(8, 1))]), "Invalid AIFF sound offset"],
    [form([description({ frames: 1001 }), samples]), "Incomplete AIFF samples"],
    [form([description()]), unsupported],
    [form([samples]), unsupported],
    [form([...Array(65_536).fill(chunk("junk", "")), description(), samples]), unsupported],
    [form([description({ bits: 12 }), samples]), unsupported],
    [form([description({ channels: 0 }), samples]), unsupported],
    [form([description({ channels: 9 }), samples]), unsupported],
    [form([description({ frames: 0 }), samples]), unsupported],
    [form([description({ exponent: 0x8000 + 16_383 + 15 }), samples]), unsupported],
    [form([description({ exponent: 0x7fff }), samples]), unsupported],
    [form([description({ rate: 7999 * 8, exponent: 16_383 + 12 }), samples]), unsupported],
  ];
  for (const [bytes, message] of cases) {
    await expect(readSound("a.aiff", bytes), message).rejects.toMatchObject({
      code: "invalid_audio",
      message,
    });
  }
  const compressed = form([description({}, "ima4"), samples], { type: "AIFC" });
  await expect(readSound("a.aifc", compressed)).rejects.toMatchObject({
    code: "unsupported_codec",
    message: "Unsupported compressed AIFF codec",
  });
  const slowest = description({ rate: 8000 * 8, exponent: 16_383 + 12 });
  expect(await readSound("a.aiff", form([slowest, samples]))).toMatchObject({ sampleRate: 8000 });
});
