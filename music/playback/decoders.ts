/** Files that no browser plays as they are: they are decoded first, as far as there is room for their samples. */
import { MOST_DATA_BYTES } from "../../audio/decoded-cache";
import type { MusicLocation1500 } from "../../shared/music";
import type { Decoder } from "./tokens";

export function decoderOf(codec: string | undefined): Decoder | undefined {
  if (codec === "alac") return "alac";
  return codec === "aiff-pcm" ? "aiff" : undefined;
}

/** Tells at once what would only show after the file was copied and decoded for a while. */
export function isTooLong({
  bitDepth,
  channels,
  codec,
  durationSec,
  sampleRate,
}: MusicLocation1500): boolean {
  // Apple Lossless becomes floating-point numbers, whatever it was made of.
  const sampleBits = codec === "alac" ? 32 : (bitDepth ?? 0);
  const bytes = ((durationSec ?? 0) * (sampleRate ?? 0) * (channels ?? 0) * sampleBits) / 8;
  return decoderOf(codec) !== undefined && bytes > MOST_DATA_BYTES;
}
