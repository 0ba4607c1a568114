import { expect, test } from "vitest";
import { audioFrame, audioFrames, frame, infoFrame, oldTag, syncsafe, tag, text } from "../testing/mp3-bytes";
import { readSound } from "../testing/sounds";
import { mpegHeader } from "./frame-header";
import { createFrameWalk } from "./frames";

const audio = audioFrames(10);
const title = text("TIT2", "Title");
const SECONDS_OF_TEN = (10 * 1152) / 44_100;

/** A tag of volume programs, with its items and, by the flag, a header like its footer. */
function apeTag(hasHeader: boolean): Buffer {
  const mark = Buffer.alloc(32);
  mark.write("APETAGEX");
  mark.writeUInt32LE(2000, 8);
  mark.writeUInt32LE(32 + 300, 12);
  mark.writeUInt32LE(hasHeader ? 0x80000000 : 0, 20);
  return Buffer.concat([...(hasHeader ? [mark] : []), Buffer.alloc(300, "REPLAYGAIN"), mark]);
}

test("the audio keeps its digest whatever tags stand around it", async () => {
  const tagged = Buffer.concat([
    tag(text("TIT2", "New"), { version: 4, footer: true }),
    tag(text("TPE1", "First")),
    audio,
    tag(text("TALB", "Appended"), { version: 4, footer: true }),
    oldTag({ title: "Old", artist: "Old", year: "1987", track: 7, genre: 17 }),
  ]);
  const plain = await readSound("plain.mp3", audio);
  const read = await readSound("tagged.mp3", tagged);

  expect(read).toMatchObject({
    title: "New",
    artist: "First",
    album: "Appended",
    year: 1987,
    trackNumber: "7",
    genres: ["Rock"],
    durationSec: SECONDS_OF_TEN,
    bitrate: 128_000,
    bitrateMode: "cbr",
    errors: [],
    audioHash: plain.audioHash,
  });
  expect(plain.audioHash).toMatch(/^[0-9a-f]{64}$/);
  expect(read.sha256).not.toBe(plain.sha256);

  const lyrics = `LYRICSBEGININD0000200LYR00005${"la".repeat(99)}`;
  const foreign: Buffer[][] = [
    [apeTag(true)],
    [apeTag(false), oldTag({ title: "Old" })],
    [Buffer.from(`${lyrics}${String(lyrics.length).padStart(6, "0")}LYRICS200`), oldTag({})],
    [apeTag(true), Buffer.from("LYRICSBEGINla la laLYRICSEND"), oldTag({})],
  ];
  for (const tags of foreign) {
    const { audioHash, durationSec, errors, soundHash } = plain;
    const read = await readSound("a.mp3", Buffer.concat([audio, ...tags]));
    expect(read).toMatchObject({ audioHash, durationSec, errors, soundHash });
  }
});

test("texts of all tag versions and encodings are read", async () => {
  const short = (id: string, value: string) =>
    Buffer.concat([Buffer.from(id), Buffer.from([0, 0, value.length + 1, 0]), Buffer.from(value)]);
  const utf16 = (value: string, bigEndian = false) => {
    const bytes = Buffer.from(value, "utf16le");
    return bigEndian ? bytes.swap16() : bytes;
  };
  const cases: [Buffer, object][] = [
    [
      tag(Buffer.concat([short("TT2", "Two"), short("TCO", "(17)(CR)Live")]), { version: 2 }),
      { title: "Two", genres: ["Rock", "Cover", "Live"] },
    ],
    [tag(frame("TIT2", Buffer.concat([Buffer.from([1, 0xff, 0xfe]), utf16("Größe\0")]))), { title: "Größe" }],
    [
      tag(frame("TIT2", Buffer.concat([Buffer.from([1, 0xfe, 0xff]), utf16("Größe", true)]))),
      { title: "Größe" },
    ],
    [tag(frame("TIT2", Buffer.concat([Buffer.from([1]), utf16("Größe")]))), { title: "Größe" }],
    [tag(frame("TIT2", Buffer.concat([Buffer.from([2]), utf16("Größe", true)]))), { title: "Größe" }],
    [tag(frame("TIT2", Buffer.from("\x03Größe")), { version: 4 }), { title: "Größe" }],
    [tag(text("TXXX", "LANGUAGES\0eng;deu")), { languages: ["eng", "deu"] }],
    [
      tag(Buffer.concat([text("TLAN", "engdeu"), text("TPOS", "1/2"), text("TDRC", "1994-05-01")])),
      { languages: ["eng", "deu"], discNumber: "1/2", year: 1994 },
    ],
    // The second of two values that name a field is no second chance, but an invalid first one is no value.
    [
      tag(
        Buffer.concat([
          text("TYER", "94"),
          text("TDRC", "1995"),
          text("TYER", "1996"),
          text("TIT2", "A"),
          text("TIT2", "B"),
        ]),
      ),
      { year: 1995, title: "A" },
    ],
    // An unsynchronised tag, its extended header included.
    [
      tag(
        Buffer.concat([
          Buffer.from([0, 0, 0, 6, 0, 0, 0, 0, 0, 0]),
          frame("TIT2", Buffer.from("\0\xff\0A", "latin1"), { size: 3 }),
        ]),
        { flags: 0xc0 },
      ),
      { title: "ÿA" },
    ],
    // A frame of version 2.4 with group, data length and unsynchronisation.
    [
      tag(frame("TIT2", Buffer.from("\x01\0\0\0\x03\0\xff\0A", "latin1"), { flags: 0x43 }), { version: 4 }),
      { title: "ÿA" },
    ],
    // Version 2.4 with plain sizes, of which one would be sound in both ways, and one with a sound size.
    [
      tag(
        Buffer.concat([
          frame("APIC", Buffer.alloc(300, 1)),
          frame("COMM", Buffer.alloc(145, 1)),
          frame("PRIV", Buffer.alloc(300, 1), { size: Buffer.from(syncsafe(300)).readUInt32BE() }),
          title,
        ]),
        { version: 4 },
      ),
      { title: "Title" },
    ],
    [
      tag(Buffer.concat([Buffer.from([...syncsafe(6), 1, 0]), title]), { version: 4, flags: 0x40 }),
      { title: "Title" },
    ],
  ];
  for (const [bytes, expected] of cases) {
    expect(await readSound("a.mp3", Buffer.concat([bytes, audio]))).toMatchObject({
      ...expected,
      errors: [],
      bitrate: 128_000,
    });
  }
});

