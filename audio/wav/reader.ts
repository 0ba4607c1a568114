import { createHash } from "node:crypto";
import { TAG_HEADER_BYTES } from "../id3/layout";
import { id3Tag } from "../id3/tag";
import type { AudioPayload1500, ByteRange, MusicMetadata1500, ReportIssue } from "../record";
import type { ByteSource } from "../source";
import { MIN_FORMAT_BYTES, readWavFormat, type WavFormat } from "./format";
import { wavInfo } from "./info";

const MAX_CHUNKS = 65_536;
const MAX_FORMAT_BYTES = 64 * 1024;

/** What the chunks of a sound file tell. */
interface WavContent {
  format?: WavFormat & { readonly sha256: string };
  data?: ByteRange;
  /** Samples of each channel. */
  sampleFrames?: number;
}

/** Reads a WAV file: its tags, and its samples together with the exact description of their format. */
export async function wav(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioPayload1500 | undefined> {
  const start = await source.at(0, 12);
  if (start.toString("latin1", 0, 4) !== "RIFF" || start.toString("latin1", 8, 12) !== "WAVE") {
    issue("wav:invalid-riff-header");
    return undefined;
  }
  const end = start.readUInt32LE(4) + 8;
  if (end < 12 || end > source.size) {
    issue("wav:truncated-riff");
    return undefined;
  }
  const content = await readChunks(source, end, meta, issue);
  if (!content?.format || !content.data || content.data.end === content.data.start) {
    issue("wav:no-complete-audio");
    return undefined;
  }
  const { format, data, sampleFrames } = content;
  const dataBytes = data.end - data.start;
  let prefix = `DIZ-AUDIO1500\0wav\0fmt-sha256\0${format.sha256}\0`;
  if (format.isFixed) {
    if (dataBytes % format.blockAlign !== 0) {
      issue("wav:incomplete-sample-block");
      return undefined;
    }
    meta.durationSec = dataBytes / format.byteRate;
    meta.bitrate = format.byteRate * 8;
  } else {
    if (!sampleFrames) {
      issue("wav:unknown-compressed-duration");
      return undefined;
    }
    meta.durationSec = sampleFrames / format.sampleRate;
    meta.bitrate = (dataBytes * 8) / meta.durationSec;
    prefix += `${sampleFrames}\0`;
  }
  return { ranges: [data], prefix: Buffer.from(prefix, "latin1") };
}

/** Reads all chunks; nothing when one of them is broken, as then the others can't be trusted. */
async function readChunks(
  source: ByteSource,
  end: number,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<WavContent | undefined> {
  const content: WavContent = {};
  let position = 12;
  for (let chunks = 0; position < end; chunks++) {
    if (chunks === MAX_CHUNKS) {
      issue("wav:chunk-limit");
      return undefined;
    }
    const header = await source.at(position, Math.min(8, end - position));
    if (header.length < 8) {
      issue("wav:truncated-chunk-header");
      return undefined;
    }
    const id = header.toString("latin1", 0, 4);
    const length = header.readUInt32LE(4);
    const data: ByteRange = { start: position + 8, end: position + 8 + length };
    position = data.end + (length % 2);
    if (position > end) {
      issue("wav:truncated-chunk");
      return undefined;
    }
    const problem = await readChunk(source, id, data, content, meta, issue);
    if (problem !== undefined) {
      issue(problem);
      return undefined;
    }
  }
  return content;
}

/** Takes in one chunk; gives the issue that breaks the file, if there is one. */
async function readChunk(
  source: ByteSource,
  id: string,
  data: ByteRange,
  content: WavContent,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<string | undefined> {
  const { start, end } = data;
  const length = end - start;
  switch (id) {
    case "fmt ": {
      if (content.format || length < MIN_FORMAT_BYTES || length > MAX_FORMAT_BYTES) {
        return "wav:invalid-or-duplicate-fmt";
      }
      const chunk = await source.at(start, length);
      if (chunk.length < length) return "wav:truncated-chunk";
      const format = readWavFormat(chunk);
      if (typeof format === "string") return format;
      content.format = { ...format, sha256: createHash("sha256").update(chunk).digest("hex") };
      break;
    }
    case "data":
      if (content.data) return "wav:multiple-data-chunks";
      content.data = data;
      break;
    case "fact": {
      const count = await source.at(start, Math.min(4, length));
      if (count.length === 4) content.sampleFrames = count.readUInt32LE();
      break;
    }
    case "LIST": {
      const type = await source.at(start, Math.min(4, length));
      const isInfo = type.toString("latin1") === "INFO";
      if (isInfo) await wavInfo(source, start + 4, end, meta, issue);
      break;
    }
    case "id3 ":
    case "ID3 ":
      if (length >= TAG_HEADER_BYTES) await id3Tag(source, start, end, meta, issue);
      break;
  }
  return undefined;
}
