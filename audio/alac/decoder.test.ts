import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { makeAlacFile, makePacket, type PacketOptions } from "../testing/alac-file";
import { type Random, randomNumbers } from "../testing/damage";
import { decodeWithFfmpeg, runFfmpeg } from "../testing/sounds";
import { alacToWav } from "./to-wav";

async function decode(file: string, durationSec?: number): Promise<Buffer> {
  const output = join(testFolder(), "decoded.wav");
  const bytes = await alacToWav({ input: file, output, durationSec, maxBytes: 1024 ** 3 });
  const wav = readFileSync(output);
  expect(wav).toHaveLength(bytes);
  return wav;
}

function expectSame(samples: Buffer, expected: Buffer): void {
  // Not by `toEqual`, which would print millions of bytes.
  expect(samples.length).toBe(expected.length);
  expect(samples.equals(expected)).toBe(true);
}

const music = "0.5*sin(440*2*PI*t)+0.2*sin(1333*2*PI*t*(1+t/9))";
/** Digital silence, sudden full scale and noise, each in a second of its own. */
const extremes = "if(lt(t,1),0,if(lt(t,2),if(lt(mod(t*50,1),0.5),1,-1),2*random(0)-1))";

test.each([
  { sound: `${music}|${music}*0.9+0.01*random(1)`, rate: 44_100, format: "s16p", file: "a.m4a" },
  { sound: `${music}`, rate: 8000, format: "s16p", file: "a.m4a" },
  { sound: `${extremes}|-${extremes}`, rate: 48_000, format: "s16p", file: "a.m4a" },
  { sound: `${extremes}`, rate: 48_000, format: "s32p", file: "a.m4a" },
  { sound: `${music}+0.001*random(0)|${music}`, rate: 192_000, format: "s32p", file: "a.m4a" },
  // Programs that write films describe the sound in another way.
  { sound: `${music}|${music}`, rate: 44_100, format: "s16p", file: "a.mov" },
  { sound: `${music}|${music}`, rate: 96_000, format: "s32p", file: "a.mov" },
])("decodes what ffmpeg encodes, sample for sample: $format at $rate Hz in $file", async (sample) => {
  const { file, format, rate, sound } = sample;
  const path = join(testFolder(), file);
  const input = `aevalsrc=exprs='${sound}':sample_rate=${rate}:duration=3.1`;
  runFfmpeg("-f", "lavfi", "-i", input, "-c:a", "alac", "-sample_fmt", format, path);
  const samples = (await decode(path, 3.1)).subarray(44);
  expect(samples.length).toBe(Math.round(3.1 * rate) * sound.split("|").length * 4);
  expectSame(samples, decodeWithFfmpeg(path, "f32le"));
});

/** Residuals between silence and the most that fits, now and then in runs of zeros. */
function makeResiduals(random: Random, frames: number, bits: number): Int32Array {
  let size = 1;
  return Int32Array.from({ length: frames }, () => {
    if (random(20) === 0) size = 2 ** random(bits);
    return random(size) - (size >> 1);
  });
}

test.each([
  { bitDepth: 16, channels: 1 },
  { bitDepth: 16, channels: 2 },
  { bitDepth: 20, channels: 1 },
  { bitDepth: 20, channels: 2 },
  { bitDepth: 24, channels: 2 },
])(
  "decodes all that the format allows: $bitDepth bits, $channels channels",
  async ({ bitDepth, channels }) => {
    const random = randomNumbers(1);
    const file = { bitDepth, channels, sampleRate: 44_100, packetFrames: 500 };
    const packets = Array.from({ length: 300 }, (_, packet) => {
      const lowBits = random(3) === 0 ? 8 : 0;
      const options: PacketOptions = {
        residuals: Array.from({ length: channels }, () =>
          makeResiduals(random, packet === 299 ? 123 : 500, bitDepth - lowBits),
        ),
        weights: Array.from({ length: random(32) }, () => random(1000) - 300),
        shift: 1 + random(15),
        isTwice: random(4) === 0,
        lowBits,
        mixWeight: random(5),
        historyFactor: 1 + random(7),
      };
      return makePacket(file, options);
    });
    const path = join(testFolder({ "a.m4a": makeAlacFile(file, packets) }), "a.m4a");
    const samples = (await decode(path)).subarray(44);
    expect(samples.length).toBe((299 * 500 + 123) * channels * 4);
    expectSame(samples, decodeWithFfmpeg(path, "f32le"));
  },
);