test("each fault of a tag is named, and costs only what it hides", async () => {
  const appended = tag(title, { version: 4, footer: true });
  const farBefore = Buffer.concat([appended.subarray(0, -4), Buffer.from(syncsafe(90_000))]);
  const proven = { bitrate: 128_000, audioHash: expect.any(String) };
  const lost = { bitrate: null, durationSec: null, audioHash: null, sha256: expect.any(String) };
  const noAudio = "mp3:no-complete-audio";
  const cases: [Buffer[], string[], object][] = [
    [
      [tag(frame("TIT2", Buffer.from([3, 0xc3]))), audio],
      ["id3:invalid-or-empty-text"],
      { ...proven, title: null },
    ],
    [[tag(frame("TIT2", Buffer.from("\x09A"))), audio], ["id3:invalid-or-empty-text"], proven],
    [[tag(title, { version: 5 }), audio], ["id3v2:invalid-header", noAudio], lost],
    [
      [tag(title, { size: 90_000 }), audio, oldTag({ title: "Old" })],
      ["id3v2:truncated-tag", noAudio],
      { ...lost, title: "Old" },
    ],
    [[tag(title, { flags: 0x10 }), audio], ["id3v2:unsupported-flags"], { ...proven, title: null }],
    [[tag(title, { version: 2, flags: 0x40 }), audio], ["id3v2:compressed-tag"], proven],
    [[tag(title, { version: 4, flags: 0x10 }), audio], ["id3v2:invalid-footer", noAudio], lost],
    [
      [tag(Buffer.alloc(1024 * 1024 + 1, title), { flags: 0x80 }), audio],
      ["id3v2:oversized-unsynchronised-tag"],
      proven,
    ],
    [[tag(title, { flags: 0x40 }), audio], ["id3v2:invalid-extended-header"], proven],
    [
      [tag(Buffer.concat([title, Buffer.from("TPE1")])), audio],
      ["id3v2:truncated-frame-header"],
      { ...proven, title: "Title" },
    ],
    [
      [
        tag(Buffer.concat([text("tpe1", "A"), frame("TALB", Buffer.alloc(0)), text("TT2\0", "Title")])),
        audio,
      ],
      ["id3v2:invalid-frame-id", "id3v2:invalid-frame-size"],
      { ...proven, title: "Title" },
    ],
    [[tag(frame("TIT2", Buffer.from("\0A"), { size: 90 })), audio], ["id3v2:invalid-frame-size"], proven],
    [[tag(frame("TIT2", Buffer.alloc(0))), audio], ["id3v2:invalid-frame-size"], proven],
    [
      [tag(Buffer.concat([frame("TPE1", Buffer.alloc(65_537)), title])), audio],
      ["id3v2:oversized-text-frame"],
      { ...proven, title: "Title" },
    ],
    [
      [tag(Buffer.concat([text("TPE1", "A", 0x80), title])), audio],
      ["id3v2:compressed-or-encrypted-frame"],
      { ...proven, title: "Title" },
    ],
    [
      [tag(Buffer.concat([frame("TPE1", Buffer.alloc(1), { flags: 0x20 }), title])), audio],
      ["id3v2:invalid-frame-prefix"],
      { ...proven, title: "Title" },
    ],
    [
      [tag(Buffer.concat([...Array(4096).fill(text("TCOM", "A")), title])), audio],
      ["id3v2:frame-limit"],
      { ...proven, title: null },
    ],
    [[...Array(7).fill(tag(title)), audio], [], proven],
    [[...Array(8).fill(tag(title)), audio], ["id3v2:tag-limit", noAudio], { ...lost, title: "Title" }],
    [[audio, farBefore], ["id3v2:invalid-trailing-tag", noAudio], lost],
    [[audio, appended.subarray(1)], ["id3v2:invalid-trailing-tag", noAudio], lost],
  ];
  for (const [parts, errors, expected] of cases) {
    expect(await readSound("a.mp3", Buffer.concat(parts))).toMatchObject({ ...expected, errors });
  }
});

