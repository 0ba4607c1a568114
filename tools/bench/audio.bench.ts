/** Reading music files with both digests, against a plain read of the same bytes from the system's memory. */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { open } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { readMusicMetadata1500 } from "../../audio/metadata";
import { median } from "./median";
import type { Row } from "./run";

const FILES = 100;
/** No disk on a SATA cable gives more; while we are faster, the disk is what one waits for. */
const DISK_BYTES_PER_MILLISECOND = 550_000;

/** One file of each format: its name, its seconds, and how ffmpeg makes it. */
const sounds: readonly [name: string, seconds: number, ...options: string[]][] = [
  ["song.mp3", 240, "-b:a", "256k"],
  ["song.wav", 45],
  ["song.flac", 60],
  ["song.m4a", 240, "-b:a", "256k"],
  ["song.ogg", 240, "-c:a", "libvorbis", "-b:a", "256k"],
  ["song.opus", 240, "-b:a", "256k"],
  ["song.aac", 240, "-b:a", "256k"],
  ["song.aiff", 45],
];

export async function* bench(): AsyncIterable<Row> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  try {
    for (const [name, seconds, ...options] of sounds)
      yield await measure(join(folder, name), seconds, options);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function measure(file: string, seconds: number, options: readonly string[]): Promise<Row> {
  const noise = `anoisesrc=duration=${seconds}:color=pink:sample_rate=44100,aformat=channel_layouts=stereo`;
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", noise, ...options, file]);
  const bytes = statSync(file).size;
  const plain = await median(5, () => time(() => readPlainly(file)));
  const milliseconds = await median(5, () => time(() => readMusicMetadata1500(file)));
  const perSecond = (time: number) => Math.round((FILES * 1000) / time).toLocaleString("en");
  const what = `${FILES} files like ${basename(file)} of ${(bytes / 1e6).toFixed(1)} MB`;
  return {
    what: `${what}, ${perSecond(milliseconds)} a second (a plain read: ${perSecond(plain)})`,
    milliseconds,
    goal: Math.round((FILES * bytes) / DISK_BYTES_PER_MILLISECOND),
  };
}

async function time(read: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  for (let file = 0; file < FILES; file++) await read();
  return performance.now() - start;
}

async function readPlainly(path: string): Promise<void> {
  const file = await open(path);
  const block = Buffer.allocUnsafeSlow(1024 * 1024);
  while ((await file.read(block)).bytesRead > 0);
  await file.close();
}
