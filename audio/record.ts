import { CodedError } from "../shared/errors";
import type { AudioFormat } from "../shared/music";
import type { SoundDigest } from "./sound-digest";
import type { ByteSource } from "./source";

export type { AudioFormat };

/** Where and how an AIFF file keeps its samples. */
export interface AiffLayout {
  channels: number;
  /** Samples of each channel. */
  frames: number;
  /** Bits of one sample. */
  bits: number;
  sampleRate: number;
  littleEndian: boolean;
  dataStart: number;
  dataBytes: number;
}

/** What one reading of a music file found. */
export interface MusicMetadata1500 {
  title: string | null;
  artist: string | null;
  album: string | null;
  year: number | null;
  /** As the tag writes it, which may be "3/12". */
  trackNumber: string | null;
  discNumber: string | null;
  genres: string[];
  languages: string[];
  durationSec: number | null;
  /** Bits per second. */
  bitrate: number | null;
  format: AudioFormat | null;
  /** Digest of the whole file. */
  sha256: string | null;
  /** Digest of the encoded audio alone: equal for copies whose tags differ. */
  audioHash: string | null;
  /**
   * Makes the sound known again in this library, for files of every format and also where `audioHash` changes or can't
   * be: when a program wrote the frame anew that only counts the others, or cut the last one. Nothing where nobody can
   * say which bytes are the sound.
   */
  soundHash: string | null;
  size: number;
  mtimeMs: number | null;
  /** Codes of what was wrong with the content. */
  errors: string[];
  bitrateMode?: "cbr" | "vbr";
  codec?: "flac" | "aac" | "alac" | "opus" | "vorbis" | "aiff-pcm";
  sampleRate?: number;
  channels?: number;
  /** Bits of one sample. */
  bitDepth?: number;
  aiff1604?: AiffLayout;
}

export interface ByteRange {
  readonly start: number;
  /** The first byte after the range. */
  readonly end: number;
}

/** The encoded audio of a file. */
export interface AudioPayload1500 {
  readonly ranges: readonly ByteRange[];
  /**
   * What `audioHash` begins with, so that equal bytes of different formats differ. Without it the bounds aren't proven,
   * or the format has no such digest.
   */
  readonly prefix?: Buffer;
  readonly check?: AudioCheck;
  /** Finds the sound in the ranges, where it isn't simply all of them. */
  readonly sound?: SoundDigest;
  /** Why the file breaks the rules of its format. */
  readonly fault?: unknown;
}

/**
 * For readers that must see all of the audio: it is handed over while it is digested, so that the disk gives it only
 * once. Both functions may throw as the reader itself may.
 */
export interface AudioCheck {
  /** Takes the next bytes of the ranges; false when no more are needed, as nothing can be proven. */
  take(bytes: Buffer): boolean;
  /** Fills the record from all of the audio; false when its bounds aren't proven. */
  finish(): boolean;
  /** Has heard the sound as far as the check found it. */
  readonly sound: SoundDigest;
}

/** Notes a problem of the content, such as "wav:truncated-chunk", and lets the reading go on. */
export type ReportIssue = (code: string) => void;

/**
 * Fills the fields of its format and gives the audio's bounds where it proves them. Throws a `CodedError` with
 * `invalid_audio` or `unsupported_codec` when the file can't be used at all.
 */
export type FormatReader = (
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue,
) => Promise<AudioPayload1500 | undefined>;

const MAX_ISSUES = 32;

export function createMetadata(size: number, mtimeMs: number | null): MusicMetadata1500 {
  return {
    title: null,
    artist: null,
    album: null,
    year: null,
    trackNumber: null,
    discNumber: null,
    genres: [],
    languages: [],
    durationSec: null,
    bitrate: null,
    format: null,
    sha256: null,
    audioHash: null,
    soundHash: null,
    size,
    mtimeMs,
    errors: [],
  };
}

/** Lists each code once, and no more than a reader of the list can use. */
export function issueSink(meta: MusicMetadata1500): ReportIssue {
  return (code) => {
    if (meta.errors.length < MAX_ISSUES && !meta.errors.includes(code)) meta.errors.push(code);
  };
}

/** The file breaks its format or a limit of its reader. */
export function invalidAudio(message: string): CodedError {
  return new CodedError("invalid_audio", message);
}

/** Whole bits per second; nothing where a header lies so much that none are left. */
export function averageBitrate(bytes: number, seconds: number): number | null {
  return Math.round((bytes * 8) / seconds) || null;
}
