/*
 * Builds Ogg files byte by byte and reads them through readSound, beside real files made for both
 * codecs. The small builders stack up: packets become pages, pages are joined behind an
 * identification page, and a closing page gives the playing time. The tests cover real metadata,
 * comments around huge covers, and the error message for each kind of broken file.
 */
import { expect, test } from "vitest";
import { makeSound, readSound } from "../testing/sounds";

interface PageOptions {
  readonly serial?: number;
  readonly isLast?: boolean;
  readonly granule?: bigint;
  /** Whether the page's last packet goes on in the next page. */
  readonly isOpen?: boolean;
}

function page(
  packets: readonly Buffer[],
  { serial = 7, isLast = false, granule = 0n, isOpen = false }: PageOptions = {},
): Buffer {
  // A packet ends with a segment shorter than 255, even an empty one: 600 bytes give 255, 255, 90,
  // and 510 give 255, 255, 0.
  const segments = packets.flatMap(({ length }) => [
    ...Array(Math.floor(length / 255)).fill(255),
    length % 255,
  ]);
  // Dropping the last segment leaves the packet without an end. This fits only a last packet whose
  // length is a multiple of 255, where the dropped segment is 0; otherwise the table would count
  // fewer bytes than the body has.
  if (isOpen) segments.pop();
  const header = Buffer.alloc(27);
  header.write("OggS");
  header[5] = isLast ? 4 : 0;
  header.writeBigUInt64LE(granule, 6);
  header.writeUInt32LE(serial, 14);
  header[26] = segments.length;
  return Buffer.concat([header, Buffer.from(segments), ...packets]);
}

/** One packet over as many pages as it needs. */
function longPacket(packet: Buffer): Buffer {
  const pages: Buffer[] = [];
  // 65,025 is 255 segments of 255 bytes, the most that one page can list. A full part has to be
  // open, since its closing 0 would be a 256th segment.
  for (let start = 0; start < packet.length; start += 65_025) {
    const part = packet.subarray(start, start + 65_025);
    pages.push(page([part], { isOpen: part.length === 65_025 }));
  }
  return Buffer.concat(pages);
}

const number = (value: number) => Buffer.from(new Uint32Array([value]).buffer);
/**
 * The first number is the length of an empty text that precedes the list. Lengths are counted in
 * characters, so the texts must be ASCII to match their bytes.
 */
const comments = (mark: string, ...texts: string[]) =>
  Buffer.concat([
    Buffer.from(mark),
    number(0),
    number(texts.length),
    ...texts.flatMap((text) => [number(text.length), Buffer.from(text)]),
  ]);

/**
 * 19 bytes is the least that readIdentification accepts for Opus; a test below cuts one off to
 * have it refused.
 */
function opusHead({ channels = 2, preSkip = 312 } = {}): Buffer {
  const head = Buffer.alloc(19);
  head.write("OpusHead");
  head[9] = channels;
  head.writeUInt16LE(preSkip, 10);
  return head;
}

function vorbisHead(rate = 44_100): Buffer {
  const head = Buffer.alloc(30);
  head.write("\x01vorbis");
  head[11] = 2;
  head.writeUInt32LE(rate, 12);
  return head;
}

const sound = Buffer.alloc(250, "audio");
/**
 * With the default pre-skip, 96,312 - 312 leaves 96,000 samples, which is 2 seconds at 48,000 a
 * second.
 */
const end = (options: PageOptions = {}) => page([sound], { isLast: true, granule: 96_312n, ...options });
const opus = (...pages: Buffer[]) => Buffer.concat([page([opusHead()]), ...pages]);
/**
 * Longer than the limit for ordinary header packets, so it passes only because its packet begins
 * as comments.
 */
const cover = `METADATA_BLOCK_PICTURE=${"x".repeat(3_000_000)}`;

