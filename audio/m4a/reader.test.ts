import { expect, test } from "vitest";
import { makeSound, readSound } from "../testing/sounds";

type Content = Buffer | string;

/** A box; its content may begin with fields, of which only those that matter are set. */
function box(type: string, ...content: Content[]): Buffer {
  const body = Buffer.concat(content.map((part) => (typeof part === "string" ? Buffer.from(part) : part)));
  return Buffer.concat([bytes(8, { 0: body.length + 8 }), body]).fill(type, 4, 8, "latin1");
}

/** A box whose size stands in 64 bits. */
function longBox(type: string, body: Buffer, size = BigInt(body.length + 16)): Buffer {
  const header = bytes(16, { 0: 1 }).fill(type, 4, 8, "latin1");
  header.writeBigUInt64BE(size, 8);
  return Buffer.concat([header, body]);
}

/** Zeros with 32-bit numbers at the given offsets. */
function bytes(length: number, numbers: Record<number, number> = {}): Buffer {
  const content = Buffer.alloc(length);
  for (const [offset, value] of Object.entries(numbers)) content.writeUInt32BE(value, Number(offset));
  return content;
}

const handler = (kind = "soun") => box("hdlr", bytes(8), kind, bytes(12));
const duration = (timescale = 44_100, units = 88_200) => box("mdhd", bytes(24, { 12: timescale, 16: units }));
const entry = (type = "mp4a", { rate = 44_100, channels = 2 } = {}) =>
  box(type, bytes(28, { 16: (channels << 16) | 16, 24: rate * 65_536 }));
const table = (...entries: Buffer[]) =>
  box("minf", box("stbl", box("stsd", bytes(8, { 4: entries.length }), ...entries)));
const track = (...media: Buffer[]) => box("trak", box("mdia", ...media));
const sound = track(handler(), duration(), table(entry()));
const tags = (...items: Buffer[]) =>
  box("udta", box("meta", bytes(4), handler("mdir"), box("ilst", ...items)));
const item = (type: string, value: Content) => box(type, box("data", bytes(8), value));
const start = box("ftyp", "M4A ");
const audio = box("mdat", bytes(10_000));
const file = (...movie: Buffer[]) => Buffer.concat([start, box("moov", ...movie), audio]);

test("real files of both codecs give their tags and sound, whatever their sample rate", async () => {
  const texts = [
    "title=Größe",
    "album_artist=Various",
    "artist=Ärzte",
    "album=Die Bestie",
    "date=1982-05-01",
  ];
  const metadata = [...texts, "genre=Punk", "track=7/12", "disc=1"].flatMap((text) => ["-metadata", text]);
  const cases: [string[], object][] = [
    [["-c:a", "aac"], { codec: "aac", sampleRate: 44_100 }],
    [
      ["-c:a", "alac", "-sample_fmt", "s16p", "-movflags", "faststart"],
      { codec: "alac", sampleRate: 44_100, bitDepth: 16 },
    ],
    [
      ["-c:a", "alac", "-ar", "96000", "-sample_fmt", "s32p"],
      { codec: "alac", sampleRate: 96_000, bitDepth: 24 },
    ],
  ];
  for (const [options, expected] of cases) {
    const read = await readSound("a.m4a", makeSound("a.m4a", 2, ...options, ...metadata));
    expect(read).toMatchObject({
      ...expected,
      format: "m4a",
      title: "Größe",
      artist: "Ärzte",
      album: "Die Bestie",
      year: 1982,
      trackNumber: "7",
      discNumber: "1",
      genres: ["Punk"],
      channels: 2,
      errors: [],
      audioHash: null,
    });
    expect(read.durationSec).toBeCloseTo(2, 1);
  }
});

test("only the sound track counts, and only tags that say something", async () => {
  const longDuration = box("mdhd", bytes(36, { 0: 1 << 24, 20: 44_100, 28: 88_200 }));
  const plain = {
    title: null,
    durationSec: 2,
    bitrate: 40_000,
    sampleRate: 44_100,
    channels: 2,
    codec: "aac",
  };
  const cases: [Buffer, object][] = [
    [file(sound), plain],
    [file(track(handler("vide")), box("trak"), track(), sound), plain],
    [file(track(handler(), longDuration, table(entry()))), plain],
    [
      file(track(handler(), duration(96_000, 192_000), table(entry("alac", { rate: 0 })))),
      { sampleRate: 96_000 },
    ],
    [
      Buffer.concat([start, box("moov", sound), longBox("mdat", bytes(5000)), box("mdat", bytes(5000))]),
      plain,
    ],
    [Buffer.concat([start, box("moov", sound), bytes(8).fill("mdat", 4), bytes(10_000)]), plain],
    [
      file(
        sound,
        tags(
          item("covr", bytes(3_000_000)),
          item("©nam", bytes(65_537).fill("A")),
          item("©nam", " Song \0"),
          box("©alb"),
          box("©ART", box("data", bytes(7))),
          item("trkn", bytes(8, { 0: 0, 4: 12 << 16 })),
          item("disk", bytes(4, { 0: 2 })),
        ),
      ),
      { title: "Song", artist: null, album: null, trackNumber: null, discNumber: "2" },
    ],
  ];
  for (const [content, expected] of cases) {
    expect(await readSound("a.m4a", content)).toMatchObject({ ...expected, errors: [] });
  }
});

