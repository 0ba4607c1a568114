import { cpSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { field } from "./player-page";
import { click, type Program, startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

const ALBUM = "The Clockmaker’s Orchard";

/** A computer with a folder that a cloud client carries. Two of them and a copy between show what comes late. */
function createComputer() {
  const folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const shared = join(folder.path, "OneDrive");
  mkdirSync(shared);
  return { folder, shared };
}

async function openData(page: Page, ...names: string[]): Promise<void> {
  await click(page, "Zur Startauswahl", "Verwaltung");
  for (const name of names) await page.getByRole("button", { name }).first().click();
}

async function openSync(page: Page): Promise<void> {
  await openData(page, "Daten & Sicherung", "Datenübertragung", "OneDrive – Abgleich und Backup");
  await page.locator(".cloud-panel").waitFor();
}

async function connect(program: Program, page: Page, shared: string): Promise<void> {
  await openSync(page);
  program.answer({ canceled: false, filePaths: [shared] });
  await click(page, "OneDrive verbinden / Datenordner auswählen");
  await page.getByText("Ordner verbunden").waitFor();
  await field(page, 3828).click();
  await page.locator(".cloud-preview").waitFor();
}

async function applyPreview(page: Page): Promise<void> {
  await field(page, 3848).click();
  await page.getByText("Änderungen bestätigt und gespeichert").waitFor();
}

async function preview(page: Page): Promise<string> {
  await openSync(page);
  await field(page, 3834).click();
  await page.locator(".cloud-preview").waitFor();
  return (await page.locator(".cloud-preview .sync-counts").first().textContent()) ?? "";
}

async function openMedium(page: Page, title: string): Promise<void> {
  await openData(page, "Sammlung", "Sammlung durchsuchen");
  await page.locator("[data-field-key1988='album'] input").fill(title);
  await page.locator(".result-card", { hasText: title }).getByRole("button", { name: "Details" }).click();
}

async function rename(page: Page, title: string, next: string): Promise<void> {
  await openMedium(page, title);
  await click(page, "Bearbeiten");
  await page.locator("[data-field=title]").fill(next);
  await click(page, "Speichern");
  await page.locator("[data-field=title]").waitFor({ state: "detached" });
}

test("two computers keep one collection, and ask once about what both changed", async () => {
  const [here, there] = [createComputer(), createComputer()];
  using _here: ProgramFolder = here.folder;
  using _there: ProgramFolder = there.folder;
  const carry = () => {
    cpSync(here.shared, there.shared, { recursive: true });
    cpSync(there.shared, here.shared, { recursive: true });
  };
  await using first = startProgram(here.folder);
  await using second = startProgram(there.folder);
  const [desk, laptop] = [await first.page(), await second.page()];

  await openData(desk, "Daten & Sicherung", "Sicherung und Rücksicherung");
  await click(desk, "Demodaten zum Ausprobieren?", "Ja, Demodaten laden");
  await desk.getByText("100 Testmedien im Bestand").waitFor();
  await connect(first, desk, here.shared);
  await applyPreview(desk);
  carry();
  await connect(second, laptop, there.shared);
  await expect.poll(() => laptop.locator(".sync-counts").first().textContent()).toContain("Neu: 100");
  await applyPreview(laptop);
  carry();

  // Both give the medium another title, and publish it before the other one's file has come.
  await rename(desk, ALBUM, "Titel vom Schreibtisch");
  await rename(laptop, ALBUM, "Titel vom Laptop");
  for (const page of [desk, laptop]) {
    await preview(page);
    await applyPreview(page);
  }
  carry();
  await preview(desk);
  expect(await field(desk, 3844).textContent()).toContain("Titel vom Laptop");
  expect(await field(desk, 3848).isDisabled()).toBe(true);
  await desk.locator(".cloud-conflict-values > label", { hasText: "Titel vom Laptop" }).click();
  await applyPreview(desk);
  carry();
  expect(await preview(laptop)).toContain("Geändert: 0");
  expect(await field(laptop, 3844).count()).toBe(0);
  await applyPreview(laptop);

  await openMedium(desk, "Titel vom Laptop");
  expect(readdirSync(here.shared).filter((name) => !name.startsWith("kf-sync-"))).toEqual([]);
});
