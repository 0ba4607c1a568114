import { extname } from "node:path";
import { formatsByExtension } from "../audio/formats";
import type { AudioFormat } from "../shared/music";

const extensions: ReadonlyMap<string, AudioFormat> = new Map([
  [".mp3", "mp3"],
  [".wav", "wav"],
  [".wave", "wav"],
  ...(Object.entries(formatsByExtension) as [string, AudioFormat][]),
]);

const mediaTypes: Readonly<Record<AudioFormat, string>> = {
  mp3: "audio/mpeg",
  wav: "audio/wav",
  flac: "audio/flac",
  m4a: "audio/mp4",
  aac: "audio/aac",
  ogg: "audio/ogg",
  opus: "audio/ogg",
  aiff: "audio/aiff",
};

/** The extensions of music files, in lower case with their point. */
export const AUDIO_EXTENSIONS: ReadonlySet<string> = new Set(extensions.keys());

/** The format that a file's name promises; nothing when it is no music file. */
export function formatOf(name: string): AudioFormat | undefined {
  return extensions.get(extname(name).toLowerCase());
}

export function isAudioFormat(value: unknown): value is AudioFormat {
  return typeof value === "string" && Object.hasOwn(mediaTypes, value);
}

export function mediaType(format: string): string {
  return isAudioFormat(format) ? mediaTypes[format] : "application/octet-stream";
}
