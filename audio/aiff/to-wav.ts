import { closeSync, fsyncSync, openSync, readSync, rmSync, writeFileSync } from "node:fs";
import { renameOver } from "../../host/files/atomic-write";
import type { DecodeJob } from "../decode-job";
import { createFileSource } from "../file-source";
import { type AiffLayout, createMetadata } from "../record";
import { WAV_HEADER_BYTES, wavHeader } from "../wav-header";
import { aiff } from "./reader";

/** What the lengths in the head of a WAV file can say. */
const MOST_WAV_BYTES = 0xffffff00;
const BLOCK_BYTES = 65_536;

/** Copies the samples of an AIFF file into a new WAV file; gives that file's size. */
export async function aiffToWav({ input, maxBytes, output }: DecodeJob): Promise<number> {
  const file = openSync(input, "r");
  try {
    const source = createFileSource(file);
    const meta = createMetadata(source.size, null);
    await aiff(source, meta);
    const layout = meta.aiff1604;
    if (!layout || layout.dataBytes > Math.min(maxBytes, MOST_WAV_BYTES)) {
      throw new Error("Decoded AIFF exceeds cache limit");
    }
    await writeWav(file, layout, output);
    return WAV_HEADER_BYTES + layout.dataBytes;
  } finally {
    closeSync(file);
  }
}

async function writeWav(file: number, layout: AiffLayout, output: string): Promise<void> {
  const temporary = `${output}.tmp`;
  const wav = openSync(temporary, "wx", 0o600);
  try {
    try {
      writeFileSync(wav, wavHeader({ isFloat: false, ...layout }));
      copySamples(file, layout, wav);
      fsyncSync(wav);
    } finally {
      closeSync(wav);
    }
    await renameOver(temporary, output);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

function copySamples(file: number, { bits, dataBytes, dataStart, littleEndian }: AiffLayout, wav: number) {
  const sampleBytes = bits / 8;
  const block = Buffer.alloc(BLOCK_BYTES - (BLOCK_BYTES % sampleBytes));
  const end = dataStart + dataBytes;
  for (let position = dataStart; position < end; position += block.length) {
    const samples = block.subarray(0, end - position);
    if (readSync(file, samples, 0, samples.length, position) < samples.length) {
      throw new Error("AIFF changed during decoding");
    }
    convertSamples(samples, sampleBytes, littleEndian);
    writeFileSync(wav, samples);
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
