import { execFileSync } from "node:child_process";
import { closeSync, cpSync, openSync, renameSync, rmSync, writeFileSync, writeSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { ENGINE_FILE } from "../host/data/newer-profile";
import { linuxProgramTest } from "./linux-program-test";
import { click, hasKeptSettings, startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

/** Only root may give a folder a disk of its own. */
const rootTest = process.getuid?.() === 0 ? linuxProgramTest : test.skip;

rootTest("settings outlive a full disk, and the program starts on it, also after an update", async () => {
  using folder = createProgramFolder();
  using disk = smallDisk(folder);
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "English", "Continue");
    await expect.poll(() => hasKeptSettings(page)).toBe(true);
    expect(await close(program, page)).toBe(0);
  }
  writeFileSync(folder.data("Einstellungen", ENGINE_FILE), '{"version":"100.0.0.0"}');
  disk.fill();
  for (const isFull of [true, false]) {
    if (!isFull) disk.empty();
    await using program = startProgram(folder);
    const page = await program.page();
    await page.getByText("Set up your music").waitFor();
    expect(program.dialogs).toEqual([]);
    expect(await close(program, page)).toBe(0);
  }
});

async function close(program: ReturnType<typeof startProgram>, page: Page): Promise<unknown> {
  await page.evaluate(() => window.dispatchEvent(new CustomEvent("kf-window-close")));
  return program.ended;
}

/** Lets the data folder lie on a disk of its own. */
function smallDisk(folder: ProgramFolder) {
  const data = folder.data();
  const before = `${data}-before`;
  renameSync(data, before);
  execFileSync("mkdir", [data]);
  execFileSync("mount", ["-t", "tmpfs", "-o", "size=60m", "tmpfs", data]);
  cpSync(before, data, { recursive: true });
  const ballast = folder.data("ballast");
  return {
    fill() {
      const file = openSync(ballast, "w");
      try {
        for (;;) writeSync(file, Buffer.alloc(4096));
      } catch {
        closeSync(file);
      }
    },
    empty: () => rmSync(ballast),
    [Symbol.dispose]: () => void execFileSync("umount", ["-l", data]),
  };
}
