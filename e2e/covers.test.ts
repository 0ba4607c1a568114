import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { startServices } from "./outside-services";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";
import { photographSleeve, type Sleeve } from "./sleeve";

const german: Sleeve = {
  artist: "Trio Abendlicht",
  title: "Regen über dem Kanal",
  songs: [
    ["Straße nach Süden", "3:45"],
    ["Größer als der Fluss", "4:12"],
    ["Der letzte Bäcker", "5:01"],
  ],
  ean: "4006381333931",
  colours: ["#f2e6cf", "#30241a"],
};
const greek: Sleeve = {
  artist: "Νάνα Μούσχουρη",
  title: "Τα τραγούδια της θάλασσας",
  songs: [
    ["Χάρτινο το φεγγαράκι", "3:45"],
    ["Άνοιξη στην πόλη", "3:33"],
  ],
  ean: "5201234567894",
  colours: ["#17365c", "#f4f4f4"],
};
const single: Sleeve = {
  ...german,
  title: "Blaue Stunde",
  songs: [["Blaue Stunde", "3:40"]],
  barcodeWidth: 500,
};

test("a photographed sleeve fills in its medium, and its barcode finds the cover", {
  timeout: 120_000,
}, async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const id = "0f4d12a5-0000-4000-8000-000000000001";
  const cover = sharp({ create: { width: 250, height: 250, channels: 3, background: "teal" } }).png();
  await using services = await startServices({
    "musicbrainz.org/ws/2/release/": { releases: [{ id, title: german.title, date: "1987" }] },
    [`coverartarchive.org/release/${id}/front-250`]: await cover.toBuffer(),
  });
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Medium hinzufügen");
  await photograph(page, german);
  await page.locator(field(3704)).waitFor();
  await click(page, "Geprüfte Vorschläge in die Erfassung übernehmen");
  expect(await page.locator("[data-field=artist]").inputValue()).toBe(german.artist);
  expect(await page.locator("[data-field=title]").inputValue()).toBe(german.title);

  await click(page, "Mit Fotos erfassen", "Passende Ausgabe suchen");
  await page.locator(field(3262)).selectOption("MusicBrainz");
  await click(page, "Suchen");
  await page.locator(field(3264)).click();
  await page.getByText("Cover Art Archive / MusicBrainz").waitFor();
  expect(decodeURIComponent(services.asked.join(" "))).toContain(`query=barcode:${german.ean}`);

  await click(page, "Standort");
  await page.locator("[data-field=shelf]").fill("B");
  await page.locator("[data-field=position]").fill("7");
  await click(page, "Speichern");
  await click(page, "Sammlung durchsuchen", "Details");
  const details = page.locator(".dialog");
  for (const [song] of german.songs) await details.getByText(song).waitFor();
  const picture = details.locator(".details-cover img");
  expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(400);
  await details.getByText("Kennungen").click();
  await details.getByText(`Barcode: ${german.ean}`).waitFor();
});

test("a Greek sleeve is read in Greek, a single beside its large barcode, and a photo can be let go", {
  timeout: 120_000,
}, async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Medium hinzufügen");
  await photograph(page, greek, "el");
  await page.locator(field(3701)).click();
  await expect.poll(() => page.locator(field(3699)).isEnabled()).toBe(true);
  expect(await page.locator(field(3704)).count()).toBe(0);

  await click(page, "Fotos auswerten");
  const text = await page.locator(field(3704)).inputValue();
  for (const words of [greek.artist, greek.title, ...greek.songs.map(([song]) => song)]) {
    expect(text.replace(/\s+/g, " ")).toContain(words);
  }
  expect(await page.locator(field(3708)).inputValue()).toBe(greek.ean);

  await readBack(page, single, "de");
  for (const words of [single.artist, single.title]) {
    expect(await page.locator(field(3704)).inputValue()).toContain(words);
  }
});

function field(number: number): string {
  return `[data-field-id1988="${number}"]`;
}

async function photograph(page: Page, sleeve: Sleeve, language = "de"): Promise<void> {
  await click(page, "Mit Fotos erfassen");
  await readBack(page, sleeve, language);
}

/** Hands a photo of the back to the chooser, and lets it be read. */
async function readBack(page: Page, sleeve: Sleeve, language: string): Promise<void> {
  const buffer = await photographSleeve(sleeve);
  const file = { name: "back.jpg", mimeType: "image/jpeg", buffer };
  await page.locator(field(3695)).nth(1).setInputFiles(file);
  await page.locator(".photo-side img").waitFor();
  await page.locator(field(3698)).selectOption(language);
  await click(page, "Fotos auswerten");
}
