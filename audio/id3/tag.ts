import type { MusicMetadata1500, ReportIssue } from "../record";
import { type ByteSource, createMemorySource } from "../source";
import {
  allowedTagFlags,
  type FrameHeader,
  frameFlags,
  frameHeaderBytes,
  readFrameHeader,
  readSyncsafe,
  readTagHeader,
  removeUnsynchronisation,
  TAG_HEADER_BYTES,
  type TagHeader,
  type TagVersion,
  tagFlags,
} from "./layout";
import { applyText, textFields } from "./text";

const MAX_TEXT = 64 * 1024;
const MAX_UNSYNC_TAG = 1024 * 1024;
const MAX_FRAMES = 4096;

/** Where the frames of one tag lie. */
interface TagBody {
  readonly source: ByteSource;
  readonly start: number;
  readonly end: number;
}

/**
 * Reads the ID3v2 tag at an offset into the record. Gives the tag's end, whatever became of its frames; nothing when
 * no tag starts there, and "invalid" when nobody can say where it ends.
 */
export async function id3Tag(
  source: ByteSource,
  offset: number,
  limit: number,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<number | "invalid" | undefined> {
  const start = await source.at(offset, TAG_HEADER_BYTES);
  if (start.length < TAG_HEADER_BYTES || start.toString("latin1", 0, 3) !== "ID3") return undefined;
  const header = readTagHeader(start);
  if (!header) {
    issue("id3v2:invalid-header");
    return "invalid";
  }
  const { version, flags, size } = header;
  const hasFooter = version === 4 && (flags & tagFlags.footer) !== 0;
  const end = offset + TAG_HEADER_BYTES + size + (hasFooter ? TAG_HEADER_BYTES : 0);
  if (end > limit) {
    issue("id3v2:truncated-tag");
    return "invalid";
  }
  if ((flags & ~allowedTagFlags[version]) !== 0) {
    issue("id3v2:unsupported-flags");
    return end;
  }
  if (version === 2 && (flags & 0x40) !== 0) {
    issue("id3v2:compressed-tag");
    return end;
  }
  if (hasFooter) {
    const bytes = await source.at(end - TAG_HEADER_BYTES, TAG_HEADER_BYTES);
    const footer = bytes.toString("latin1", 0, 3) === "3DI" ? readTagHeader(bytes) : undefined;
    if (footer?.version !== version || footer.size !== size) {
      issue("id3v2:invalid-footer");
      return "invalid";
    }
  }
  const body = await openBody(source, offset + TAG_HEADER_BYTES, header, issue);
  if (body) await readFrames(body, header, meta, issue);
  return end;
}

/** Finds the frames of a tag, behind its extended header and without its unsynchronisation. */
async function openBody(
  source: ByteSource,
  start: number,
  { version, flags, size }: TagHeader,
  issue: ReportIssue,
): Promise<TagBody | undefined> {
  let body: TagBody = { source, start, end: start + size };
  if (version !== 4 && (flags & tagFlags.unsynchronised) !== 0) {
    if (size > MAX_UNSYNC_TAG) {
      issue("id3v2:oversized-unsynchronised-tag");
      return undefined;
    }
    const plain = removeUnsynchronisation(await source.at(start, size));
    body = { source: createMemorySource(plain), start: 0, end: plain.length };
  }
  if ((flags & tagFlags.extendedHeader) === 0) return body;

  const extendedBytes = await extendedHeaderBytes(body, version);
  if (extendedBytes === undefined || extendedBytes > body.end - body.start) {
    issue("id3v2:invalid-extended-header");
    return undefined;
  }
  return { ...body, start: body.start + extendedBytes };
}

async function extendedHeaderBytes(
  { source, start, end }: TagBody,
  version: TagVersion,
): Promise<number | undefined> {
  const bytes = await source.at(start, Math.min(4, end - start));
  if (bytes.length < 4) return undefined;
  const length = version === 3 ? bytes.readUInt32BE() + 4 : readSyncsafe(bytes, 0);
  return length !== undefined && length >= (version === 3 ? 10 : 6) ? length : undefined;
}

async function readFrames(
  { source, start, end }: TagBody,
  { version, flags: flagsOfTag }: TagHeader,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<void> {
  const headerBytes = frameHeaderBytes(version);
  let position = start;
  for (let frames = 0; position < end; frames++) {
    if (frames === MAX_FRAMES) {
      issue("id3v2:frame-limit");
      return;
    }
    const bytes = await source.at(position, Math.min(headerBytes, end - position));
    // Zeros fill the room that a writer left for longer texts.
    if (bytes.length === 0 || bytes[0] === 0) return;
    if (bytes.length < headerBytes) {
      issue("id3v2:truncated-frame-header");
      return;
    }
    const header = readFrameHeader(bytes, version);
    const { id, flags } = header;
    // Odd names and empty frames are passed over: what follows them is mostly sound.
    if (!/^[A-Z0-9]+\0?$/.test(id)) issue("id3v2:invalid-frame-id");
    position += headerBytes;
    const size = await findFrameSize(source, position, end, header);
    if (!size) issue("id3v2:invalid-frame-size");
    if (size === undefined || size > end - position) {
      issue("id3v2:invalid-frame-size");
      return;
    }
    // Some programs gave new tags the short names of old ones.
    const field = size > 0 ? textFields.get(id.replace("\0", "")) : undefined;
    if (field) {
      const unsynchronised = version === 4 && (flagsOfTag & tagFlags.unsynchronised) !== 0;
      const body = await readTextBody(source, position, size, { version, flags, unsynchronised }, issue);
      if (body) applyText(body, field, meta, issue);
    }
    position += size;
  }
}

/** Where a size has two meanings, the next frame tells which one is right. */
async function findFrameSize(
  source: ByteSource,
  start: number,
  end: number,
  { plainSize, size }: FrameHeader,
): Promise<number | undefined> {
  if (size === plainSize) return size;
  for (const possible of [size, plainSize]) {
    if (possible === undefined || possible > end - start) continue;
    const next = await source.at(start + possible, Math.min(4, end - start - possible));
    if (/^(?:[A-Z0-9]+\0?|\0*)$/.test(next.toString("latin1"))) return possible;
  }
  return size;
}

async function readTextBody(
  source: ByteSource,
  position: number,
  size: number,
  frame: { readonly version: TagVersion; readonly flags: number; readonly unsynchronised: boolean },
  issue: ReportIssue,
): Promise<Buffer | undefined> {
  const known = frameFlags[frame.version];
  if (size > MAX_TEXT) {
    issue("id3v2:oversized-text-frame");
    return undefined;
  }
  if ((frame.flags & known.compressedOrEncrypted) !== 0) {
    issue("id3v2:compressed-or-encrypted-frame");
    return undefined;
  }
  let body = await source.at(position, size);
  if (frame.unsynchronised || (frame.flags & known.unsynchronised) !== 0)
    body = removeUnsynchronisation(body);
  const prefixBytes =
    ((frame.flags & known.grouping) !== 0 ? 1 : 0) + ((frame.flags & known.dataLength) !== 0 ? 4 : 0);
  if (body.length <= prefixBytes) {
    issue("id3v2:invalid-frame-prefix");
    return undefined;
  }
  return body.subarray(prefixBytes);
}
