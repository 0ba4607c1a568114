/** Reads the header of a frame at an offset; gives the bytes to the next one, or nothing to end the walk. */
type FrameStep = (bytes: Buffer, offset: number) => number | undefined;

/**
 * Steps from frame to frame through bytes that come in pieces of any size. Gives a function that takes the next piece
 * and tells whether the walk goes on; the first frame begins after `start` bytes. What the frames hold goes to `hear`.
 */
export function createFrameSteps(
  start: number,
  headerBytes: number,
  step: FrameStep,
  hear?: (frames: Buffer) => void,
): (piece: Buffer) => boolean {
  let bytesBefore = start;
  /** Where the next header begins in the bytes to come. */
  let offset = start;
  /** The first bytes of a header whose others are to come. */
  let cutHeader = Buffer.alloc(0);

  return (piece) => {
    const bytes = cutHeader.length > 0 ? Buffer.concat([cutHeader, piece]) : piece;
    const from = Math.min(bytesBefore, bytes.length);
    bytesBefore -= from;
    let goesOn = true;
    while (goesOn && offset + headerBytes <= bytes.length) {
      const length = step(bytes, offset);
      goesOn = length !== undefined;
      offset += length ?? 0;
    }
    if (offset > from) hear?.(bytes.subarray(from, offset));
    if (!goesOn) return false;
    cutHeader = Buffer.from(bytes.subarray(offset));
    offset = Math.max(0, offset - bytes.length);
    return true;
  };
}
