import { createFrameSteps } from "../frame-steps";
import { readSyncsafe, TAG_HEADER_BYTES, tagFlags } from "../id3/layout";
import {
  type AudioPayload1500,
  averageBitrate,
  type ByteRange,
  invalidAudio,
  type MusicMetadata1500,
} from "../record";
import type { ByteSource } from "../source";
import { ADTS_HEADER_BYTES, type AdtsHeader, adtsHeader } from "./frame-header";

const MAX_FRAMES = 10_000_000;
/** How much of a remote file is looked at for its bitrate. */
const BITRATE_SAMPLE_BYTES = 256 * 1024;

/** Reads a raw AAC file. Nothing but its frames tells about the audio, so all are walked. */
export async function aac(source: ByteSource, meta: MusicMetadata1500): Promise<AudioPayload1500> {
  const audio = await findAudio(source);
  const walk = createFrameWalk(audio);
  const finish = () => {
    const { bytes, first, samples } = walk.totals;
    const rest = audio.end - audio.start - bytes;
    if (rest > 0 && rest < ADTS_HEADER_BYTES) throw invalidAudio("Invalid AAC ADTS frame");
    if (rest !== 0 || !first) throw invalidAudio("Incomplete AAC stream");
    const { sampleRate, channels } = first;
    const durationSec = samples / sampleRate;
    const bitrate = averageBitrate(bytes, durationSec);
    const found: Partial<MusicMetadata1500> = { sampleRate, channels, codec: "aac", durationSec, bitrate };
    Object.assign(meta, found);
    return true;
  };
  return { ranges: [audio], check: { take: walk.take, finish } };
}

/** The audio begins behind a tag that is left unread. */
async function findAudio(source: ByteSource): Promise<ByteRange> {
  const bytes = await source.at(0, TAG_HEADER_BYTES);
  if (bytes.toString("latin1", 0, 3) !== "ID3") return { start: 0, end: source.size };
  const size = readSyncsafe(bytes, 6);
  if (size === undefined) throw invalidAudio("Invalid AAC ID3 prefix");
  const hasFooter = (bytes.readUInt8(5) & tagFlags.footer) !== 0;
  return { start: TAG_HEADER_BYTES + size + (hasFooter ? TAG_HEADER_BYTES : 0), end: source.size };
}

interface FrameTotals {
  first: AdtsHeader | undefined;
  frames: number;
  samples: number;
  bytes: number;
}

/** Walks the frames of the audio, whose bytes come in pieces of any size. */
function createFrameWalk(audio: ByteRange) {
  const totals: FrameTotals = { first: undefined, frames: 0, samples: 0, bytes: 0 };

  function takeFrame(bytes: Buffer, offset: number): number | undefined {
    if (totals.frames === MAX_FRAMES) return undefined;
    const header = adtsHeader(bytes, offset);
    if (header === "unknown") throw invalidAudio("Invalid AAC ADTS frame");
    if (header === "invalid") throw invalidAudio("Invalid AAC audio format");
    totals.first ??= header;
    const { frameLength, samples } = header;
    const isSame = header.sampleRate === totals.first.sampleRate && header.channels === totals.first.channels;
    if (!isSame || frameLength > audio.end - audio.start - totals.bytes) {
      throw invalidAudio("Invalid AAC audio format");
    }
    totals.frames++;
    totals.samples += samples;
    totals.bytes += frameLength;
    return frameLength;
  }

  return { totals, take: createFrameSteps(0, ADTS_HEADER_BYTES, takeFrame) };
}

/** The mean bitrate of the first part of a file, for files that are too far away to be read whole. */
export async function aacBitrate(source: ByteSource): Promise<number | null> {
  const audio = await findAudio(source);
  const { take, totals } = createFrameWalk(audio);
  take(await source.at(audio.start, BITRATE_SAMPLE_BYTES));
  return totals.first ? averageBitrate(totals.bytes, totals.samples / totals.first.sampleRate) : null;
}
