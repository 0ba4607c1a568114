/** The block that every FLAC file begins with. */

export const STREAM_INFO_BYTES = 34;

interface StreamInfo {
  readonly sampleRate: number;
  readonly channels: number;
  readonly bitDepth: number;
  /** Samples of each channel; 0 when the encoder couldn't know. */
  readonly samples: number;
}

export function readStreamInfo(block: Buffer): StreamInfo {
  const word = block.readUInt32BE(10);
  return {
    sampleRate: word >>> 12,
    channels: ((word >>> 9) & 7) + 1,
    bitDepth: ((word >>> 4) & 31) + 1,
    samples: (word & 15) * 2 ** 32 + block.readUInt32BE(14),
  };
}
