/*
 * Reads format and tags from the first packets of an Ogg stream, then takes the playing time from
 * its last page without walking the pages between. The headers come first because they give the
 * serial by which the end is found. Unusable headers throw, while a bad end is returned as a fault
 * beside the payload, after the record has been filled.
 */
import { readComments } from "../comments";
import {
  type AudioPayload1500,
  averageBitrate,
  invalidAudio,
  type MusicMetadata1500,
  type ReportIssue,
} from "../record";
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
import { createPageSound } from "./sound";

interface OggStream extends OggFormat {
  readonly serial: number;
}

/** Reads an Ogg file with Opus or Vorbis audio. */
export async function ogg(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioPayload1500> {
  const { codec, channels, headerPackets, preSkip, sampleRate, serial } = await readHeaders(
    source,
    meta,
    issue,
  );
  const end = await findEnd(source, serial);
  const samples = end.granule - preSkip;
  const durationSec = samples > 0 ? samples / sampleRate : null;
  // A null duration passes through, so the bitrate is null as well.
  const bitrate = durationSec && averageBitrate(source.size, durationSec);
  const found: Partial<MusicMetadata1500> = { codec, channels, sampleRate, durationSec, bitrate };
  Object.assign(meta, found);
  return {
    ranges: [{ start: 0, end: source.size }],
    sound: createPageSound(headerPackets),
    ...(!(end.isWhole && samples > 0) && { fault: invalidAudio("Incomplete Ogg stream") }),
  };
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
      // Comments don't end the loop, so a Vorbis setup packet behind them is passed over too. The
      // first other packet stops it.
      await readComments(content, { start: offset, end: content.size }, "Ogg", meta, issue);
    } else if (stream.codec === "opus" || !isVorbisSetup(start)) break;
  }
  // Reached when no packet was completed, as in an empty file.
  if (!stream) throw invalidAudio("Missing Ogg identification");
  return stream;
}

/** What the last page says to be played at its end, and whether it ends the stream together with the file. */
async function findEnd(
  source: ByteSource,
  serial: number,
): Promise<{ readonly granule: number; readonly isWhole: boolean }> {
  // The largest possible page fits in this tail, so a whole last page is found wherever it starts.
  const length = Math.min(MAX_PAGE_BYTES, source.size);
  const tail = await source.at(source.size - length, length);
  let last = 0;
  // Searching backwards meets the latest page first.
  for (let offset = tail.length - 1; offset >= 0; offset--) {
    const page = readPageHeader(tail, offset);
    if (page?.serial !== serial || page.granule === undefined) continue;
    const isEnd = page.isLast && offset + page.headerBytes + page.bodyBytes === tail.length;
    if (isEnd) return { granule: page.granule, isWhole: true };
    // Keeps the nonzero granule nearest the end, so a cut file still gets a duration.
    last ||= page.granule;
  }
  return { granule: last, isWhole: false };
}
