/** What stands between a click on a recording and its first sound: the copy of its file, and its decoding. */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { copyFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createCompleteAudioCache1970 } from "../../audio/complete-cache";
import { createAlacCache1601 } from "../../audio/decoded-cache";
import { build, hostFolder } from "../build";
import { median } from "./median";
import type { Row } from "./run";

const SECONDS = 120;
/**
 * The longest recording, 50 minutes at 44.1 kHz, must be decoded while its listener still waits. At higher rates fewer
 * minutes fit, so there the goal is as many samples a second.
 */
const TIMES_REAL_TIME = 100;
const CD_RATE = 44_100;
const COPIED_MB = 400;
const DISK_MB_PER_SECOND = 550;

/** Each with its worker and how ffmpeg makes it. */
const sounds: readonly [what: string, file: string, worker: string, rate: number, ...options: string[]][] = [
  ["Apple Lossless, 16 bits", "a.m4a", "alac-worker1601", 44_100, "-c:a", "alac", "-sample_fmt", "s16p"],
  ["Apple Lossless, 24 bits", "b.m4a", "alac-worker1601", 96_000, "-c:a", "alac", "-sample_fmt", "s32p"],
  ["Apple Lossless, 24 bits", "c.m4a", "alac-worker1601", 192_000, "-c:a", "alac", "-sample_fmt", "s32p"],
  ["AIFF, 24 bits", "d.aiff", "aiff-worker1604", 96_000, "-c:a", "pcm_s24be"],
];

export async function* bench(): AsyncIterable<Row> {
  await build();
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  try {
    for (const [what, file, worker, rate, ...options] of sounds) {
      const input = join(folder, file);
      const tones = [220, 331, 440].map((tone) => `0.2*sin(${tone}*2*PI*t*(1+0.001*sin(t)))`).join("+");
      const source = `aevalsrc=exprs='${tones}+0.01*random(0)|${tones}+0.01*random(1)'`;
      const sound = `${source}:sample_rate=${rate}:duration=${SECONDS}`;
      execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", sound, ...options, input]);
      const milliseconds = await median(3, () => decode(folder, input, join(hostFolder, `${worker}.js`)));
      const times = Math.round((SECONDS * 1000) / milliseconds);
      yield {
        what: `decoding ${SECONDS} s of ${what} at ${rate / 1000} kHz: ${times} times real time`,
        milliseconds,
        goal: Math.round(((SECONDS * 1000) / TIMES_REAL_TIME) * (rate / CD_RATE)),
      };
    }
    yield await copy(folder);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function decode(folder: string, input: string, workerFile: string): Promise<number> {
  const cache = createAlacCache1601(folder, { workerFile });
  const start = performance.now();
  await cache.decode(input, statSync(input), SECONDS);
  const milliseconds = performance.now() - start;
  await cache.close();
  return milliseconds;
}

async function copy(folder: string): Promise<Row> {
  const path = join(folder, "recording");
  execFileSync("dd", ["if=/dev/urandom", `of=${path}`, "bs=1M", `count=${COPIED_MB}`, "status=none"]);
  const plain = await median(3, async () => {
    const start = performance.now();
    await copyFile(path, `${path}.copy`);
    const milliseconds = performance.now() - start;
    await rm(`${path}.copy`);
    return milliseconds;
  });
  const milliseconds = await median(3, async () => {
    const directory = join(folder, "cache");
    const cache = createCompleteAudioCache1970({ directory });
    await cache.ready;
    const start = performance.now();
    await cache.prepare({ id: "record" }, { id: "location" }, { path, stat: statSync(path) });
    const milliseconds = performance.now() - start;
    await cache.close();
    await rm(directory, { recursive: true });
    return milliseconds;
  });
  return {
    what: `copying a recording of ${COPIED_MB} MB with its proof (a plain copy: ${plain.toFixed(0)} ms)`,
    milliseconds,
    goal: Math.round((COPIED_MB * 1000) / DISK_MB_PER_SECOND),
  };
}
