import { readComments } from "../comments";
import { averageBitrate, invalidAudio, type MusicMetadata1500, type ReportIssue } from "../record";
import type { ByteSource } from "../source";
import {
  commentsOffset,
  isVorbisSetup,
  type OggFormat,
  PACKET_START_BYTES,
  readIdentification,
} from "./codecs";
import { readPackets } from "./packets";
import { MAX_PAGE_BYTES, readPageHeader } from "./pages";

interface OggStream extends OggFormat {
  readonly serial: number;
}

/** Reads an Ogg file with Opus or Vorbis audio. */
export async function ogg(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<undefined> {
  const { serial, preSkip, ...format } = await readHeaders(source, meta, issue);
  const samples = ((await lastGranule(source, serial)) ?? 0) - preSkip;
  if (samples <= 0) throw invalidAudio("Incomplete Ogg stream");
  const durationSec = samples / format.sampleRate;
  const bitrate = averageBitrate(source.size, durationSec);
  const found: Partial<MusicMetadata1500> = { ...format, durationSec, bitrate };
  Object.assign(meta, found);
}

/** Reads the packets before the audio. */
async function readHeaders(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<OggStream> {
  let stream: OggStream | undefined;
  // Covers stand among the comments, so these may be long.
  const packets = readPackets(source, (start) => commentsOffset(start) !== undefined);
  for await (const { serial, content } of packets) {
    const start = await content.at(0, PACKET_START_BYTES);
    if (!stream) {
      const format = readIdentification(start);
      if (!format) throw invalidAudio("Unsupported Ogg audio codec");
      if (format.channels === 0 || format.sampleRate === 0) throw invalidAudio("Invalid Ogg audio format");
      stream = { ...format, serial };
      continue;
    }
    const offset = commentsOffset(start);
    if (offset !== undefined) {
      await readComments(content, { start: offset, end: content.size }, "Ogg", meta, issue);
    } else if (stream.codec === "opus" || !isVorbisSetup(start)) break;
  }
  if (!stream) throw invalidAudio("Missing Ogg identification");
  return stream;
}

/** What the file's last page says to be played at its end, when it also ends the stream. */
async function lastGranule(source: ByteSource, serial: number): Promise<number | undefined> {
  const length = Math.min(MAX_PAGE_BYTES, source.size);
  const tail = await source.at(source.size - length, length);
  for (let offset = tail.length - 1; offset >= 0; offset--) {
    const page = readPageHeader(tail, offset);
    const isEnd = page && offset + page.headerBytes + page.bodyBytes === tail.length;
    if (isEnd && page.isLast && page.serial === serial && page.granule !== undefined) return page.granule;
  }
  return undefined;
}
