/** The header of one MPEG audio frame. */
export interface MpegHeader {
  readonly version: 1 | 2 | 2.5;
  readonly layer: 1 | 2 | 3;
  readonly sampleRate: number;
  /** Bits per second. */
  readonly bitrate: number;
  readonly samplesPerFrame: number;
  /** Bytes of the whole frame, this header included. */
  readonly frameLength: number;
  readonly channels: 1 | 2;
  readonly hasCrc: boolean;
}

/** Kilobits per second by the bitrate index from 1 on. */
const bitrates = {
  mpeg1: {
    1: [32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448],
    2: [32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384],
    3: [32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  },
  mpeg2: {
    1: [32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256],
    2: [8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
    3: [8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
  },
} as const;
const versions = [2.5, undefined, 2, 1] as const;
const layers = [undefined, 3, 2, 1] as const;
const sampleRates = [44_100, 48_000, 32_000] as const;

/** Decodes the four bytes at an offset; nothing when they are no header of a frame with a known length. */
export function mpegHeader(bytes: Buffer, offset = 0): MpegHeader | undefined {
  if (bytes.length < offset + 4) return undefined;
  const word = bytes.readUInt32BE(offset);
  if (word >>> 21 !== 0x7ff) return undefined;
  const version = versions[(word >>> 19) & 3];
  const layer = layers[(word >>> 17) & 3];
  const rate = sampleRates[(word >>> 10) & 3];
  if (!version || !layer || !rate) return undefined;
  const kilobits = bitrates[version === 1 ? "mpeg1" : "mpeg2"][layer][((word >>> 12) & 15) - 1];
  if (!kilobits) return undefined;

  const bitrate = kilobits * 1000;
  const sampleRate = rate / (version === 1 ? 1 : version === 2 ? 2 : 4);
  const samplesPerFrame = layer === 1 ? 384 : layer === 3 && version !== 1 ? 576 : 1152;
  const padding = (word >>> 9) & 1;
  return {
    version,
    layer,
    sampleRate,
    bitrate,
    samplesPerFrame,
    // Layer I counts in slots of four bytes.
    frameLength:
      layer === 1
        ? (Math.floor((12 * bitrate) / sampleRate) + padding) * 4
        : Math.floor(((samplesPerFrame / 8) * bitrate) / sampleRate) + padding,
    channels: ((word >>> 6) & 3) === 3 ? 1 : 2,
    hasCrc: ((word >>> 16) & 1) === 0,
  };
}

/** Whether both can belong to one stream, where bitrate, padding and channel mode may change. */
export function areCompatible(a: MpegHeader, b: MpegHeader): boolean {
  return a.version === b.version && a.layer === b.layer && a.sampleRate === b.sampleRate;
}
