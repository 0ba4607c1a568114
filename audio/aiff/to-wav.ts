import { open, rename, rm } from "node:fs/promises";
import type { DecodeJob } from "../decode-job";
import { type AiffLayout, createMetadata } from "../record";
import { createReader, type Reader } from "../source";
import { WAV_HEADER_BYTES, wavHeader } from "../wav-header";
import { aiff } from "./reader";

/** What the lengths in the head of a WAV file can say. */
const MOST_WAV_BYTES = 0xffffff00;
const BLOCK_BYTES = 65_536;

/** Copies the samples of an AIFF file into a new WAV file; gives that file's size. */
export async function aiffToWav({ input, maxBytes, output }: DecodeJob): Promise<number> {
  const file = await open(input);
  try {
    const { size } = await file.stat();
    const source = createReader(file, size);
    const meta = createMetadata(size, null);
    await aiff(source, meta);
    const layout = meta.aiff1604;
    if (!layout || layout.dataBytes > Math.min(maxBytes, MOST_WAV_BYTES)) {
      throw new Error("Decoded AIFF exceeds cache limit");
    }
    await writeWav(source, layout, output);
    return WAV_HEADER_BYTES + layout.dataBytes;
  } finally {
    await file.close();
  }
}

async function writeWav(source: Reader, layout: AiffLayout, output: string): Promise<void> {
  const temporary = `${output}.tmp`;
  const wav = await open(temporary, "wx", 0o600);
  try {
    try {
      await wav.writeFile(wavHeader({ isFloat: false, ...layout }));
      const sampleBytes = layout.bits / 8;
      const block = Buffer.alloc(BLOCK_BYTES - (BLOCK_BYTES % sampleBytes));
      const end = layout.dataStart + layout.dataBytes;
      for (let position = layout.dataStart; position < end; position += block.length) {
        const samples = block.subarray(0, end - position);
        if ((await source.fill(samples, position, samples.length)) < samples.length) {
          throw new Error("AIFF changed during decoding");
        }
        convertSamples(samples, sampleBytes, layout.littleEndian);
        await wav.writeFile(samples);
      }
      await wav.sync();
    } finally {
      await wav.close();
    }
    await rename(temporary, output);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined);
    throw error;
  }
}

/** WAV files keep the lowest byte first, and count single bytes from 0 where AIFF files have signs. */
function convertSamples(samples: Buffer, sampleBytes: number, littleEndian: boolean): void {
  if (sampleBytes === 1) {
    for (let index = 0; index < samples.length; index++) samples[index] = (samples[index] ?? 0) ^ 0x80;
  } else if (!littleEndian) {
    for (let start = 0; start < samples.length; start += sampleBytes) {
      for (let first = start, last = start + sampleBytes - 1; first < last; first++, last--) {
        const byte = samples[first] ?? 0;
        samples[first] = samples[last] ?? 0;
        samples[last] = byte;
      }
    }
  }
}