test("playing time and bitrate come from the frames, checked against the encoder's counts", async () => {
  const mixed = Buffer.concat([audio, audioFrame(160)]);
  const all = audio.length + 417;
  const vbri = audioFrame();
  vbri.write("VBRI", 36, "latin1");
  vbri.writeUInt16BE(1, 40);
  vbri.writeUInt32BE(all, 46);
  vbri.writeUInt32BE(10, 50);
  const oldVbri = Buffer.from(vbri).fill(2, 40, 42);
  const sound = (kilobits: number, seconds = SECONDS_OF_TEN) => ({
    bitrate: kilobits * 1000,
    durationSec: seconds,
    audioHash: expect.any(String),
  });
  const lost = { bitrate: null, durationSec: null, audioHash: null };
  const unproven = { ...sound(128), audioHash: null };
  const cases: [Buffer[], string[], object][] = [
    [[mixed], [], { bitrateMode: "vbr", bitrate: (mixed.length * 8 * 44_100) / (11 * 1152) }],
    [[infoFrame(10, all), audio], [], { ...sound(128), bitrateMode: "cbr" }],
    [
      [infoFrame(10, audio.length + 522, { kilobits: 160 }), audio],
      [],
      { ...sound(128), bitrateMode: "cbr" },
    ],
    [[infoFrame(11, all), audio], [], sound(128, (11 * 1152) / 44_100)],
    [[infoFrame(10, 0, { flags: 1 }), audio], [], sound(128)],
    [[vbri, audio], [], sound(128)],
    [[audioFrame()], [], sound(128, 1152 / 44_100)],
    [
      [Buffer.alloc(5000, "noise"), audio],
      ["mp3:leading-nonaudio-bytes"],
      { ...sound(128), audioHash: null },
    ],
    [[Buffer.alloc(0)], ["mp3:no-complete-audio"], lost],
    [[Buffer.alloc(70_000), audio], ["mp3:no-mpeg-audio"], lost],
    // A frame without a stated bitrate has no known length.
    [[Buffer.alloc(4000, Buffer.from([0xff, 0xfb, 0, 0]))], ["mp3:no-mpeg-audio"], lost],
    [[audio, Buffer.alloc(50), audio], ["mp3:invalid-or-trailing-frame"], lost],
    // All whole frames count, also those of a file that was cut or has a header that counts wrong.
    [[audio, Buffer.from([0xff, 0xfb])], ["mp3:invalid-or-trailing-frame"], unproven],
    [[audio, audio.subarray(0, 400)], ["mp3:truncated-frame"], unproven],
    [[infoFrame(11, all + 417), audio, audio.subarray(0, 400)], ["mp3:truncated-frame"], unproven],
    [[infoFrame(0, all), audio], ["mp3:invalid-vbr-header"], unproven],
    [[infoFrame(10, 0), audio], ["mp3:invalid-vbr-header"], unproven],
    [[oldVbri, audio], ["mp3:invalid-vbr-header"], unproven],
    [[infoFrame(9, all), audio], ["mp3:vbr-frame-count-mismatch"], unproven],
    [[infoFrame(10, all + 1), audio], ["mp3:vbr-byte-count-mismatch"], unproven],
  ];
  for (const [parts, errors, expected] of cases) {
    for (const hash of [true, false]) {
      const read = await readSound("a.mp3", Buffer.concat(parts), { hash });
      expect(read).toMatchObject({ ...expected, errors, ...(!hash && { audioHash: null, sha256: null }) });
    }
  }
});

function walk(frames: Buffer, end: number) {
  const header = mpegHeader(frames);
  if (!header) throw new Error("No header");
  const issues: string[] = [];
  const first = { position: 0, header, vbr: undefined };
  return { issues, ...createFrameWalk(first, { start: 0, end }, (code) => issues.push(code)) };
}

test("the frames are the same in pieces of any size", () => {
  const frames = Buffer.concat([audio, audioFrame(160), audio]);
  for (const length of [1, 3, 418, 600, frames.length]) {
    const { take, finish, totals } = walk(frames, frames.length);
    for (let start = 0; start < frames.length; start += length) take(frames.subarray(start, start + length));
    expect([length, finish(), totals.frames, totals.bytes]).toEqual([length, true, 21, frames.length]);
  }
});

test("frames without end are given up", () => {
  // The shortest frames that there are: 24 bytes.
  const frames = Buffer.alloc(24_000, Buffer.concat([Buffer.from([0xff, 0xf3, 0x14, 0]), Buffer.alloc(20)]));
  const { take, finish, issues } = walk(frames, 2 ** 40);
  let pieces = 1;
  while (take(frames)) pieces++;
  expect([pieces, finish(), issues]).toEqual([10_001, false, ["mp3:frame-limit"]]);
});
