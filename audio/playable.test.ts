import { readFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect } from "vitest";
import { chromiumPath } from "../desktop/chromium/chromium-path.mjs";
import { testFolder } from "../host/files/testing/test-folder";
import { linuxTest } from "../host/testing/linux-test";
import { aiffToWav } from "./aiff/to-wav";
import { alacToWav } from "./alac/to-wav";
import { makeSound } from "./testing/sounds";

const sounds: readonly [convert: typeof alacToWav, file: string, ...options: string[]][] = [
  [alacToWav, "a.m4a", "-c:a", "alac", "-sample_fmt", "s16p"],
  [alacToWav, "a.m4a", "-c:a", "alac", "-sample_fmt", "s32p", "-ar", "192000"],
  [aiffToWav, "a.aiff", "-c:a", "pcm_s8"],
  [aiffToWav, "a.aiff", "-c:a", "pcm_s16be", "-ac", "1"],
  [aiffToWav, "a.aiff", "-c:a", "pcm_s24be", "-ar", "96000"],
  [aiffToWav, "a.aiff", "-c:a", "pcm_s32be", "-ar", "192000"],
  [aiffToWav, "a.aiff", "-c:a", "pcm_s24be", "-ac", "6"],
  [aiffToWav, "a.aiff", "-c:a", "pcm_s24be", "-ac", "8"],
];

linuxTest("the player's browser plays every decoded file to its end", async () => {
  const executablePath = chromiumPath();
  const args = ["--autoplay-policy=no-user-gesture-required"];
  const browser = await chromium.launch({ ...(executablePath && { executablePath }), args });
  try {
    const page = await browser.newPage();
    for (const [convert, file, ...options] of sounds) {
      const input = join(testFolder({ [file]: makeSound(file, 0.2, ...options) }), file);
      const output = `${input}.wav`;
      await convert({ input, output, maxBytes: 1024 ** 3 });
      const address = `data:audio/wav;base64,${readFileSync(output, "base64")}`;
      const player = `new Promise((resolve, reject) => {
        const audio = new Audio("${address}");
        audio.onended = () => resolve(audio.duration);
        audio.onerror = () => reject(new Error(audio.error.message));
        audio.play().catch(reject);
      })`;
      const duration = await page.evaluate(player).catch((error) => error.message);
      expect([options, duration]).toEqual([options, expect.closeTo(0.2, 2)]);
    }
  } finally {
    await browser.close();
  }
});
