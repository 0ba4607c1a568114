import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { driveC } from "../../tools/windows/wine";
import { askMusic, makeMusic } from "../music";
import { backUpData, click, startProgram } from "../program";
import { createProgramFolder } from "../program-folder";

const songs = [
  { title: "Abendrot", format: "mp3" },
  { title: "Bergsee", format: "flac" },
  { title: "Café Mond", format: "m4a" },
] as const;

test("a person starts the program, plays music from drive C:, backs the data up and ends", async () => {
  using folder = createProgramFolder();
  const outside = mkdtempSync(join(driveC, "Eigene Dateien "));
  onTestFinished(() => rmSync(outside, { recursive: true, force: true }));
  const onDriveC = `C:\\${basename(outside)}`;
  makeMusic(
    join(outside, "Musik"),
    songs.map((song) => ({ ...song, artist: "Mira Tal", seconds: 60 })),
  );

  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Deutsch");
  await page.locator("button.primary").click();
  program.answer({ canceled: false, filePaths: [`${onDriveC}\\Musik`] });
  expect(await askMusic(page, { action: "selectRoot", role: "primary" })).toMatchObject({ success: true });
  expect(await askMusic(page, { action: "scan" })).toMatchObject({ success: true });
  for (const { title } of songs) {
    await click(page, `Abspielen · ${title}`);
    await expect.poll(() => page.locator(".now-playing-title .title").textContent()).toBe(title);
    await expect.poll(() => playedSeconds(page)).toBeGreaterThan(1);
  }

  program.answer({ canceled: false, filePaths: [onDriveC] });
  expect(await backUpData(page)).toMatchObject({ success: true });
  const backups = join(outside, "Klangfach-Datensicherungen");
  const catalogues = readdirSync(backups).map((backup) =>
    readFileSync(join(backups, backup, "Daten/music-library-1500.json"), "utf8"),
  );
  for (const { title } of songs) expect(catalogues).toEqual([expect.stringContaining(title)]);

  expect(await program.close()).toBe(0);
  // Wine has no real PowerShell, and nobody here makes shortcuts.
  const expected = /^(?:DIZ (?:screen protection|shortcut): .*)?$/;
  expect(
    program
      .errors()
      .split("\n")
      .filter((line) => !expected.test(line)),
  ).toEqual([]);
});

async function playedSeconds(page: Page): Promise<number> {
  return Number(await page.locator("[data-field-id1988='3615']").inputValue());
}
