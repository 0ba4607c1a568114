/** The pages of an Ogg file. */

const HEADER_BYTES = 27;
const MAX_SEGMENTS = 255;
/** A segment of this length goes on in the next one. */
export const FULL_SEGMENT = 255;
export const MAX_PAGE_HEADER_BYTES = HEADER_BYTES + MAX_SEGMENTS;
export const MAX_PAGE_BYTES = MAX_PAGE_HEADER_BYTES + MAX_SEGMENTS * FULL_SEGMENT;

const SIGNATURE = 0x4f676753;
const LAST_PAGE = 4;

export interface PageHeader {
  /** The number of the stream that the page belongs to. */
  readonly serial: number;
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
    isLast: (bytes.readUInt8(offset + 5) & LAST_PAGE) !== 0,
    granule: Number.isSafeInteger(granule) ? granule : undefined,
    segments,
    isComplete: offset + headerBytes <= bytes.length,
    headerBytes,
    bodyBytes: segments.reduce((sum, length) => sum + length, 0),
  };
}

/**
 * Gives what pages hold, without their headers, from pieces of any size: a longer comment in front renumbers all pages
 * behind it.
 */
export function createBodySelection(): (bytes: Buffer) => Buffer[] {
  /** The beginning of a header whose rest is yet to come. */
  let header: Buffer | undefined;
  let bodyBytes = 0;
  return (bytes) => {
    const bodies: Buffer[] = [];
    let rest = bytes;
    while (rest.length > 0) {
      if (bodyBytes === 0) {
        if (header) rest = Buffer.concat([header, rest]);
        header = undefined;
        const page = readPageHeader(rest);
        if (!page?.isComplete && rest.length < MAX_PAGE_HEADER_BYTES) {
          header = Buffer.from(rest);
          return bodies;
        }
        // What is no page counts as it is.
        bodyBytes = page?.bodyBytes ?? Number.POSITIVE_INFINITY;
        rest = rest.subarray(page?.headerBytes ?? 0);
      }
      const body = rest.subarray(0, bodyBytes);
      bodies.push(body);
      bodyBytes -= body.length;
      rest = rest.subarray(body.length);
    }
    return bodies;
  };
}