test("what other programs hung behind a file, or a download that broke off, costs neither tags nor length", async () => {
  const whole = makeSound(
    "a.m4a",
    2,
    "-metadata",
    "title=Lied",
    "-metadata",
    "artist=Band",
    "-movflags",
    "faststart",
  );
  const known = await readSound("a.m4a", whole);
  const cases: [Buffer, soundHash: string | null][] = [
    [Buffer.concat([whole, bytes(128).fill("TAG", 0, 3)]), known.soundHash],
    [Buffer.concat([whole, bytes(5)]), known.soundHash],
    [whole.subarray(0, -9), null],
  ];
  for (const [odd, soundHash] of cases) {
    const read = await readSound("a.m4a", odd, { lenient: true });
    const { artist, codec, durationSec, title } = known;
    expect(read).toMatchObject({
      artist,
      codec,
      durationSec,
      title,
      soundHash,
      errors: ["audio:invalid-format"],
    });
  }
});

test("tags stand before a fault, or in a box of QuickTime's kind", async () => {
  const title = item("©nam", "Song");
  const broken = bytes(8, { 0: 99 }).fill("free", 4);
  const meta = (...content: Buffer[]) => box("udta", box("meta", ...content));
  const cases: [Buffer, errors: string[]][] = [
    [meta(handler("mdir"), box("ilst", title)), []],
    [meta(bytes(4), handler("mdir"), box("ilst", title), broken), ["audio:invalid-format"]],
    [meta(bytes(4), handler("mdir"), box("ilst", title, broken)), ["audio:invalid-format"]],
  ];
  for (const [odd, errors] of cases) {
    const read = await readSound("a.m4a", file(sound, odd), { lenient: true });
    expect(read).toMatchObject({ title: "Song", durationSec: 2, errors });
  }
});

test("a broken file is refused by its fault", async () => {
  const nested = (depth: number): Buffer => box("udta", ...(depth > 1 ? [nested(depth - 1)] : []));
  const cases: [Buffer, string][] = [
    [bytes(4), "Invalid MP4 box table"],
    [Buffer.concat([start, bytes(8, { 0: 7 })]), "Invalid MP4 box size"],
    [Buffer.concat([start, bytes(8, { 0: 9 })]), "Invalid MP4 box size"],
    [Buffer.concat([start, bytes(12, { 0: 1 })]), "Truncated MP4 extended box"],
    [Buffer.concat([start, longBox("mdat", bytes(8), 2n ** 53n)]), "MP4 box too large"],
    [Buffer.concat([start, longBox("mdat", bytes(8), 15n)]), "Invalid MP4 box size"],
    [Buffer.concat([start, ...Array(100_000).fill(box("free"))]), "Invalid MP4 box table"],
    [Buffer.concat([box("moov", sound), audio]), "Invalid M4A container"],
    [Buffer.concat([start, audio]), "Invalid M4A container"],
    [Buffer.concat([start, box("moov", sound)]), "Invalid M4A container"],
    [file(track(handler("vide"))), "M4A has no supported audio track"],
    [file(sound, sound), "Multiple audio tracks are not supported in M4A"],
    [file(track(handler(), duration())), "M4A audio description missing"],
    [file(track(handler(), table(entry()))), "M4A audio description missing"],
    [file(track(handler(), box("mdhd", bytes(23)), table(entry()))), "Invalid M4A duration"],
    [file(track(handler(), box("mdhd", bytes(35, { 0: 1 << 24 })), table(entry()))), "Invalid M4A duration"],
    [file(track(handler(), duration(0), table(entry()))), "Invalid M4A timescale"],
    [file(track(handler(), duration(44_100, 0), table(entry()))), "Invalid M4A timescale"],
    [file(track(handler(), duration(), box("minf"))), "M4A codec missing"],
    [
      file(track(handler(), duration(), box("minf", box("stbl", box("stsd", bytes(7)))))),
      "M4A codec missing",
    ],
    [file(track(handler(), duration(), table(entry(), entry()))), "Multiple M4A codec descriptions"],
    [file(track(handler(), duration(), table(box("mp4a", bytes(27))))), "Truncated M4A sample entry"],
    [file(track(handler(), duration(), table(entry("mp4a", { channels: 0 })))), "Invalid M4A audio format"],
    [
      file(track(handler(), duration(600, 1200), table(entry("mp4a", { rate: 0 })))),
      "Invalid M4A audio format",
    ],
    [file(sound, tags(box("©nam", "Title, but no box"))), "Invalid MP4 box size"],
    [file(sound, nested(6)), "M4A metadata nesting limit"],
  ];
  for (const [content, message] of cases) {
    await expect(readSound("a.m4a", content), message).rejects.toMatchObject({
      code: "invalid_audio",
      message,
    });
  }
  expect(await readSound("a.m4a", file(sound, nested(5)))).toMatchObject({ durationSec: 2 });
  await expect(
    readSound("a.m4a", file(track(handler(), duration(), table(entry("drms"))))),
  ).rejects.toMatchObject({
    code: "unsupported_codec",
    message: "Unsupported or protected M4A codec",
  });
});
