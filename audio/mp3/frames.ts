import type { ByteRange, ReportIssue } from "../record";
import type { ByteSource } from "../source";
import { areCompatible, type MpegHeader, mpegHeader } from "./frame-header";
import { type VbrHeader, vbrHeader } from "./vbr-header";

const MAX_MPEG_FRAMES = 10_000_000;
/** How far behind the tags the first frame may begin. */
const SEARCH_BYTES = 65_536;
/** The longest frame (160 kbit/s at 8 kHz) and the header behind it. */
const LONGEST_FRAME_BYTES = 2881 + 4;
/** Headers are looked up in pieces of this size, of which the window of a file holds several. */
const WALK_BYTES = 64 * 1024;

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

/** The sums over all frames that were walked. */
export interface FrameTotals {
  readonly frames: number;
  readonly samples: number;
  readonly bytes: number;
  /** The bitrate of all frames, when they share one. */
  readonly commonBitrate: number | undefined;
  /** The same without the first frame, which may hold no audio. */
  readonly laterBitrate: number | undefined;
}

/**
 * Walks the frames from the first one on, until one ends at or behind `until`. Gives nothing when something else
 * stands between them or the audio's end cuts one.
 */
export async function walkFrames(
  source: ByteSource,
  first: FirstFrame,
  end: number,
  issue: ReportIssue,
  until = end,
): Promise<FrameTotals | undefined> {
  let position = first.position;
  let frames = 0;
  let samples = 0;
  let commonBitrate: number | undefined = first.header.bitrate;
  let laterBitrate: number | undefined;

  while (position < until) {
    const piece = await source.at(position, Math.min(WALK_BYTES, end - position));
    let offset = 0;
    do {
      if (frames === MAX_MPEG_FRAMES) {
        issue("mp3:frame-limit");
        return undefined;
      }
      const header = mpegHeader(piece, offset);
      if (!header || !areCompatible(header, first.header)) {
        issue("mp3:invalid-or-trailing-frame");
        return undefined;
      }
      if (header.frameLength > end - position - offset) {
        issue("mp3:truncated-frame");
        return undefined;
      }
      if (header.bitrate !== commonBitrate) commonBitrate = undefined;
      if (frames === 1) laterBitrate = header.bitrate;
      else if (header.bitrate !== laterBitrate) laterBitrate = undefined;
      frames++;
      samples += header.samplesPerFrame;
      offset += header.frameLength;
      // The next piece begins with a header that this one cuts.
    } while (offset + 4 <= piece.length);
    position += offset;
  }
  return { frames, samples, bytes: position - first.position, commonBitrate, laterBitrate };
}