test("real files of both codecs are read under either name", async () => {
  const tags = ["title=Größe", "artist=Ärzte", "genre=Punk", "language=deu"];
  const metadata = tags.flatMap((tag) => ["-metadata", tag]);
  const cases: [string, string[], object][] = [
    ["a.ogg", ["-c:a", "libvorbis"], { codec: "vorbis", sampleRate: 44_100 }],
    ["a.opus", ["-c:a", "libopus"], { codec: "opus", sampleRate: 48_000 }],
  ];
  for (const [name, options, expected] of cases) {
    const bytes = makeSound(name, 3, ...options, ...metadata);
    for (const format of ["ogg", "opus"]) {
      const read = await readSound(`b.${format}`, bytes);
      expect(read).toMatchObject({
        ...expected,
        format,
        title: "Größe",
        artist: "Ärzte",
        genres: ["Punk"],
        languages: ["deu"],
        channels: 2,
        errors: [],
        audioHash: null,
      });
      expect(read.durationSec).toBeCloseTo(3, 5);
      // The average is taken over the whole file, with tags and page headers included.
      expect(read.bitrate).toBe(Math.round((bytes.length * 8) / 3));
    }
  }
});

test("tags are found around covers of any size", async () => {
  const long = longPacket(comments("OpusTags", "TITLE=Before", cover, "ARTIST=Behind"));
  const found = { title: "Before", artist: "Behind", durationSec: 2, errors: ["ogg:oversized-comment"] };
  expect(await readSound("a.opus", opus(long, end()))).toMatchObject(found);

  // Comments, setup and the first sound share a page here, so packets must be told apart by
  // segments and not by pages. Vorbis has no pre-skip, hence the full 96,312 in the duration.
  const setup = Buffer.from("\x05vorbis");
  const vorbis = Buffer.concat([
    page([vorbisHead()]),
    page([comments("\x03vorbis", "ALBUM=A"), setup, sound]),
    end(),
  ]);
  expect(await readSound("a.ogg", vorbis)).toMatchObject({
    album: "A",
    durationSec: 96_312 / 44_100,
    errors: [],
  });

  // A cover that fills more pages than are looked at costs only the tags.
  const endless = Array.from({ length: 300 }, () => page([Buffer.alloc(255, "OpusTags")], { isOpen: true }));
  // The page limit of 256 is reached before this packet ends, so it is never handed out and no
  // title is found. The duration comes from the last page and is unaffected.
  expect(await readSound("a.opus", opus(...endless, end()))).toMatchObject({ title: null, durationSec: 2 });
});

test("a broken file is refused by its fault", async () => {
  // The first page takes 47 bytes: 27 of header, 1 segment length and 19 of packet. Cutting at 27
  // therefore loses the segment table, and cutting at 40 part of the body.
  const whole = opus(page([comments("OpusTags"), sound]), end());
  // The cases that end as incomplete have readable headers and fail by their last page: cut short,
  // not marked as last, no samples beyond the pre-skip, a granule too large for a safe integer, or
  // a second stream behind the first.
  const cases: [Buffer, string][] = [
    [Buffer.alloc(0), "Missing Ogg identification"],
    [Buffer.from("OggS"), "Invalid Ogg page"],
    [opus(Buffer.alloc(50, "noise")), "Invalid Ogg page"],
    [whole.subarray(0, 27), "Truncated Ogg segment table"],
    [whole.subarray(0, 40), "Truncated Ogg page body"],
    [
      Buffer.concat([page([Buffer.alloc(255)], { isOpen: true }), end({ serial: 8 })]),
      "Missing Ogg identification",
    ],
    [Buffer.concat([page([Buffer.from("fishead")]), end()]), "Unsupported Ogg audio codec"],
    [Buffer.concat([page([opusHead().subarray(0, 18)]), end()]), "Unsupported Ogg audio codec"],
    [Buffer.concat([page([opusHead({ channels: 0 })]), end()]), "Invalid Ogg audio format"],
    [Buffer.concat([page([vorbisHead(0)]), end()]), "Invalid Ogg audio format"],
    [Buffer.concat([longPacket(Buffer.alloc(1_100_000)), end()]), "Ogg header limit"],
    [opus(page([comments("OpusTags").fill(255, 8, 12)]), end()), "Truncated Ogg comments"],
    [whole.subarray(0, -1), "Incomplete Ogg stream"],
    [opus(end({ isLast: false })), "Incomplete Ogg stream"],
    [opus(end({ granule: 312n })), "Incomplete Ogg stream"],
    [opus(end({ granule: 2n ** 64n - 1n })), "Incomplete Ogg stream"],
    [Buffer.concat([whole, page([opusHead()], { serial: 8 }), end({ serial: 8 })]), "Incomplete Ogg stream"],
  ];
  for (const [bytes, message] of cases) {
    await expect(readSound("a.opus", bytes), message).rejects.toMatchObject({
      code: "invalid_audio",
      message,
    });
  }
});
