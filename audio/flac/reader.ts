import { readComments } from "../comments";
import { findSoundEnd, findSoundStart } from "../id3/tags-around";
import {
  type AudioPayload1500,
  averageBitrate,
  type ByteRange,
  invalidAudio,
  type MusicMetadata1500,
  type ReportIssue,
} from "../record";
import type { ByteSource } from "../source";
import { readStreamInfo, STREAM_INFO_BYTES } from "./stream-info";

const MAX_BLOCKS = 4096;
const blockTypes = { streamInfo: 0, comments: 4, invalid: 127 } as const;

interface Block extends ByteRange {
  readonly type: number;
  readonly isLast: boolean;
}

/** Reads a FLAC file: its description and its comments stand in blocks before the audio. Foreign tags are passed over. */
export async function flac(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioPayload1500> {
  const start = await findSoundStart(source);
  const signature = await source.at(start, 4);
  if (signature.toString("latin1") !== "fLaC") throw invalidAudio("Invalid FLAC signature");
  let position = start + 4;
  let isLast = false;
  for (let blocks = 0; !isLast; blocks++) {
    if (blocks === MAX_BLOCKS) throw invalidAudio("FLAC metadata limit");
    const block = await readBlock(source, position);
    const isStreamInfo = block.type === blockTypes.streamInfo;
    if (blocks === 0 && !isStreamInfo) throw invalidAudio("Invalid FLAC metadata");
    if (blocks > 0 && isStreamInfo) throw invalidAudio("Invalid FLAC STREAMINFO");
    if (isStreamInfo) await describe(source, block, meta);
    if (block.type === blockTypes.comments) await readComments(source, block, "FLAC", meta, issue);
    isLast = block.isLast;
    position = block.end;
  }
  const end = await findSoundEnd(source, position);
  const audioBytes = end - position;
  if (audioBytes <= 0) throw invalidAudio("FLAC has no audio frames");
  if (meta.durationSec) meta.bitrate = averageBitrate(audioBytes, meta.durationSec);
  return { ranges: [{ start: position, end }] };
}

async function readBlock(source: ByteSource, position: number): Promise<Block> {
  const header = await source.at(position, 4);
  if (header.length < 4) throw invalidAudio("Truncated FLAC block");
  const start = position + 4;
  const end = start + header.readUIntBE(1, 3);
  const type = header.readUInt8() & 127;
  if (end > source.size || type === blockTypes.invalid) throw invalidAudio("Invalid FLAC metadata");
  return { type, isLast: header.readUInt8() > 127, start, end };
}

async function describe(source: ByteSource, { start, end }: Block, meta: MusicMetadata1500): Promise<void> {
  const bytes = await source.at(start, STREAM_INFO_BYTES);
  if (end - start !== STREAM_INFO_BYTES || bytes.length < STREAM_INFO_BYTES) {
    throw invalidAudio("Invalid FLAC STREAMINFO");
  }
  const { samples, ...format } = readStreamInfo(bytes);
  if (format.sampleRate === 0) throw invalidAudio("Invalid FLAC sample rate");
  const durationSec = samples > 0 ? samples / format.sampleRate : null;
  const found: Partial<MusicMetadata1500> = { ...format, durationSec, codec: "flac" };
  Object.assign(meta, found);
}
