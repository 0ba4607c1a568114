/** What a file says about all its Apple Lossless packets. */
export interface AlacFormat {
  /** Samples of each channel in a full packet. */
  readonly packetFrames: number;
  readonly bitDepth: number;
  readonly channels: number;
  readonly sampleRate: number;
  /** Where the mean size of the residuals begins, and how fast it follows them. */
  readonly initialHistory: number;
  readonly historyMultiplier: number;
  /** The most bits that a residual keeps beside its prefix. */
  readonly riceLimit: number;
}

const FORMAT_BYTES = 24;
/** Sixteen times the usual packet. */
const MOST_PACKET_FRAMES = 65_536;

export function readAlacFormat(bytes: Buffer): AlacFormat | undefined {
  if (bytes.length < FORMAT_BYTES) return undefined;
  return {
    packetFrames: bytes.readUInt32BE(0),
    bitDepth: bytes.readUInt8(5),
    historyMultiplier: bytes.readUInt8(6),
    initialHistory: bytes.readUInt8(7),
    riceLimit: bytes.readUInt8(8),
    channels: bytes.readUInt8(9),
    sampleRate: bytes.readUInt32BE(20),
  };
}

export function isSupported({ bitDepth, channels, packetFrames, sampleRate }: AlacFormat): boolean {
  return (
    [16, 20, 24].includes(bitDepth) &&
    (channels === 1 || channels === 2) &&
    sampleRate >= 8000 &&
    sampleRate <= 192_000 &&
    packetFrames > 0 &&
    packetFrames <= MOST_PACKET_FRAMES
  );
}
