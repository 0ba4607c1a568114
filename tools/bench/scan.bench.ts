/**
 * The first scan of a large folder, and one that finds nothing new. Where the music server MPD is installed, it scans
 * the same folder in the same run.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { generateSongs } from "./generate-songs";
import { measureInProcess } from "./measure-in-process";
import { measurePeer, PEER } from "./peer-scan";
import type { Row } from "./run";

const SONGS = Number(process.env.BENCH_SONGS) || 100_000;
const SONGS_OF_ALBUM = 5;

export async function* bench(): AsyncIterable<Row> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  try {
    const music = join(folder, "Musik");
    generateSongs(music, SONGS, SONGS_OF_ALBUM);
    yield* measureInProcess("measure-scan.ts", [folder]);
    if (existsSync(PEER)) yield* measurePeer(folder);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
