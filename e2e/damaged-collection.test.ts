import { randomBytes } from "node:crypto";
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { createRecord, type MediaRecord } from "../records/record";
import { click, type Program, startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

const titles = ["Abendrot", "Bergsee", "Café", "Dünen"];

test("a collection comes back from a backup whatever happened to its files", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const backup = join(folder.path, "backup.json");
  const before = join(folder.path, "before.json");
  writeFileSync(backup, JSON.stringify({ format: "Klangfach", schemaVersion: 1, albums: makeAlbums() }));
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Zur Startauswahl", "Verwaltung", "Daten & Sicherung", "Sicherung und Rücksicherung");
    await restore(program, backup, before);
    expect(await findTitles(page)).toEqual(titles);
    await program.close();
  }

  loseMedium(folder);
  let stored: string[];
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await page.getByText("Deine Sammlung konnte nicht gelesen werden.").waitFor();
    stored = await storedKeys(page);
    await restore(program, backup, before);
    await page.getByText("Deine Sammlung konnte nicht gelesen werden.").waitFor({ state: "detached" });
    expect(JSON.parse(readFileSync(before, "utf8")).albums).toHaveLength(titles.length - 1);
    expect(await findTitles(page)).toEqual(titles);
  }
  {
    await using program = startProgram(folder);
    const page = await program.page();
    expect(await findTitles(page)).toEqual(titles);
    const kept = await storedKeys(page);
    expect(kept).toEqual(expect.arrayContaining(stored));
    expect(kept.filter((key) => key.startsWith("damaged-state:"))).toHaveLength(1);
    await program.close();
  }

  // Not everybody has a backup.
  loseMedium(folder);
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Ohne Sicherung weitermachen");
    await page.getByText("Noch lesbare Einträge: 3").waitFor();
    await confirm(program, "Jetzt sichern und weitermachen", before);
    expect(await findTitles(page)).toHaveLength(titles.length - 1);
    await program.close();
  }

  // The browser throws a broken database away, which must not look like a first start.
  writeFileSync(storedFiles(folder, /CURRENT$/)[0] ?? "", "broken");
  await using program = startProgram(folder);
  const page = await program.page();
  await page.getByText("Die Dateien deiner Sammlung waren beschädigt.").waitFor();
  await restore(program, backup, before);
  expect(await findTitles(page)).toEqual(titles);
});

function makeAlbums(): MediaRecord[] {
  return titles.map((title, index) => ({
    ...createRecord(),
    id: String(index),
    artist: "Mira Tal",
    title,
    shelf: "1",
    position: String(index + 1),
    // So large that the browser keeps each in a file of its own.
    cover: `data:image/jpeg;base64,${randomBytes(150_000).toString("base64")}`,
  }));
}

async function restore(program: Program, backup: string, before: string): Promise<void> {
  program.answer({ canceled: false, filePaths: [backup] });
  await click(await program.page(), "Sicherung einlesen");
  await confirm(program, "Jetzt sichern und ersetzen", before);
}

/** Taps twice, and lets the program save what it replaces. */
async function confirm(program: Program, lastTap: string, before: string): Promise<void> {
  const page = await program.page();
  await click(page, "Weiter zur zweiten Bestätigung");
  program.answer({ canceled: false, filePath: before });
  await click(page, lastTap);
  await page.getByText("Bestand aktualisiert").waitFor();
}

async function findTitles(page: Page): Promise<string[]> {
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Sammlung durchsuchen");
  const found = page.locator(".result-text > strong");
  await found.first().waitFor();
  return found.allTextContents();
}

/** As a failing disk or a copy that was cut short does. The last file that the browser wrote holds a medium. */
function loseMedium(folder: ProgramFolder): void {
  const numberOf = (file: string) => Number.parseInt(basename(file), 16);
  const files = storedFiles(folder, /\.blob\b.*[\da-f]$/).sort((a, b) => numberOf(a) - numberOf(b));
  expect(files.length).toBeGreaterThanOrEqual(titles.length);
  rmSync(files.at(-1) ?? "");
}

function storedFiles(folder: ProgramFolder, name: RegExp): string[] {
  return readdirSync(folder.data("Profil/IndexedDB"), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => name.test(file));
}

function storedKeys(page: Page): Promise<string[]> {
  return page.evaluate(
    () =>
      new Promise<string[]>((resolve, reject) => {
        const opening = indexedDB.open("klangfach-public-demo", 1);
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const reading = opening.result.transaction("state").objectStore("state").getAllKeys();
          reading.onsuccess = () => resolve(reading.result as string[]);
          reading.onerror = () => reject(reading.error);
        };
      }),
  );
}
