import { type ByteRange, invalidAudio } from "../record";
import type { ByteSource } from "../source";
import { FULL_SEGMENT, MAX_PAGE_HEADER_BYTES, type PageHeader, readPageHeader } from "./pages";

const MAX_PAGES = 256;
const MAX_PACKET_BYTES = 1024 * 1024;

interface Packet {
  /** The number of the stream. */
  readonly serial: number;
  readonly content: ByteSource;
}

/**
 * Gives the first packets of the first stream, without reading what they hold. Those that `isEndless` knows by their
 * first bytes may have any length.
 */
export async function* readPackets(
  source: ByteSource,
  isEndless: (start: Buffer) => boolean,
): AsyncGenerator<Packet> {
  let serial: number | undefined;
  let position = 0;
  /** The ranges of the packet that goes on in the next page. */
  let open: ByteRange[] = [];

  async function openContent(ranges: readonly ByteRange[]): Promise<ByteSource> {
    const content = joinRanges(source, ranges);
    if (content.size > MAX_PACKET_BYTES && !isEndless(await content.at(0, 8))) {
      throw invalidAudio("Ogg header limit");
    }
    return content;
  }

  for (let pages = 0; pages < MAX_PAGES && position < source.size; pages++) {
    const page = await readPage(source, position);
    serial ??= page.serial;
    if (page.serial !== serial) return;
    let start = position + page.headerBytes;
    let end = start;
    for (const length of page.segments) {
      end += length;
      if (length === FULL_SEGMENT) continue;
      yield { serial, content: await openContent([...open, { start, end }]) };
      open = [];
      start = end;
    }
    if (end > start) open.push({ start, end });
    await openContent(open);
    position = end;
  }
}

async function readPage(source: ByteSource, position: number): Promise<PageHeader> {
  const page = readPageHeader(await source.at(position, MAX_PAGE_HEADER_BYTES));
  if (!page) throw invalidAudio("Invalid Ogg page");
  if (!page.isComplete) throw invalidAudio("Truncated Ogg segment table");
  if (page.headerBytes + page.bodyBytes > source.size - position) {
    throw invalidAudio("Truncated Ogg page body");
  }
  return page;
}

/** A byte source over ranges of another one, as if they followed each other. */
function joinRanges(source: ByteSource, ranges: readonly ByteRange[]): ByteSource {
  return {
    size: ranges.reduce((sum, { start, end }) => sum + end - start, 0),
    async at(position, length) {
      const pieces: Buffer[] = [];
      /** Where the range begins when all are joined. */
      let joined = 0;
      for (const { start, end } of ranges) {
        const from = start + Math.max(0, position - joined);
        const to = Math.min(end, start + position + length - joined);
        if (from < to) pieces.push(Buffer.from(await source.at(from, to - from)));
        joined += end - start;
      }
      return Buffer.concat(pieces);
    },
  };
}
