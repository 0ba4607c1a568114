/** Makes Apple Lossless files with everything that the format allows, which no encoder at hand does. */

export interface AlacFileOptions {
  readonly bitDepth: number;
  readonly channels: number;
  readonly sampleRate: number;
  readonly packetFrames: number;
}

export interface PacketOptions {
  /** The errors of the prediction, one list for each channel. */
  readonly residuals: readonly Int32Array[];
  /** The prediction's weights, the newest sample's first. */
  readonly weights?: readonly number[];
  readonly shift?: number;
  readonly isTwice?: boolean;
  /** How many of the lowest bits are stored apart. */
  readonly lowBits?: 0 | 8 | 16;
  readonly mixWeight?: number;
  readonly historyFactor?: number;
}

const HISTORY_MULTIPLIER = 40;
const INITIAL_HISTORY = 10;
const RICE_LIMIT = 14;

function createBitWriter() {
  const bytes: number[] = [];
  let bits = 0;
  function write(value: number, count: number): void {
    for (let bit = count - 1; bit >= 0; bit--) {
      if (bits % 8 === 0) bytes.push(0);
      const isSet = Math.floor(value / 2 ** bit) % 2 !== 0;
      if (isSet) bytes[bytes.length - 1] = (bytes.at(-1) ?? 0) | (0x80 >> (bits % 8));
      bits++;
    }
  }
  return { write, bytes: () => Buffer.from(bytes) };
}

type WriteBits = (value: number, count: number) => void;

function writeRice(write: WriteBits, value: number, riceBits: number, plainBits: number): void {
  const divisor = 2 ** riceBits - 1;
  const prefix = Math.floor(value / divisor);
  const rest = value % divisor;
  if (prefix > 8) {
    write(0x1ff, 9);
    write(value, plainBits);
  } else {
    write(2 ** (prefix + 1) - 2, prefix + 1);
    if (rest === 0) write(0, riceBits - 1);
    else write(rest + 1, riceBits);
  }
}

function writeResiduals(write: WriteBits, residuals: Int32Array, bits: number, factor: number): void {
  const multiplier = (HISTORY_MULTIPLIER * factor) >> 2;
  let history = INITIAL_HISTORY;
  let afterRun = 0;
  for (let index = 0; index < residuals.length; index++) {
    const residual = residuals[index] ?? 0;
    const value = residual < 0 ? -2 * residual - 1 : 2 * residual;
    const riceBits = Math.min(RICE_LIMIT, Math.floor(Math.log2((history >> 9) + 3)));
    writeRice(write, value - afterRun, riceBits, bits);
    history += value * multiplier - Math.floor((history * multiplier) / 512);
    if (value > 0xffff) history = 0xffff;
    afterRun = 0;
    if (history < 128 && index + 1 < residuals.length) {
      let run = 0;
      while (residuals[index + 1 + run] === 0) run++;
      writeRice(write, run, 7 - Math.floor(Math.log2(history)) + ((history + 16) >> 6), 16);
      index += run;
      afterRun = 1;
      history = 0;
    }
  }
}

/** A packet of one element, with any numbers for the bits that are stored apart. */
export function makePacket(
  { bitDepth, packetFrames }: AlacFileOptions,
  {
    historyFactor = 4,
    isTwice = false,
    lowBits = 0,
    mixWeight = 0,
    residuals,
    shift = 9,
    weights = [],
  }: PacketOptions,
): Buffer {
  const { bytes, write } = createBitWriter();
  const frames = residuals[0]?.length ?? 0;
  write(residuals.length - 1, 3);
  write(0, 16);
  write(frames < packetFrames ? 1 : 0, 1);
  write(lowBits / 8, 2);
  write(0, 1);
  if (frames < packetFrames) write(frames, 32);
  write(2, 8);
  write(mixWeight, 8);
  for (const _ of residuals) {
    write(isTwice ? 15 : 0, 4);
    write(shift, 4);
    write(historyFactor, 3);
    write(weights.length, 5);
    for (const weight of weights) write(weight & 0xffff, 16);
  }
  for (let value = 0; value < frames * residuals.length && lowBits > 0; value++) write(value * 7, lowBits);
  const valueBits = bitDepth - lowBits + residuals.length - 1;
  for (const channel of residuals) writeResiduals(write, channel, valueBits, historyFactor);
  write(7, 3);
  return bytes();
}

/** An MPEG-4 file with these packets as its only sound. */
export function makeAlacFile(options: AlacFileOptions, packets: readonly Buffer[]): Buffer {
  const { bitDepth, channels, packetFrames, sampleRate } = options;
  const format = Buffer.alloc(28);
  format.writeUInt32BE(packetFrames, 4);
  format.set([bitDepth, HISTORY_MULTIPLIER, INITIAL_HISTORY, RICE_LIMIT, channels], 9);
  format.writeUInt32BE(sampleRate, 24);
  const entry = Buffer.alloc(28);
  entry.writeUInt16BE(1, 6);
  entry.writeUInt16BE(channels, 16);
  entry.writeUInt16BE(bitDepth, 18);
  entry.writeUInt16BE(sampleRate % 65_536, 24);

  const type = box("ftyp", Buffer.from("M4A \0\0\0\0M4A "));
  const data = box("mdat", ...packets);
  const table = box(
    "stbl",
    box("stsd", numbers(0, 1), box("alac", entry, box("alac", format))),
    box("stts", numbers(0, 1, packets.length, packetFrames)),
    box("stsc", numbers(0, 1, 1, packets.length, 1)),
    box("stsz", numbers(0, 0, packets.length, ...packets.map((packet) => packet.length))),
    box("stco", numbers(0, 1, type.length + 8)),
  );
  const duration = packets.length * packetFrames;
  const media = box(
    "mdia",
    box("mdhd", numbers(0, 0, 0, sampleRate, duration, 0)),
    box("hdlr", numbers(0, 0), Buffer.from("soun"), numbers(0, 0, 0, 0)),
    box("minf", table),
  );
  const header = box("mvhd", numbers(0, 0, 0, sampleRate, duration), Buffer.alloc(80));
  return Buffer.concat([type, data, box("moov", header, box("trak", media))]);
}

function box(type: string, ...content: Buffer[]): Buffer {
  const bytes = Buffer.concat(content);
  return Buffer.concat([numbers(bytes.length + 8), Buffer.from(type), bytes]);
}

function numbers(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  values.forEach((value, index) => {
    bytes.writeUInt32BE(value, index * 4);
  });
  return bytes;
}
