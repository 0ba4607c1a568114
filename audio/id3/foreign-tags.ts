/** Tags of other kinds, which volume and lyrics programs put behind the sound. Only their length matters. */
import type { ByteSource } from "../source";

const APE_FOOTER_BYTES = 32;
const APE_HAS_HEADER = 0x80000000;
const LYRICS_START = "LYRICSBEGIN";
const LYRICS_END = "LYRICSEND";
/** The older kind of lyrics doesn't say how long it is, but has a limit. */
const MOST_OLD_LYRICS_BYTES = 5100 + LYRICS_START.length + LYRICS_END.length;

/** The bytes of the tag that ends at the given place, of which `tail` are the last; nothing when none does. */
export async function foreignTagBytes(
  source: ByteSource,
  start: number,
  end: number,
  tail: Buffer,
): Promise<number | undefined> {
  const bytes = apeBytes(tail) ?? lyricsBytes(tail) ?? (await oldLyricsBytes(source, start, end, tail));
  return bytes !== undefined && bytes <= end - start ? bytes : undefined;
}

function apeBytes(tail: Buffer): number | undefined {
  const footer = tail.subarray(-APE_FOOTER_BYTES);
  if (footer.length < APE_FOOTER_BYTES || footer.toString("latin1", 0, 8) !== "APETAGEX") return undefined;
  const bytes = footer.readUInt32LE(12);
  const hasHeader = (footer.readUInt32LE(20) & APE_HAS_HEADER) !== 0;
  return bytes < APE_FOOTER_BYTES ? undefined : bytes + (hasHeader ? APE_FOOTER_BYTES : 0);
}

/** Six digits tell what stands before them. */
function lyricsBytes(tail: Buffer): number | undefined {
  const [end, digits] = /^(\d{6})LYRICS200$/.exec(tail.toString("latin1", tail.length - 15)) ?? [];
  return end === undefined ? undefined : Number(digits) + end.length;
}

async function oldLyricsBytes(
  source: ByteSource,
  start: number,
  end: number,
  tail: Buffer,
): Promise<number | undefined> {
  if (tail.toString("latin1", tail.length - LYRICS_END.length) !== LYRICS_END) return undefined;
  const length = Math.min(MOST_OLD_LYRICS_BYTES, end - start);
  const begin = (await source.at(end - length, length)).lastIndexOf(LYRICS_START, undefined, "latin1");
  return begin < 0 ? undefined : length - begin;
}
