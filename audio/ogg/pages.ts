/** The pages of an Ogg file. */

const HEADER_BYTES = 27;
const MAX_SEGMENTS = 255;
/** A segment of this length goes on in the next one. */
export const FULL_SEGMENT = 255;
export const MAX_PAGE_HEADER_BYTES = HEADER_BYTES + MAX_SEGMENTS;
export const MAX_PAGE_BYTES = MAX_PAGE_HEADER_BYTES + MAX_SEGMENTS * FULL_SEGMENT;

const SIGNATURE = 0x4f676753;
const FIRST_PAGE = 2;
const LAST_PAGE = 4;

export interface PageHeader {
  /** The number of the stream that the page belongs to. */
  readonly serial: number;
  readonly isFirst: boolean;
  readonly isLast: boolean;
  /** What is played when the page ends; nothing when no packet ends in it. */
  readonly granule: number | undefined;
  /** The length of each segment; fewer than there are when the bytes end before. */
  readonly segments: readonly number[];
  readonly isComplete: boolean;
  readonly headerBytes: number;
  readonly bodyBytes: number;
}

/** Decodes the header at an offset; nothing when none stands there. */
export function readPageHeader(bytes: Buffer, offset = 0): PageHeader | undefined {
  if (bytes.length < offset + HEADER_BYTES || bytes.readUInt32BE(offset) !== SIGNATURE) return undefined;
  if (bytes[offset + 4] !== 0) return undefined;
  const headerBytes = HEADER_BYTES + bytes.readUInt8(offset + 26);
  const segments = [...bytes.subarray(offset + HEADER_BYTES, offset + headerBytes)];
  const granule = Number(bytes.readBigUInt64LE(offset + 6));
  return {
    serial: bytes.readUInt32LE(offset + 14),
    isFirst: (bytes.readUInt8(offset + 5) & FIRST_PAGE) !== 0,
    isLast: (bytes.readUInt8(offset + 5) & LAST_PAGE) !== 0,
    granule: Number.isSafeInteger(granule) ? granule : undefined,
    segments,
    isComplete: offset + headerBytes <= bytes.length,
    headerBytes,
    bodyBytes: segments.reduce((sum, length) => sum + length, 0),
  };
}
