/** The header that each frame of a raw AAC stream carries. */

export const ADTS_HEADER_BYTES = 7;
const CRC_BYTES = 2;
const SAMPLES_PER_BLOCK = 1024;
const sampleRates = [
  96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000, 7350,
] as const;

export interface AdtsHeader {
  readonly sampleRate: number;
  readonly channels: number;
  /** Samples of each channel. */
  readonly samples: number;
  /** Bytes of the whole frame, this header included. */
  readonly frameLength: number;
}

/** Decodes the header at an offset; "unknown" when something else stands there, "invalid" when its values can't be. */
export function adtsHeader(bytes: Buffer, offset: number): AdtsHeader | "unknown" | "invalid" {
  const word = bytes.readUInt32BE(offset);
  if ((word & 0xfff60000) >>> 0 !== 0xfff00000) return "unknown";
  const sampleRate = sampleRates[(word >>> 10) & 15];
  const channels = (word >>> 6) & 7;
  const frameLength = ((word & 3) << 11) | (bytes.readUInt16BE(offset + 4) >>> 5);
  const headerBytes = ADTS_HEADER_BYTES + ((word >>> 16) & 1 ? 0 : CRC_BYTES);
  if (!sampleRate || channels === 0 || frameLength < headerBytes) return "invalid";
  const samples = ((bytes.readUInt8(offset + 6) & 3) + 1) * SAMPLES_PER_BLOCK;
  return { sampleRate, channels, samples, frameLength };
}
