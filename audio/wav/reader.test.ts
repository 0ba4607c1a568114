import { expect, test } from "vitest";
import { tag, text } from "../testing/mp3-bytes";
import { readSound } from "../testing/sounds";

function chunk(id: string, content: Uint8Array | string, size?: number): Buffer {
  const data = Buffer.from(content);
  const header = Buffer.alloc(8);
  header.write(id, "latin1");
  header.writeUInt32LE(size ?? data.length, 4);
  return Buffer.concat([header, data, Buffer.alloc(data.length % 2)]);
}

function riff(chunks: readonly Buffer[], size?: number): Buffer {
  return chunk("RIFF", Buffer.concat([Buffer.from("WAVE"), ...chunks]), size);
}

interface Format {
  codec?: number;
  channels?: number;
  rate?: number;
  bytes?: number;
  align?: number;
  bits?: number;
}

function format(
  { codec = 1, channels = 2, rate = 8000, bits = 16, ...lies }: Format = {},
  extension = "",
): Buffer {
  const align = lies.align ?? channels * Math.ceil(bits / 8);
  const data = Buffer.alloc(16);
  data.writeUInt16LE(codec, 0);
  data.writeUInt16LE(channels, 2);
  data.writeUInt32LE(rate, 4);
  data.writeUInt32LE(lies.bytes ?? rate * align, 8);
  data.writeUInt16LE(align, 12);
  data.writeUInt16LE(bits, 14);
  return chunk("fmt ", Buffer.concat([data, Buffer.from(extension, "hex")]));
}

const info = (...entries: Buffer[]) => chunk("LIST", Buffer.concat([Buffer.from("INFO"), ...entries]));
const samples = chunk("data", Buffer.alloc(16_000, "wave"));
const seconds = (count: number) => Buffer.from(new Uint32Array([count * 8000]).buffer);

test("tags come from the list of texts and from an embedded ID3 tag, without touching the audio's digest", async () => {
  const plain = await readSound("plain.wav", riff([format(), samples]));
  const texts = info(
    chunk("INAM", "Größe\0"),
    chunk("IART", Buffer.from("Bj\xf6rk", "latin1")),
    chunk("ICRD", "1999-05-01"),
    chunk("IGNR", "17"),
    chunk("ILNG", "engdeu"),
    chunk("ITRK", ""),
  );
  const embedded = chunk("id3 ", tag(Buffer.concat([text("TIT2", "Late"), text("TRCK", "3/9")])));
  const tagged = Buffer.concat([riff([texts, samples, embedded, format()]), Buffer.from("behind the end")]);

  expect(await readSound("tagged.wav", tagged)).toMatchObject({
    format: "wav",
    title: "Größe",
    artist: "Björk",
    year: 1999,
    trackNumber: "3/9",
    genres: ["Rock"],
    languages: ["eng", "deu"],
    durationSec: 0.5,
    bitrate: 256_000,
    errors: [],
    audioHash: plain.audioHash,
  });

  const numbers = (...keys: string[]) => info(...keys.map((key, index) => chunk(key, `${index + 3}`)));
  const cases: [Buffer, object][] = [
    [numbers("IPRT"), { trackNumber: "3", discNumber: null }],
    [numbers("IPRT", "ITRK"), { trackNumber: "4", discNumber: "3" }],
  ];
  for (const [list, expected] of cases)
    expect(await readSound("a.wav", riff([format(), list, samples]))).toMatchObject(expected);

  const otherFormat = await readSound("other.wav", riff([format({}, "0000"), samples]));
  expect(otherFormat).toMatchObject({ durationSec: 0.5, errors: [] });
  expect(otherFormat.audioHash).not.toBe(plain.audioHash);
});

