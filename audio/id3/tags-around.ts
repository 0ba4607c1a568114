/** The tags that stand before and behind the sound, in MP3 files by the rules and in others all the same. */
import { createMetadata, type MusicMetadata1500, type ReportIssue } from "../record";
import type { ByteSource } from "../source";
import { foreignTagBytes } from "./foreign-tags";
import { ID3V1_BYTES, id3v1 } from "./id3v1";
import { readSyncsafe, TAG_HEADER_BYTES } from "./layout";
import { id3Tag } from "./tag";

const MAX_TAGS = 8;

/** Where the audio begins or ends, as far as the tags there tell. */
interface AudioBound {
  readonly bound: number;
  readonly isProven: boolean;
}

/** Reads the ID3v2 tags at the start of a file. */
export async function readLeadingTags(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioBound> {
  let bound = 0;
  for (let tag = 1; tag <= MAX_TAGS; tag++) {
    const end = await id3Tag(source, bound, source.size, meta, issue);
    if (end === undefined || end === "invalid") return { bound, isProven: end === undefined };
    bound = end;
  }
  issue("id3v2:tag-limit");
  return { bound, isProven: false };
}

/** Reads the ID3v1 tags and appended ID3v2.4 tags at the end of a file, and passes over those of other kinds. */
export async function readTrailingTags(
  source: ByteSource,
  start: number,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioBound> {
  const oldTags: Buffer[] = [];
  let bound = source.size;
  let isProven = true;
  for (let tag = 1; tag <= MAX_TAGS; tag++) {
    const length = Math.min(ID3V1_BYTES, bound - start);
    const tail = await source.at(bound - length, length);
    if (tail.length === ID3V1_BYTES && tail.toString("latin1", 0, 3) === "TAG") {
      oldTags.push(Buffer.from(tail));
      bound -= ID3V1_BYTES;
      continue;
    }
    const foreignBytes = await foreignTagBytes(source, start, bound, tail);
    if (foreignBytes !== undefined) {
      bound -= foreignBytes;
      continue;
    }
    const footer = tail.subarray(-TAG_HEADER_BYTES);
    if (tail.length < 2 * TAG_HEADER_BYTES || footer.toString("latin1", 0, 3) !== "3DI") break;
    const tagStart = bound - (readSyncsafe(footer, 6) ?? bound) - 2 * TAG_HEADER_BYTES;
    if (tagStart < start || (await id3Tag(source, tagStart, bound, meta, issue)) !== bound) {
      issue("id3v2:invalid-trailing-tag");
      isProven = false;
      break;
    }
    bound = tagStart;
  }
  // Their short texts give way to those of the newer tags.
  for (const tag of oldTags) id3v1(tag, meta);
  return { bound, isProven };
}

const ignore = () => undefined;

/** Where a file begins whose format knows no tag in front, while its owner's programs do. */
export async function findSoundStart(source: ByteSource): Promise<number> {
  return (await readLeadingTags(source, createMetadata(source.size, null), ignore)).bound;
}

/** Where the sound ends in a file whose format knows no tag behind it. */
export async function findSoundEnd(source: ByteSource, start: number): Promise<number> {
  if (start >= source.size) return source.size;
  return (await readTrailingTags(source, start, createMetadata(source.size, null), ignore)).bound;
}
