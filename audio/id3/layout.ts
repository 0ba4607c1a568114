/** The byte layout of ID3v2 tags, versions 2.2 to 2.4. */

export const TAG_HEADER_BYTES = 10;

export type TagVersion = 2 | 3 | 4;

export interface TagHeader {
  readonly version: TagVersion;
  readonly flags: number;
  /** Bytes between header and footer. */
  readonly size: number;
}

/** Flags of a tag; 0x40 means a compressed tag in version 2.2. */
export const tagFlags = { unsynchronised: 0x80, extendedHeader: 0x40, footer: 0x10 } as const;

export const allowedTagFlags: Readonly<Record<TagVersion, number>> = { 2: 0xc0, 3: 0xe0, 4: 0xf0 };

/** Flags of a frame; a combination that the version doesn't know is 0. */
export const frameFlags = {
  2: { compressedOrEncrypted: 0, grouping: 0, unsynchronised: 0, dataLength: 0 },
  3: { compressedOrEncrypted: 0x00c0, grouping: 0x0020, unsynchronised: 0, dataLength: 0 },
  4: { compressedOrEncrypted: 0x000c, grouping: 0x0040, unsynchronised: 0x0002, dataLength: 0x0001 },
} as const;

/** A number of seven bits in each of four bytes; nothing when a high bit is set or bytes are missing. */
export function readSyncsafe(bytes: Buffer, offset: number): number | undefined {
  if (bytes.length < offset + 4) return undefined;
  const word = bytes.readUInt32BE(offset);
  if ((word & 0x80808080) !== 0) return undefined;
  return ((word >>> 24) << 21) | ((word & 0x7f0000) >>> 2) | ((word & 0x7f00) >>> 1) | (word & 0x7f);
}

/** Decodes a header ("ID3") or a footer ("3DI"), which hold the same fields. */
export function readTagHeader(bytes: Buffer): TagHeader | undefined {
  const [version, revision, flags = 0] = bytes.subarray(3);
  const size = readSyncsafe(bytes, 6);
  if (size === undefined || revision === 0xff) return undefined;
  return version === 2 || version === 3 || version === 4 ? { version, flags, size } : undefined;
}

/** Takes out the zeros that keep a tag from looking like the start of an audio frame. */
export function removeUnsynchronisation(bytes: Buffer): Buffer {
  const plain = Buffer.allocUnsafe(bytes.length);
  let length = 0;
  for (let position = 0; position < bytes.length; position++) {
    const byte = bytes[position] ?? 0;
    plain[length++] = byte;
    if (byte === 0xff && bytes[position + 1] === 0) position++;
  }
  return plain.subarray(0, length);
}

export interface FrameHeader {
  readonly id: string;
  /** Bytes after the header; nothing when the tag holds no number there. */
  readonly size: number | undefined;
  /** What the size says as a plain number, as which some programs wrote it into version 2.4. */
  readonly plainSize: number;
  readonly flags: number;
}

export function frameHeaderBytes(version: TagVersion): number {
  return version === 2 ? 6 : 10;
}

export function readFrameHeader(bytes: Buffer, version: TagVersion): FrameHeader {
  const plainSize = version === 2 ? bytes.readUIntBE(3, 3) : bytes.readUInt32BE(4);
  return {
    id: bytes.toString("latin1", 0, version === 2 ? 3 : 4),
    size: version === 4 ? readSyncsafe(bytes, 4) : plainSize,
    plainSize,
    flags: version === 2 ? 0 : bytes.readUInt16BE(8),
  };
}
