/** Hears what the program plays, sample by sample, just before it goes to the speakers. */
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { repository } from "../tools/build";
import type { ProgramFolder } from "./program-folder";

/** Call it before the first title plays; then gives the silences between sounds, in milliseconds, until now. */
export async function hearSilences(page: Page, folder: ProgramFolder): Promise<() => Promise<number[]>> {
  const scripts = join(repository, "e2e/page");
  for (const script of readdirSync(scripts)) copyFileSync(join(scripts, script), folder.host("web", script));
  await page.addScriptTag({ type: "module", url: "/hear-silences.js" });
  return () => page.evaluate("heard");
}

export type FileKind = readonly [extension: string, ...options: string[]];

export const everyKind: readonly FileKind[] = [
  ["wav"],
  ["mp3", "-b:a", "192k"],
  ["flac"],
  ["m4a"],
  ["m4a", "-c:a", "alac"],
  ["ogg", "-c:a", "libvorbis"],
  ["opus"],
  ["aiff"],
  ["aac"],
  ["flac"],
];

/** Cuts one long tone into files of these kinds, the first of them with the first part. Gives their number. */
export function makeCutTone(folder: string, seconds: number, kinds = everyKind): number {
  mkdirSync(folder);
  const tone = join(folder, "tone.wav");
  // It rises, so that no two files hold the same sound.
  const source = `aevalsrc=0.5*sin(2*PI*(300*t+2*t*t)):sample_rate=44100:duration=${kinds.length * seconds}`;
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", source, tone]);
  for (const [index, [extension, ...options]] of kinds.entries()) {
    const part = ["-ss", String(index * seconds), "-t", String(seconds), "-i", tone];
    const title = `Teil ${index + 1}`;
    const file = join(folder, `${title}.${extension}`);
    execFileSync("ffmpeg", ["-v", "error", ...part, "-metadata", `title=${title}`, ...options, file]);
  }
  rmSync(tone);
  return kinds.length;
}
