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

/** A file name that tells the kind, the length, and further options of ffmpeg's output. */
type Sound = readonly [name: string, seconds: number, ...options: string[]];

const made = new Map<string, Buffer>();

/** Noise in stereo, by name. One call of ffmpeg makes all that is new, for it takes longer to start than to work. */
export function makeSounds(...sounds: readonly Sound[]): Record<string, Buffer> {
  const keys = sounds.map((sound) => JSON.stringify(sound));
  const missing = [...new Set(keys)].filter((key) => !made.has(key));
  if (missing.length > 0) {
    const orders = missing.map((key): Sound => JSON.parse(key));
    const longest = Math.max(...orders.map(([, seconds]) => seconds));
    const noise = `anoisesrc=duration=${longest}:seed=1:color=pink:sample_rate=44100,aformat=channel_layouts=stereo`;
    const files = orders.map(([name], index) => join(testFolder(), `${index}-${name}`));
    const outputs = orders.flatMap(([, seconds, ...options], index) => {
      return ["-t", String(seconds), "-bitexact", ...options, files[index] ?? ""];
    });
    runFfmpeg("-f", "lavfi", "-i", noise, ...outputs);
    for (const [index, key] of missing.entries()) made.set(key, readFileSync(files[index] ?? ""));
  }
  return Object.fromEntries(
    sounds.map(([name], index) => [name, Buffer.from(made.get(keys[index] ?? "") ?? "")]),
  );
}

export function makeSound(...sound: Sound): Buffer {
  return makeSounds(sound)[sound[0]] ?? Buffer.alloc(0);
}

/** The same sounds with other tags, as programs write them that put a file together from its parts. */
export function retagSounds(sounds: Readonly<Record<string, Buffer>>, title: string): Record<string, Buffer> {
  const folder = testFolder(sounds);
  const names = Object.keys(sounds);
  const copies = names.flatMap((name, index) => {
    const source = ["-map", String(index), "-map_metadata", String(index), "-c", "copy"];
    const tags = ["-metadata", `title=${title}`, "-metadata", "artist=Neu"];
    if (/\.(aac|aiff)$/.test(name)) tags.push("-write_id3v2", "1");
    return [...source, ...tags, join(folder, `new ${name}`)];
  });
  runFfmpeg(...names.flatMap((name) => ["-i", join(folder, name)]), ...copies);
  return Object.fromEntries(names.map((name) => [name, readFileSync(join(folder, `new ${name}`))]));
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
