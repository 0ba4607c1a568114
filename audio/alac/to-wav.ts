/*
 * Writes the WAV file in one pass: room for the header, then the samples of one packet after
 * another, and at last the real header, once the number of bytes is known. The output file belongs
 * to this code from its exclusive creation on, so any later failure deletes it.
 */
import { closeSync, openSync, rmSync, writeFileSync, writeSync } from "node:fs";
import type { DecodeJob } from "../decode-job";
import { createFileSource, type FileSource } from "../file-source";
import { invalidAudio } from "../record";
import { WAV_HEADER_BYTES, wavHeader } from "../wav-header";
import { createAlacDecoder } from "./decoder";
import { isSupported } from "./format";
import { readAlacTrack } from "./track";

const SAMPLE_BYTES = Float32Array.BYTES_PER_ELEMENT;

/** Decodes an Apple Lossless file into a new WAV file of floating-point samples; gives that file's size. */
export async function alacToWav(job: DecodeJob): Promise<number> {
  // Stays outside the try: if the file already exists, "wx" throws here, and the cleanup below
  // can't delete a file that this call didn't make.
  const wav = openSync(job.output, "wx", 0o600);
  try {
    const input = openSync(job.input, "r");
    try {
      return await writeWav(wav, createFileSource(input), job);
    } finally {
      closeSync(input);
    }
  } catch (error) {
    rmSync(job.output, { force: true });
    throw error;
  } finally {
    closeSync(wav);
  }
}

async function writeWav(
  wav: number,
  source: FileSource,
  { durationSec, maxBytes }: DecodeJob,
): Promise<number> {
  const { codec, format, packets } = await readAlacTrack(source);
  // A missing format passes here, to get its own message below.
  if (codec !== "alac" || (format && !isSupported(format))) {
    throw new Error("Unsupported ALAC audio configuration");
  }
  if (!format) throw new Error("Missing ALAC format");
  const { channels, sampleRate } = format;
  const isTimed = typeof durationSec === "number" && Number.isFinite(durationSec) && durationSec > 0;
  // Counts the samples of both channels: 0.25 seconds of stereo at 44,100 Hz are 11,025 × 2 =
  // 22,050.
  const expected = isTimed ? Math.round(durationSec * sampleRate) * channels : undefined;

  writeFileSync(wav, Buffer.alloc(WAV_HEADER_BYTES));
  const decode = createAlacDecoder(format);
  let dataBytes = 0;
  for (const { start, end } of packets) {
    const packet = source.at(start, end - start);
    if (packet.length < end - start) throw invalidAudio("Truncated Apple Lossless packet");
    const decoded = decode(packet);
    // Cuts what goes beyond the duration. The rest never falls below zero, where subarray would
    // count from the end; once it is zero, later packets add nothing.
    const samples =
      expected === undefined ? decoded : decoded.subarray(0, expected - dataBytes / SAMPLE_BYTES);
    // Checked before writing, and without the header: a limit of 4,000 admits 4,000 bytes of
    // samples.
    if (dataBytes + samples.byteLength > maxBytes) throw new Error("Decoded audio exceeds cache limit");
    writeFileSync(wav, samples);
    dataBytes += samples.byteLength;
  }
  if (dataBytes === 0 || (expected !== undefined && dataBytes !== expected * SAMPLE_BYTES)) {
    throw new Error("Incomplete decoded audio");
  }
  const header = wavHeader({ isFloat: true, channels, sampleRate, bits: 8 * SAMPLE_BYTES, dataBytes });
  // The explicit position 0 puts the header over the zeros written first.
  writeSync(wav, header, 0, header.length, 0);
  return WAV_HEADER_BYTES + dataBytes;
}
