import { ID3V1_BYTES, id3v1 } from "../id3/id3v1";
import { readSyncsafe, TAG_HEADER_BYTES } from "../id3/layout";
import { id3Tag } from "../id3/tag";
import type { MusicMetadata1500, ReportIssue } from "../record";
import type { ByteSource } from "../source";

const MAX_TAGS = 8;

/** Where the audio begins or ends, as far as the tags there tell. */
export interface AudioBound {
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

/** Reads the ID3v1 tags and appended ID3v2.4 tags at the end of a file. */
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