test("each kind of samples is measured in its own way, and each fault is named", async () => {
  const float = "16002000030000000300000000001000800000aa00389b71";
  const mpeg = { codec: 0x55, bits: 0, align: 1, bytes: 16_000 };
  const whole = riff([format(), samples]);
  const proven = { durationSec: 0.5, audioHash: expect.any(String) };
  const lost = { durationSec: null, bitrate: null, audioHash: null, sha256: expect.any(String) };
  const broken = "wav:no-complete-audio";
  const cases: [Buffer, string[], object][] = [
    [riff([format({ codec: 0xfffe, bits: 32, channels: 1 }, float), samples]), [], proven],
    [riff([format({ codec: 6, bits: 8, channels: 1 }), samples]), [], { durationSec: 2, bitrate: 64_000 }],
    [
      riff([format(mpeg), chunk("fact", seconds(4)), samples]),
      [],
      { durationSec: 4, bitrate: 32_000, audioHash: expect.any(String) },
    ],
    [riff([format(mpeg), samples]), ["wav:unknown-compressed-duration"], lost],
    [Buffer.from("no sound at all"), ["wav:invalid-riff-header"], lost],
    // Written into a pipe, where nobody could go back to write the lengths down.
    [
      riff([format(), chunk("data", Buffer.alloc(16_000), 2 ** 32 - 1)], 2 ** 32 - 1),
      [],
      { durationSec: 0.5, bitrate: 256_000, audioHash: null },
    ],
    [riff([format(), samples], 90_000), ["wav:truncated-riff"], lost],
    [whole.subarray(0, -2000), ["wav:truncated-riff"], lost],
    [riff([format(), samples, Buffer.from("LIST")]), ["wav:truncated-chunk-header", broken], lost],
    [riff([format(), samples, chunk("LIST", "", 90)]), ["wav:truncated-chunk", broken], lost],
    [riff([format(), format(), samples]), ["wav:invalid-or-duplicate-fmt", broken], lost],
    [riff([chunk("fmt ", "short"), samples]), ["wav:invalid-or-duplicate-fmt", broken], lost],
    [riff([format({ codec: 0xfffe }), samples]), ["wav:invalid-extensible-fmt", broken], lost],
    [
      riff([format({ codec: 0xfffe, bits: 32 }, `${float.slice(0, -2)}00`), samples]),
      ["wav:invalid-extensible-fmt", broken],
      lost,
    ],
    [riff([format({ channels: 0 }), samples]), ["wav:invalid-fmt-values", broken], lost],
    [riff([format({ codec: 3 }), samples]), ["wav:invalid-fixed-format", broken], lost],
    [riff([format({ codec: 7 }), samples]), ["wav:invalid-fixed-format", broken], lost],
    [riff([format({ bytes: 32_001 }), samples]), ["wav:inconsistent-pcm-fmt", broken], lost],
    [riff([format(), samples, samples]), ["wav:multiple-data-chunks", broken], lost],
    [riff([...Array(65_534).fill(chunk("junk", "")), format(), samples]), [], proven],
    [riff([...Array(65_535).fill(chunk("junk", "")), format(), samples]), ["wav:chunk-limit", broken], lost],
    [riff([format(), chunk("data", "")]), [broken], lost],
    [riff([format(), chunk("data", "odd")]), ["wav:incomplete-sample-block"], lost],
    [
      riff([format(), info(chunk("INAM", "A"), chunk("IART", "B", 90)), samples]),
      ["wav:truncated-info"],
      { ...proven, title: "A" },
    ],
    [
      riff([format(), info(chunk("INAM", Buffer.alloc(65_537, "A")), chunk("IART", "B")), samples]),
      ["wav:oversized-info-text"],
      { ...proven, title: null, artist: "B" },
    ],
    [
      riff([format(), info(...Array(4096).fill(chunk("ICMT", "")), chunk("INAM", "A")), samples]),
      ["wav:info-limit"],
      { ...proven, title: null },
    ],
    [
      riff([format(), chunk("id3 ", tag(text("TIT2", "A"), { version: 9 })), samples]),
      ["id3v2:invalid-header"],
      proven,
    ],
  ];
  for (const [bytes, errors, expected] of cases) {
    expect(await readSound("a.wav", bytes)).toMatchObject({ ...expected, errors });
  }
});
