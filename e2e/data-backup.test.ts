import { readdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { askMusic, makeMusic } from "./music";
import { backUpData, click, hasKeptSettings, programPath, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const songs = [
  { title: "Abendrot", artist: "Mira Tal", seconds: 120 },
  { title: "Bergsee", artist: "Mira Tal", seconds: 3 },
];

test("a backup made while music plays and media are entered is a whole program's data", async () => {
  using folder = createProgramFolder();
  const outside = testFolder();
  const music = join(outside, "Musik");
  makeMusic(music, songs);
  // Takes the copy a moment, in which the program writes on.
  writeFileSync(folder.data("large"), Buffer.alloc(100_000_000, "x"));
  const entered: string[] = [];
  let enteredBefore: number;
  let preferences: string | null;
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Deutsch");
    await page.locator("button.primary").click();
    program.answer({ canceled: false, filePaths: [music] });
    expect(await askMusic(page, { action: "selectRoot", role: "primary" })).toMatchObject({ success: true });
    expect(await askMusic(page, { action: "scan" })).toMatchObject({ success: true });
    await click(page, "Abspielen · Abendrot");
    await openCollection(page);
    await enterBook(page, entered);
    enteredBefore = entered.length;
    preferences = await readPreferences(page);
    await expect.poll(() => hasKeptSettings(page)).toBe(true);

    program.answer({ canceled: false, filePaths: [outside] });
    let running = true;
    const backup = backUpData(page).finally(() => {
      running = false;
    });
    while (running) await enterBook(page, entered);
    expect(await backup).toMatchObject({ success: true });
    await click(page, "Zur Startauswahl", "Player");
    const position = page.locator("[data-field-id1988='3615']");
    await expect.poll(async () => Number(await position.inputValue())).toBeGreaterThan(1);
  }
  using copy = createProgramFolder();
  const backups = join(outside, "Klangfach-Datensicherungen");
  const [backup = ""] = readdirSync(backups);
  rmSync(copy.data(), { recursive: true });
  renameSync(join(backups, backup, "Daten"), copy.data());

  await using program = startProgram(copy);
  const page = await program.page();
  await expect
    .poll(() => page.locator(".music-row strong").allTextContents())
    .toEqual(["Abendrot", "Bergsee"]);
  expect(await readPreferences(page)).toBe(preferences);
  await openCollection(page);
  await click(page, "Sammlung durchsuchen");
  const titles = page.locator(".result-text > strong");
  await titles.first().waitFor();
  const found = await titles.allTextContents();
  expect(found.length).toBeGreaterThanOrEqual(enteredBefore);
  expect(found).toEqual(entered.slice(0, found.length));

  await click(page, "Zur Startauswahl", "Verwaltung", "Daten & Sicherung", "Sicherung und Rücksicherung");
  program.answer({ canceled: false, filePaths: [outside] });
  await click(page, "Klangfach-Daten sichern");
  await page.getByText(`Sicherung erstellt · ${programPath(backups)}`).waitFor();
});

async function openCollection(page: Page): Promise<void> {
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung");
}

async function enterBook(page: Page, entered: string[]): Promise<void> {
  const title = `Band ${100 + entered.length}`;
  await click(page, "Medium hinzufügen");
  await page.locator("[data-field=kind]").selectOption("Buch");
  await page.locator("[data-field=title]").fill(title);
  await click(page, "Speichern und schließen");
  entered.push(title);
}

function readPreferences(page: Page): Promise<string | null> {
  return page.evaluate(() => localStorage.getItem("kf-preferences"));
}
