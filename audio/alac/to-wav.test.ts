/*
 * Runs alacToWav on files in test folders and checks both what it writes and what it leaves
 * behind. The hand-built inputs start from a mono packet of 1,000 samples at 8,000 Hz, so one
 * packet is an eighth of a second and becomes 4,000 bytes of sound. The decode helper turns a run
 * into a single value, a sample count or an error message, so the table of cases and the damage
 * test share its checks of size, mode and cleanup.
 */
import { existsSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { PRIVATE_MODE } from "../../host/testing/linux-test";
import { randomSeeds } from "../../shared/testing/random-cases";
import type { DecodeJob } from "../decode-job";
import { type AlacFileOptions, makeAlacFile, makePacket } from "../testing/alac-file";
import { damage, randomNumbers } from "../testing/damage";
import { makeSound } from "../testing/sounds";
import { alacToWav } from "./to-wav";

const format: AlacFileOptions = { bitDepth: 16, channels: 1, sampleRate: 8000, packetFrames: 1000 };
const packet = makePacket(format, { residuals: [new Int32Array(1000).fill(1)] });
/**
 * Decodes without an error but adds no bytes, which leads to the check for a total of zero.
 */
const empty = makePacket(format, { residuals: [new Int32Array(0)] });

/** Gives the number of samples, or why there are none. */
async function decode(file: Buffer, options: Partial<DecodeJob> = {}): Promise<number | string> {
  const input = join(testFolder({ "a.m4a": file }), "a.m4a");
  const output = `${input}.wav`;
  try {
    const bytes = await alacToWav({ input, output, maxBytes: 1_000_000, ...options });
    // The mode also holds the type of the file, and 0o100000 marks a regular one.
    expect(statSync(output)).toMatchObject({ size: bytes, mode: 0o100000 + PRIVATE_MODE });
    // The header takes 44 bytes and a mono sample 4, so a file of 8,044 bytes gives 2,000.
    return (bytes - 44) / 4;
  } catch (error) {
    // Stands before the rethrow below, so even an unexpected error must leave no output.
    expect(existsSync(output)).toBe(false);
    // An error of the language itself means that nobody thought of the case.
    if (!(error instanceof Error) || error instanceof RangeError || error instanceof TypeError) throw error;
    return error.message;
  }
}

test("a WAV file of floating-point samples says what it holds", async () => {
  const output = join(testFolder(), "a.wav");
  const input = join(testFolder({ "a.m4a": makeAlacFile(format, [packet]) }), "a.m4a");
  await alacToWav({ input, output, maxBytes: 4000 });
  const wav = readFileSync(output);
  // The size at offset 4 leaves out the first 8 bytes of the file: 4,044 - 8 = 4,036.
  const fields = [4, 16, 24, 28, 40].map((offset) => wav.readUInt32LE(offset));
  const shorts = [20, 22, 32, 34].map((offset) => wav.readUInt16LE(offset));
  expect(wav.toString("latin1", 0, 44).match(/[A-Za-z]{3,4}/g)).toEqual(["RIFF", "WAVE", "fmt", "data"]);
  expect([fields, shorts]).toEqual([
    [4036, 16, 8000, 32_000, 4000],
    [3, 1, 4, 32],
  ]);

  // The output now exists, so a second run must fail without replacing or deleting it.
  await expect(alacToWav({ input, output, maxBytes: 4000 })).rejects.toThrow("EEXIST");
  expect(readFileSync(output).equals(wav)).toBe(true);
});

test("only what plays whole is decoded", async () => {
  const file = makeAlacFile(format, [packet, packet]);
  const withFormat = (change: Partial<AlacFileOptions>) => makeAlacFile({ ...format, ...change }, [packet]);
  const unsupported = "Unsupported ALAC audio configuration";
  const incomplete = "Incomplete decoded audio";
  const withoutFormat = Buffer.from(file);
  // The new name is as long as the old one, so sizes and offsets in the file stay right. The codec
  // is still found, but its format box isn't.
  withoutFormat.write("free", withoutFormat.lastIndexOf("alac"));
  // Two packets hold 0.25 seconds. A shorter duration cuts them, 0.2 × 8,000 = 1,600, while 0.2502
  // rounds to 2,002 samples, two more than there are.
  const cases: [Buffer, Partial<DecodeJob>, number | string][] = [
    [file, {}, 2000],
    [file, { durationSec: Number.NaN }, 2000],
    [file, { durationSec: 0 }, 2000],
    [file, { durationSec: 0.2 }, 1600],
    [file, { durationSec: 0.25 }, 2000],
    [file, { durationSec: 0.2502 }, incomplete],
    [file, { maxBytes: 7999 }, "Decoded audio exceeds cache limit"],
    [makeAlacFile(format, [empty]), {}, incomplete],
    [withFormat({ channels: 3 }), {}, unsupported],
    [withFormat({ sampleRate: 7999 }), {}, unsupported],
    [withFormat({ sampleRate: 192_000 }), {}, 1000],
    [withFormat({ sampleRate: 192_001 }), {}, unsupported],
    [withFormat({ bitDepth: 32 }), {}, unsupported],
    [withFormat({ packetFrames: 2 ** 32 - 1 }), {}, unsupported],
    [withoutFormat, {}, "Missing ALAC format"],
    [makeSound("a.m4a", 0.1, "-c:a", "aac"), {}, unsupported],
    [Buffer.alloc(100), {}, "Invalid M4A container"],
  ];
  for (const [index, [bytes, options, expected]] of cases.entries()) {
    // The index is compared too, so that a failure names its case.
    expect([index, await decode(bytes, options)]).toEqual([index, expected]);
  }
});

test("damaged files end in an error or in other samples, soon and without a trace", async () => {
  const sound = makeSound("a.m4a", 0.5, "-c:a", "alac", "-movflags", "faststart");
  const failures = new Set<string>();
  for (const seed of randomSeeds(400)) {
    const answer = await decode(damage(sound, randomNumbers(seed)));
    if (typeof answer === "string") failures.add(answer);
  }
  // Several different messages show that the damage gets past the first check.
  expect(failures.size).toBeGreaterThan(5);
});
