import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { testFolder } from "../../host/files/testing/test-folder";
import { readMusicMetadata1500 } from "../metadata";
import type { MusicMetadata1500 } from "../record";

/** Without pipes, of whose end Wine sometimes never tells. */
export function runFfmpeg(...words: string[]): void {
  execFileSync("ffmpeg", ["-v", "error", ...words], { stdio: "ignore" });
}

/** Noise in stereo as a file of the named kind, made by ffmpeg with further options of its output. */
export function makeSound(name: string, seconds: number, ...options: string[]): Buffer {
  const file = join(testFolder(), name);
  const noise = `anoisesrc=duration=${seconds}:seed=1:color=pink:sample_rate=44100,aformat=channel_layouts=stereo`;
  runFfmpeg("-f", "lavfi", "-i", noise, "-bitexact", ...options, file);
  return readFileSync(file);
}

/** The samples of a file as ffmpeg decodes them. */
export function decodeWithFfmpeg(file: string, format: "f32le" | "s32le"): Buffer {
  const samples = join(testFolder(), "samples");
  runFfmpeg("-i", file, "-f", format, samples);
  return readFileSync(samples);
}

/** Reads bytes as the music library reads a file. */
export function readSound(
  name: string,
  bytes: Uint8Array,
  options?: Parameters<typeof readMusicMetadata1500>[1],
): Promise<MusicMetadata1500> {
  return readMusicMetadata1500(join(testFolder({ [name]: bytes }), name), options);
}
