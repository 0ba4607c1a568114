import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { startServices } from "./outside-services";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const TOKEN = "aVerySecretToken";
const COVER = "i.discogs.com/covers/kanal.jpg";
const release = {
  id: 4711,
  title: "Kreise am Kanal",
  year: 1974,
  country: "Germany",
  artists: [{ name: "Trio Abendlicht", id: 1, resource_url: "" }],
  genres: ["Jazz"],
  formats: [{ name: "Vinyl", qty: "1", descriptions: ["LP", "Album"] }],
  images: [{ type: "primary", uri: `https://${COVER}`, resource_url: `https://${COVER}` }],
  tracklist: [
    { type_: "track", position: "A1", title: "Regen am Kanal", duration: "4:05" },
    { type_: "track", position: "B1", title: "Kreise", duration: "19:20" },
  ],
};
const results = [
  { id: 4711, type: "release", title: "Trio Abendlicht - Kreise am Kanal", format: ["Vinyl"], year: "1974" },
];

test("a medium takes three fields from its release, and shows the cover later without a network", {
  timeout: 120_000,
}, async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const cover = await sharp({ create: { width: 300, height: 300, channels: 3, background: "teal" } })
    .jpeg()
    .toBuffer();
  {
    await using services = await startServices({
      "api.discogs.com/oauth/identity": { username: "Hanna" },
      "api.discogs.com/database/search": { pagination: { page: 1, pages: 1 }, results },
      "api.discogs.com/releases/4711": release,
      [COVER]: cover,
    });
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Medium hinzufügen");
    await page.locator("[data-field=kind]").selectOption("Schallplatte");
    await page.locator("[data-field=artist]").fill("Trio Abendlicht");
    await page.locator("[data-field=title]").fill("Kreise");
    await click(page, "Standort");
    await page.locator("[data-field=shelf]").fill("B");
    await page.locator("[data-field=position]").fill("7");
    await click(page, "Speichern");

    await click(page, "Discogs", "Discogs online nachladen");
    await page.locator("[name=discogs-username]").fill("hanna");
    await page.locator("[name=discogs-token]").fill(TOKEN);
    await click(page, "Zugang prüfen und speichern");
    // Here the system protects no secrets, so the token may only live as long as the program.
    await page.getByText("kann auf diesem Gerät nicht geschützt gespeichert werden").waitFor();
    await page.getByText("Token verschlüsselt nur auf diesem Gerät speichern").click();
    await page.locator("[name=discogs-token]").fill(TOKEN);
    await click(page, "Zugang prüfen und speichern");
    await page.getByText("nicht gespeichert · Hanna").first().waitFor();
    await page.locator("[name=discogs-query]").fill("Abendlicht Kreise");
    await click(page, "Ausgaben suchen");
    await page.getByText("Trio Abendlicht - Kreise am Kanal").first().waitFor();
    await page.getByRole("button", { name: /Trio Abendlicht - Kreise am Kanal/ }).click();
    await page.getByText("Ausgabe prüfen · #4711").first().waitFor();
    await click(page, "Dieses Cover lokal nachladen");
    await page.getByRole("button", { name: "Cover auf diesem Gerät vorhanden" }).waitFor();
    const target = page.getByLabel("Vorhandenes Medium vergleichen");
    await target.selectOption({ label: "Trio Abendlicht · Kreise · LP · B/7" });
    await click(page, "Ausgewähltes Medium vergleichen");
    for (const field of ["Albumtitel", "Cover", "Liedliste"]) {
      await page
        .getByRole("group", { name: field, exact: true })
        .getByText("Ersetzen", { exact: true })
        .click();
    }
    await click(page, "Auswahl bestätigen");
    await page.getByText("Discogs-Zuordnung gespeichert").waitFor();
    expect(services.asked).toContain(COVER);
    expect(program.errors()).not.toContain(TOKEN);
  }
  const written = readdirSync(folder.data(), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
  expect(written.filter((file) => readFileSync(file, "latin1").includes(TOKEN))).toEqual([]);

  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Sammlung durchsuchen");
  const found = page.locator(".result-card");
  const coverWidth = (place: Locator) =>
    place.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth);
  // A row has a small one.
  await expect.poll(() => coverWidth(found)).toBe(128);
  expect(await found.innerText()).toContain("Kreise am Kanal");
  await click(page, "Details");
  await expect.poll(() => coverWidth(page.locator(".dialog"))).toBe(300);
  const details = await page.locator(".dialog").innerText();
  expect(details).toContain("Regen am Kanal");
  // Kept as it was: nobody chose the year.
  expect(details).not.toContain("Jahr der Druckliste");
});
