import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { makeMusic } from "./music";
import { findMusic, shownTitle } from "./player-page";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const listed = async (page: Page) => (await page.locator(".music-row strong").allTextContents()).sort();

const openManagement = (page: Page) => click(page, "Zur Startauswahl", "Verwaltung", "Musikverwaltung");

test("a person chooses a music folder, reviews what is new or gone, and has it after a restart", async () => {
  using folder = createProgramFolder();
  // A scan that starts by itself would take in what changed before the review does.
  mkdirSync(folder.data("Einstellungen"), { recursive: true });
  writeFileSync(folder.data("Einstellungen/music-device-1500.json"), JSON.stringify({ autoScan: false }));
  const music = join(folder.path, "Meine Musik");
  makeMusic(
    music,
    ["Abendrot", "Bergsee", "Café Mond"].map((title, index) => ({
      title,
      artist: "Mira Tal",
      seconds: 2 + index,
    })),
  );
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Deutsch");
    await page.locator("button.primary").click();
    // Each click leads to the next one, and the third to the songs.
    await click(page, "Zur Musikverwaltung");
    program.answer({ canceled: false, filePaths: [music] });
    await click(page, "Ordner wählen");
    await page.getByText("3 neue Titel oder Dateistandorte gefunden").waitFor();
    expect(await listed(page)).toEqual([]);
    await click(page, "Änderungen übernehmen");
    await expect.poll(() => listed(page)).toEqual(["Abendrot", "Bergsee", "Café Mond"]);
    await click(page, "Zur Startauswahl", "Player");
    await page.locator(".music-row", { hasText: "Bergsee" }).getByRole("button").first().click();
    await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");
    await openManagement(page);

    // New tags are nothing to confirm. The library is up to date once it has read them.
    makeMusic(join(folder.path, "Neu"), [{ title: "Café Sonne", artist: "Mira Tal", seconds: 4 }]);
    renameSync(join(folder.path, "Neu/Café Sonne.mp3"), join(music, "Café Mond.mp3"));
    await click(page, "Bibliothek aktualisieren");
    const review = page.getByRole("dialog");
    // The fallback folder is out of reach. That is no file with a notice, but all isn't well either.
    const warning = "1 Quelle ist leer oder nicht erreichbar. Bestehende Einträge bleiben erhalten.";
    await review.getByText(warning).waitFor();
    await review.locator(".spinner").waitFor({ state: "detached" });
    expect(await review.locator(".warning").allInnerTexts()).toEqual([warning]);
    expect(await review.innerText()).not.toContain("entspricht dem geprüften Dateibestand");
    await click(page, "Schließen");
    await expect.poll(() => listed(page)).toEqual(["Abendrot", "Bergsee", "Café Sonne"]);

    rmSync(join(music, "Abendrot.mp3"));
    renameSync(join(music, "Bergsee.mp3"), join(music, "Bergsee 2.mp3"));
    await click(page, "Bibliothek aktualisieren");
    await page.getByText("2 fehlende Dateipfade werden aus der Bibliothek entfernt.").waitFor();
    // Only a search that has ended can be taken over.
    const isOver = () => page.getByRole("button", { name: "Änderungen übernehmen" }).isEnabled();
    await expect.poll(isOver).toBe(true);
  }
  await using program = startProgram(folder);
  const page = await program.page();
  await openManagement(page);
  await click(page, "Gefundene Musik prüfen");
  await page.getByText("1 neuer Titel oder Dateistandort gefunden").waitFor();
  await click(page, "Änderungen übernehmen");
  await page.getByText("1 Fund übernommen · 2 fehlende Dateipfade entfernt").waitFor();
  await expect.poll(() => listed(page)).toEqual(["Bergsee", "Café Sonne"]);
});

test.each([
  ["isn't there any more", false],
  ["belongs to an empty disk", true],
])("music whose drive letter %s is found again, with its hearts", async (_, isTaken) => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const [before, now] = [join(folder.path, "Laufwerk D"), join(folder.path, "Laufwerk E")];
  makeMusic(
    before,
    ["Abendrot", "Bergsee"].map((title, index) => ({ title, artist: "Mira Tal", seconds: 2 + index })),
  );
  {
    await using program = startProgram(folder);
    const page = await findMusic(program, before, 2);
    const song = page.locator(".music-row", { hasText: "Bergsee" });
    await song.hover();
    await song.locator('[data-field-id1988="3505"]').click();
    await song.locator('[aria-pressed="true"]').waitFor();
    // The heart shows before it is saved.
    expect(await program.close()).toBe(0);
  }
  renameSync(before, now);
  if (isTaken) mkdirSync(before);

  await using program = startProgram(folder);
  const page = await program.page();
  // The songs of a drive that isn't plugged in still show, and the first one that is pressed leads to its folder.
  if (!isTaken) await page.locator(".music-row", { hasText: "Bergsee" }).getByRole("button").first().click();
  await page.getByText("Die Musikquelle ist ausgeschaltet oder nicht verbunden.").waitFor();
  await click(page, "Zur Musikverwaltung");
  await page.getByText("Hier liegt die Musik gerade nicht.").waitFor();
  program.answer({ canceled: false, filePaths: [now] });
  await page.locator("button.primary", { hasText: "Ordner wählen" }).click();
  await page.getByText("Die Bibliothek entspricht dem geprüften Dateibestand.").waitFor();
  await click(page, "Schließen", "Zur Startauswahl", "Player");
  await expect.poll(() => listed(page)).toEqual(["Abendrot", "Bergsee"]);
  const loved = page.locator(".music-row", { has: page.locator('[aria-pressed="true"]') });
  expect(await loved.locator("strong").allTextContents()).toEqual(["Bergsee"]);
});
