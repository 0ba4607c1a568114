import { sha256Hex } from "../../host/files/sha256";
import { TAG_HEADER_BYTES } from "../id3/layout";
import { id3Tag } from "../id3/tag";
import type { AudioPayload1500, ByteRange, MusicMetadata1500, ReportIssue } from "../record";
import type { ByteSource } from "../source";
import { MIN_FORMAT_BYTES, readWavFormat, type WavFormat } from "./format";
import { wavInfo } from "./info";

const MAX_CHUNKS = 65_536;
const MAX_FORMAT_BYTES = 64 * 1024;
/** What stands for a length that a program couldn't know, because it wrote into a pipe. */
const UNKNOWN_LENGTH = 0xffffffff;

/** What the chunks of a sound file tell. */
interface WavContent {
  format?: WavFormat & { readonly sha256: string };
  data?: ByteRange;
  /** Samples of each channel. */
  sampleFrames?: number;
  /** A chunk is broken, so that what else was found can't be trusted. */
  isBroken?: boolean;
}

/** Reads a WAV file: its tags, and its samples together with the exact description of their format. */
export async function wav(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioPayload1500> {
  const start = await source.at(0, 12);
  if (start.toString("latin1", 0, 4) !== "RIFF" || start.toString("latin1", 8, 12) !== "WAVE") {
    issue("wav:invalid-riff-header");
    return { ranges: [] };
  }
  const length = start.readUInt32LE(4);
  const end = length === UNKNOWN_LENGTH ? source.size : length + 8;
  if (end < 12 || end > source.size) {
    issue("wav:truncated-riff");
    const { data } = await readChunks(source, source.size, meta, () => undefined);
    return { ranges: data ? [data] : [] };
  }
  const { data, format, isBroken, sampleFrames } = await readChunks(source, end, meta, issue);
  const ranges = data ? [data] : [];
  if (isBroken || !format || !data || data.end === data.start) {
    issue("wav:no-complete-audio");
    return { ranges };
  }
  const dataBytes = data.end - data.start;
  let prefix = `DIZ-AUDIO1500\0wav\0fmt-sha256\0${format.sha256}\0`;
  if (format.isFixed) {
    if (dataBytes % format.blockAlign !== 0 && length !== UNKNOWN_LENGTH) {
      issue("wav:incomplete-sample-block");
      return { ranges };
    }
    meta.durationSec = dataBytes / format.byteRate;
    meta.bitrate = format.byteRate * 8;
  } else {
    if (!sampleFrames) {
      issue("wav:unknown-compressed-duration");
      return { ranges };
    }
    meta.durationSec = sampleFrames / format.sampleRate;
    meta.bitrate = (dataBytes * 8) / meta.durationSec;
    prefix += `${sampleFrames}\0`;
  }
  // Where nobody wrote down the end of the samples, it isn't proven.
  return { ranges, ...(length !== UNKNOWN_LENGTH && { prefix: Buffer.from(prefix, "latin1") }) };
}

/** Reads all chunks, or those before the first broken one. */
async function readChunks(
  source: ByteSource,
  end: number,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<WavContent> {
  const content: WavContent = {};
  const fail = (problem: string) => {
    issue(problem);
    return { ...content, isBroken: true };
  };
  let position = 12;
  for (let chunks = 0; position < end; chunks++) {
    if (chunks === MAX_CHUNKS) return fail("wav:chunk-limit");
    const header = await source.at(position, Math.min(8, end - position));
    if (header.length < 8) return fail("wav:truncated-chunk-header");
    const id = header.toString("latin1", 0, 4);
    const length = header.readUInt32LE(4);
    const start = position + 8;
    position = start + length + (length % 2);
    if (position > end) {
      const isData = id === "data" && !content.data;
      if (isData) content.data = { start, end };
      if (isData && length === UNKNOWN_LENGTH) return content;
      return fail("wav:truncated-chunk");
    }
    const problem = await readChunk(source, id, { start, end: start + length }, content, meta, issue);
    if (problem !== undefined) return fail(problem);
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
      content.format = { ...format, sha256: sha256Hex(chunk) };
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
