import { createFrameSteps } from "../frame-steps";
import { readSyncsafe, TAG_HEADER_BYTES, tagFlags } from "../id3/layout";
import { id3Tag } from "../id3/tag";
import { findSoundEnd } from "../id3/tags-around";
import {
  type AudioPayload1500,
  averageBitrate,
  type ByteRange,
  invalidAudio,
  type MusicMetadata1500,
  type ReportIssue,
} from "../record";
import { createSoundDigest } from "../sound-digest";
import type { ByteSource } from "../source";
import { ADTS_HEADER_BYTES, type AdtsHeader, adtsHeader } from "./frame-header";

const MAX_FRAMES = 10_000_000;
/** How much of a remote file is looked at for its bitrate. */
const BITRATE_SAMPLE_BYTES = 256 * 1024;

/** Reads a raw AAC file. Nothing but its frames tells about the audio, so all are walked. */
export async function aac(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue = () => undefined,
): Promise<AudioPayload1500> {
  const start = await findStart(source);
  // The format has no place for names, so programs put them in front.
  if (start > 0) await id3Tag(source, 0, source.size, meta, issue);
  const audio: ByteRange = { start, end: await findSoundEnd(source, start) };
  const walk = createFrameWalk(audio);
  const finish = () => {
    const { bytes, fault, first, samples } = walk.totals;
    if (first) {
      const { sampleRate, channels } = first;
      const durationSec = samples / sampleRate;
      const bitrate = averageBitrate(bytes, durationSec);
      const found: Partial<MusicMetadata1500> = { sampleRate, channels, codec: "aac", durationSec, bitrate };
      Object.assign(meta, found);
    }
    const rest = audio.end - audio.start - bytes;
    if (fault !== undefined) throw invalidAudio(fault);
    if (rest > 0 && rest < ADTS_HEADER_BYTES) throw invalidAudio("Invalid AAC ADTS frame");
    if (rest !== 0 || !first) throw invalidAudio("Incomplete AAC stream");
    return true;
  };
  return { ranges: [audio], check: { take: walk.take, finish, sound: walk.sound } };
}

/** The audio begins behind a tag. */
async function findStart(source: ByteSource): Promise<number> {
  const bytes = await source.at(0, TAG_HEADER_BYTES);
  if (bytes.toString("latin1", 0, 3) !== "ID3") return 0;
  const size = readSyncsafe(bytes, 6);
  if (size === undefined) throw invalidAudio("Invalid AAC ID3 prefix");
  const hasFooter = (bytes.readUInt8(5) & tagFlags.footer) !== 0;
  return TAG_HEADER_BYTES + size + (hasFooter ? TAG_HEADER_BYTES : 0);
}

interface FrameTotals {
  first: AdtsHeader | undefined;
  frames: number;
  samples: number;
  bytes: number;
  /** What ended the walk before the audio did. */
  fault: string | undefined;
}

/** Walks the frames of the audio, whose bytes come in pieces of any size. */
function createFrameWalk(audio: ByteRange) {
  const totals: FrameTotals = { first: undefined, frames: 0, samples: 0, bytes: 0, fault: undefined };
  const sound = createSoundDigest();

  function fail(fault: string): undefined {
    totals.fault = fault;
  }

  function takeFrame(bytes: Buffer, offset: number): number | undefined {
    if (totals.frames === MAX_FRAMES) return undefined;
    const header = adtsHeader(bytes, offset);
    if (header === "unknown") return fail("Invalid AAC ADTS frame");
    if (header === "invalid") return fail("Invalid AAC audio format");
    totals.first ??= header;
    const { frameLength, samples } = header;
    const isSame = header.sampleRate === totals.first.sampleRate && header.channels === totals.first.channels;
    if (!isSame || frameLength > audio.end - audio.start - totals.bytes) {
      return fail("Invalid AAC audio format");
    }
    totals.frames++;
    totals.samples += samples;
    totals.bytes += frameLength;
    return frameLength;
  }

  return { totals, sound, take: createFrameSteps(0, ADTS_HEADER_BYTES, takeFrame, sound.take) };
}

/** The mean bitrate of the first part of a file, for files that are too far away to be read whole. */
export async function aacBitrate(source: ByteSource): Promise<number | null> {
  const start = await findStart(source);
  const { take, totals } = createFrameWalk({ start, end: source.size });
  take(await source.at(start, BITRATE_SAMPLE_BYTES));
  return totals.first ? averageBitrate(totals.bytes, totals.samples / totals.first.sampleRate) : null;
}
