import { extname } from "node:path";
import { aac, aacBitrate } from "./aac/reader";
import { aiff } from "./aiff/reader";
import { flac } from "./flac/reader";
import { m4a } from "./m4a/reader";
import { mpegHeader } from "./mp3/frame-header";
import { mp3, mp3Bitrate } from "./mp3/reader";
import { ogg } from "./ogg/reader";
import type { AudioFormat, FormatReader } from "./record";
import type { ByteSource } from "./source";
import { wav } from "./wav/reader";

export const formatReaders: Readonly<Record<AudioFormat, FormatReader>> = {
  mp3,
  wav,
  flac,
  m4a,
  ogg,
  opus: ogg,
  aac,
  aiff,
};

/** Tell the bitrate from the first part of a file, where the format's reader needs all of it. */
export const bitrateReaders: Readonly<
  Partial<Record<AudioFormat, (source: ByteSource) => Promise<number | null>>>
> = { mp3: mp3Bitrate, aac: aacBitrate };

/** Formats whose extension decides alone. */
export const formatsByExtension: Readonly<Record<string, AudioFormat>> = {
  ".ogg": "ogg",
  ".oga": "ogg",
  ".opus": "opus",
  ".aac": "aac",
  ".aif": "aiff",
  ".aiff": "aiff",
  ".aifc": "aiff",
  ".flac": "flac",
  ".m4a": "m4a",
  ".m4b": "m4a",
  ".mp4": "m4a",
};

/** The format of a file, from its name and its first 12 bytes. */
export function detectFormat(name: string, start: Buffer): AudioFormat | null {
  const extension = extname(name).toLowerCase();
  const named = formatsByExtension[extension];
  if (named) return named;
  if (start.toString("latin1", 0, 4) === "RIFF" && start.toString("latin1", 8, 12) === "WAVE") return "wav";
  if (extension === ".wav" || extension === ".wave") return "wav";
  if (extension === ".mp3" || start.toString("latin1", 0, 3) === "ID3" || mpegHeader(start)) return "mp3";
  return null;
}
