/** Pieces of MP3 files, put together byte by byte. */

interface TagOptions {
  readonly version?: number;
  readonly flags?: number;
  /** What the header says, when it lies. */
  readonly size?: number;
  readonly footer?: boolean;
}

export function tag(
  body: Buffer,
  { version = 3, flags = 0, size = body.length, footer }: TagOptions = {},
): Buffer {
  const fields = Buffer.from([version, 0, flags | (footer ? 0x10 : 0), ...syncsafe(size)]);
  const parts = [Buffer.from("ID3"), fields, body];
  return Buffer.concat(footer ? [...parts, Buffer.from("3DI"), fields] : parts);
}

export function syncsafe(value: number): number[] {
  return [21, 14, 7, 0].map((shift) => (value >> shift) & 0x7f);
}

/** A frame of version 2.3, or of 2.4 while it is shorter than 128 bytes. */
export function frame(id: string, body: Buffer, { flags = 0, size = body.length } = {}): Buffer {
  const header = Buffer.alloc(10);
  header.write(id, "latin1");
  header.writeUInt32BE(size, 4);
  header.writeUInt16BE(flags, 8);
  return Buffer.concat([header, body]);
}

/** A Latin-1 text frame. */
export function text(id: string, value: string, flags?: number): Buffer {
  return frame(id, Buffer.from(`\0${value}`, "latin1"), { flags });
}

export function oldTag(fields: {
  title?: string;
  artist?: string;
  year?: string;
  track?: number;
  genre?: number;
}): Buffer {
  const bytes = Buffer.alloc(128);
  bytes.write("TAG", "latin1");
  bytes.write(fields.title ?? "", 3, "latin1");
  bytes.write(fields.artist ?? "", 33, "latin1");
  bytes.write(fields.year ?? "", 93, "latin1");
  bytes[126] = fields.track ?? 0;
  bytes[127] = fields.genre ?? 255;
  return bytes;
}

/** One audio frame of 44.1 kHz with 128 or 160 kbit/s. */
export function audioFrame(kilobits: 128 | 160 = 128): Buffer {
  const bytes = Buffer.alloc(kilobits === 128 ? 417 : 522);
  bytes.writeUInt32BE(kilobits === 128 ? 0xfffb9000 : 0xfffba000);
  return bytes;
}

export function audioFrames(count: number): Buffer {
  return Buffer.concat(Array.from({ length: count }, () => audioFrame()));
}

/** A first frame with an encoder's counts of frames and bytes. */
export function infoFrame(
  frames: number,
  bytes: number,
  { name = "Info", flags = 3, kilobits = 128 as 128 | 160 } = {},
): Buffer {
  const first = audioFrame(kilobits);
  first.write(name, 36, "latin1");
  first.writeUInt32BE(flags, 40);
  first.writeUInt32BE(frames, 44);
  first.writeUInt32BE(bytes, 48);
  return first;
}
