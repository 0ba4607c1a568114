import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { makeMusic } from "./music";
import { shownTitle } from "./player-page";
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
    await page.getByText("Die Bibliothek entspricht dem geprüften Dateibestand.").waitFor();
    // The fallback folder is out of reach. That is no file with a notice.
    expect(await page.getByRole("dialog").locator(".warning").allInnerTexts()).toEqual([
      "1 Quelle ist leer oder nicht erreichbar. Bestehende Einträge bleiben erhalten.",
    ]);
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
