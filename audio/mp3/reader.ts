import { readLeadingTags, readTrailingTags } from "../id3/tags-around";
import {
  type AudioPayload1500,
  type ByteRange,
  createMetadata,
  type MusicMetadata1500,
  type ReportIssue,
} from "../record";
import type { ByteSource } from "../source";
import { createFrameWalk, type FirstFrame, type FrameTotals, findFirstFrame } from "./frames";

const PAYLOAD_PREFIX = Buffer.from("DIZ-AUDIO1500\0mp3\0", "latin1");
/** How much of a remote file is looked at for its bitrate. */
const BITRATE_SAMPLE_BYTES = 256 * 1024;
const LOWEST_BITRATE = 8000;
const HIGHEST_BITRATE = 448_000;

/** Reads an MP3 file: the tags on both sides of the audio, then the first frame and, as check, all others. */
export async function mp3(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<AudioPayload1500> {
  const leading = await readLeadingTags(source, meta, issue);
  const trailing = await readTrailingTags(source, leading.bound, meta, issue);
  const audio: ByteRange = { start: leading.bound, end: trailing.bound };
  if (!leading.isProven || !trailing.isProven || audio.end - audio.start < 4) {
    issue("mp3:no-complete-audio");
    return { ranges: [] };
  }
  const first = await findFirstFrame(source, audio);
  if (!first) {
    issue("mp3:no-mpeg-audio");
    return { ranges: [audio] };
  }
  if (first.position > audio.start) issue("mp3:leading-nonaudio-bytes");
  const walk = createFrameWalk(first, audio, issue);
  const finish = () => {
    const isWhole = walk.finish();
    // The frames tell the playing time, also where the last one is cut or the encoder counted them wrong.
    if (isWhole || walk.isLastCut()) {
      const isFirstSilent = first.vbr !== undefined && walk.totals.frames > 1;
      describe(walk.totals, first, walk.totals.frames - (isFirstSilent ? 1 : 0), meta);
    }
    const isComplete = isWhole && applyTotals(walk.totals, first, meta, issue);
    // Other bytes in front may belong to the audio or not, so they prove nothing.
    return isComplete && first.position === audio.start;
  };
  return { ranges: [audio], prefix: PAYLOAD_PREFIX, check: { take: walk.take, finish, sound: walk.sound } };
}

/** Sets playing time and bitrate as the encoder's header counts the frames, unless they contradict it. */
function applyTotals(
  totals: FrameTotals,
  first: FirstFrame,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): boolean {
  const { vbr } = first;
  if (vbr === "invalid" || vbr?.frames === 0 || vbr?.bytes === 0) {
    issue("mp3:invalid-vbr-header");
    return false;
  }
  // Encoders differ on whether the frame that holds this header counts.
  const isFirstSilent = vbr?.frames === totals.frames - 1;
  if (vbr?.frames !== undefined && vbr.frames !== totals.frames && !isFirstSilent) {
    issue("mp3:vbr-frame-count-mismatch");
    return false;
  }
  if (vbr?.bytes !== undefined && vbr.bytes !== totals.bytes) {
    issue("mp3:vbr-byte-count-mismatch");
    return false;
  }
  describe(totals, first, vbr?.frames ?? totals.frames, meta);
  return true;
}

/** Takes in the sound of so many frames, which may be all but the first. */
function describe(
  totals: FrameTotals,
  { header }: FirstFrame,
  frames: number,
  meta: MusicMetadata1500,
): void {
  const bitrate = frames < totals.frames ? totals.laterBitrate : totals.commonBitrate;
  meta.durationSec = (frames * header.samplesPerFrame) / header.sampleRate;
  meta.bitrate = bitrate ?? (totals.bytes * 8) / meta.durationSec;
  meta.bitrateMode = bitrate === undefined ? "vbr" : "cbr";
}

/** The bitrate from the first part of a file, for files that are too far away to be read whole. */
export async function mp3Bitrate(source: ByteSource): Promise<number | null> {
  const ignore = () => undefined;
  const { bound, isProven } = await readLeadingTags(source, createMetadata(source.size, null), ignore);
  const first = isProven ? await findFirstFrame(source, { start: bound, end: source.size }) : undefined;
  if (!first) return null;
  const { vbr, header, position } = first;
  if (vbr && vbr !== "invalid" && vbr.frames && vbr.bytes) {
    const average = (vbr.bytes * 8 * header.sampleRate) / (vbr.frames * header.samplesPerFrame);
    // What no frame can have, all of them can't have either: such a header lies.
    if (average >= LOWEST_BITRATE && average <= HIGHEST_BITRATE) return average;
  }
  const walk = createFrameWalk(first, { start: position, end: source.size }, ignore);
  const isSound = walk.take(await source.at(position, BITRATE_SAMPLE_BYTES));
  return (isSound && walk.totals.commonBitrate) || null;
}
