/** Reads the header of a frame at an offset; gives the bytes to the next one, or nothing to end the walk. */
export type FrameStep = (bytes: Buffer, offset: number) => number | undefined;

/**
 * Steps from frame to frame through bytes that come in pieces of any size. Gives a function that takes the next piece
 * and tells whether the walk goes on; the first frame begins after `start` bytes.
 */
export function createFrameSteps(
  start: number,
  headerBytes: number,
  step: FrameStep,
): (piece: Buffer) => boolean {
  /** Where the next header begins in the bytes to come. */
  let offset = start;
  /** The first bytes of a header whose others are to come. */
  let cutHeader = Buffer.alloc(0);

  return (piece) => {
    const bytes = cutHeader.length > 0 ? Buffer.concat([cutHeader, piece]) : piece;
    while (offset + headerBytes <= bytes.length) {
      const length = step(bytes, offset);
      if (length === undefined) return false;
      offset += length;
    }
    cutHeader = Buffer.from(bytes.subarray(offset));
    offset = Math.max(0, offset - bytes.length);
    return true;
  };
}
