import { createFrameSteps } from "../frame-steps";
import type { ByteRange, ReportIssue } from "../record";
import { createSoundDigest, type SoundDigest } from "../sound-digest";
import type { ByteSource } from "../source";
import { areCompatible, type MpegHeader, mpegHeader } from "./frame-header";
import { type VbrHeader, vbrHeader } from "./vbr-header";

const MAX_MPEG_FRAMES = 10_000_000;
const HEADER_BYTES = 4;
/** How far behind the tags the first frame may begin. */
const SEARCH_BYTES = 65_536;
/** The longest frame (160 kbit/s at 8 kHz) and the header behind it. */
const LONGEST_FRAME_BYTES = 2881 + 4;

export interface FirstFrame {
  readonly position: number;
  readonly header: MpegHeader;
  readonly vbr: VbrHeader | "invalid" | undefined;
}

/** Finds the first frame that is confirmed by a second one or by the end of the audio. */
export async function findFirstFrame(source: ByteSource, audio: ByteRange): Promise<FirstFrame | undefined> {
  const length = Math.min(SEARCH_BYTES + LONGEST_FRAME_BYTES, audio.end - audio.start);
  const bytes = await source.at(audio.start, length);
  for (let offset = 0; offset <= SEARCH_BYTES && offset + 4 <= bytes.length; offset++) {
    if (bytes[offset] !== 0xff) continue;
    const header = mpegHeader(bytes, offset);
    if (!header) continue;
    const position = audio.start + offset;
    const frameEnd = offset + header.frameLength;
    const next = mpegHeader(bytes, frameEnd);
    if (audio.start + frameEnd === audio.end || (next && areCompatible(header, next))) {
      return { position, header, vbr: vbrHeader(bytes.subarray(offset, frameEnd), header) };
    }
  }
  return undefined;
}

/** The sums over the frames that were walked. */
export interface FrameTotals {
  frames: number;
  samples: number;
  bytes: number;
  /** The bitrate of all frames, while they share one. */
  commonBitrate: number | undefined;
  /** The same without the first frame, which may hold no audio. */
  laterBitrate: number | undefined;
}

interface FrameWalk {
  readonly totals: Readonly<FrameTotals>;
  /** Hears all whole frames but the one that only counts the others. */
  readonly sound: SoundDigest;
  /** Whether the walk ended before the audio does only because its last frame is cut. */
  isLastCut(): boolean;
  /** Takes the next bytes of the audio; false as soon as something else than frames stands there. */
  take(bytes: Buffer): boolean;
  /** Whether the last frame ended where the audio does. */
  finish(): boolean;
}

/** Walks every frame of the audio, whose bytes come in pieces of any size. */
export function createFrameWalk(first: FirstFrame, audio: ByteRange, issue: ReportIssue): FrameWalk {
  const totals: FrameTotals = {
    frames: 0,
    samples: 0,
    bytes: 0,
    commonBitrate: first.header.bitrate,
    laterBitrate: undefined,
  };
  const frameBytes = audio.end - first.position;
  const sound = createSoundDigest(first.vbr ? first.header.frameLength : 0);
  let isSound = true;
  let isCut = false;

  function fail(code: string): undefined {
    issue(code);
    isSound = false;
  }

  function takeFrame(bytes: Buffer, offset: number): number | undefined {
    if (totals.frames === MAX_MPEG_FRAMES) return fail("mp3:frame-limit");
    const header = mpegHeader(bytes, offset);
    if (!header || !areCompatible(header, first.header)) return fail("mp3:invalid-or-trailing-frame");
    if (header.frameLength > frameBytes - totals.bytes) {
      isCut = totals.frames > 0;
      return fail("mp3:truncated-frame");
    }

    if (header.bitrate !== totals.commonBitrate) totals.commonBitrate = undefined;
    if (totals.frames === 1) totals.laterBitrate = header.bitrate;
    else if (header.bitrate !== totals.laterBitrate) totals.laterBitrate = undefined;
    totals.frames++;
    totals.samples += header.samplesPerFrame;
    totals.bytes += header.frameLength;
    return header.frameLength;
  }

  return {
    totals,
    sound,
    isLastCut: () => isCut,
    take: createFrameSteps(first.position - audio.start, HEADER_BYTES, takeFrame, sound.take),
    finish() {
      if (isSound && totals.bytes !== frameBytes) {
        isCut = totals.frames > 0;
        fail("mp3:invalid-or-trailing-frame");
      }
      return isSound;
    },
  };
}
