/** The boxes that an MPEG-4 file is made of: each holds data or further boxes. */
import { errorCode } from "../../shared/errors";
import { type ByteRange, invalidAudio } from "../record";
import type { ByteSource } from "../source";

/** The most that one reading of a file looks at. */
const MAX_BOXES = 100_000;
const HEADER_BYTES = 8;
const LONG_HEADER_BYTES = 16;

/** The range is that of its content. */
export interface Mp4Box extends ByteRange {
  readonly type: string;
}

/**
 * Lists the boxes that follow each other in a range, without those inside them. Whoever hears of a fault gets those that
 * stand before it.
 */
export type ListBoxes = (range: ByteRange, onFault?: (fault: unknown) => void) => Promise<Mp4Box[]>;

/** Counts the boxes over all lists, so one for each reading. */
export function createBoxLists(source: ByteSource): ListBoxes {
  let boxes = 0;

  async function* walk({ start, end }: ByteRange): AsyncGenerator<Mp4Box> {
    let position = start;
    while (position < end) {
      const header = await source.at(position, Math.min(LONG_HEADER_BYTES, end - position));
      if (++boxes > MAX_BOXES || header.length < HEADER_BYTES) throw invalidAudio("Invalid MP4 box table");
      const size = boxSize(header) ?? end - position;
      const headerBytes = hasLongSize(header) ? LONG_HEADER_BYTES : HEADER_BYTES;
      const type = header.toString("latin1", 4, 8);
      const isCut = size > end - position;
      if (size >= headerBytes && (!isCut || type === "mdat")) {
        yield { type, start: position + headerBytes, end: Math.min(end, position + size) };
      }
      if (size < headerBytes || isCut) throw invalidAudio("Invalid MP4 box size");
      position += size;
    }
  }

  return async (range, onFault) => {
    const found: Mp4Box[] = [];
    try {
      for await (const box of walk(range)) found.push(box);
    } catch (fault) {
      if (!onFault || errorCode(fault) !== "invalid_audio") throw fault;
      onFault(fault);
    }
    return found;
  };
}

function hasLongSize(header: Buffer): boolean {
  return header.readUInt32BE() === 1;
}

/** The bytes of the whole box; nothing when it reaches to the end of what holds it. */
function boxSize(header: Buffer): number | undefined {
  if (!hasLongSize(header)) return header.readUInt32BE() || undefined;
  if (header.length < LONG_HEADER_BYTES) throw invalidAudio("Truncated MP4 extended box");
  const size = Number(header.readBigUInt64BE(HEADER_BYTES));
  if (!Number.isSafeInteger(size)) throw invalidAudio("MP4 box too large");
  return size;
}

/** The first bytes of a box's content, fewer where it is shorter. */
export function readStart(
  source: ByteSource,
  { start, end }: Mp4Box,
  length: number,
): Buffer | Promise<Buffer> {
  return source.at(start, Math.min(length, end - start));
}

export function findBox(boxes: readonly Mp4Box[], type: string): Mp4Box | undefined {
  return boxes.find((box) => box.type === type);
}
