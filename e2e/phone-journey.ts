/** The journey of `phone.test.ts`. It runs in a process of its own, since only that one has a private network. */
import assert from "node:assert/strict";
import { setTimeout as pause } from "node:timers/promises";
import type { Page } from "playwright-core";
import { buildSyncFile, readSyncFile } from "../documents/sync-file";
import { recordLocalChanges } from "../documents/sync-merge";
import { snapshotItems, snapshotOf } from "../documents/sync-snapshot";
import { createLanClient } from "../exchange/host/testing/lan-client";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const COLLECTION = "Klangfach-KF";
const PHONE_ID = "11111111-1111-4111-8111-111111111111";

async function openPage(page: Page, ...names: string[]): Promise<void> {
  for (const name of ["Zur Startauswahl", "Verwaltung", "Daten & Sicherung", ...names]) {
    await page.getByRole("button", { name }).first().click();
  }
}

async function journey(): Promise<void> {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  await using program = startProgram(folder);
  const page = await program.page();
  await openPage(page, "Sicherung und Rücksicherung");
  await click(page, "Demodaten zum Ausprobieren?", "Ja, Demodaten laden");
  await page.getByText("100 Testmedien im Bestand").waitFor();

  await openPage(page, "Datenübertragung", "KF ↔ DI-Z / WLAN");
  await click(page, "WLAN am PC starten");
  await page.locator(".exchange-session").waitFor();
  const [url = "", code = ""] = await page.locator(".exchange-session dd").allTextContents();
  const phone = createLanClient({ url, family: "KF", deviceLabel: "Phone" });
  await phone.pair(code);
  const taken = await readSyncFile((await phone.readSnapshot()).payload, COLLECTION);
  const [first, ...others] = snapshotItems(taken);
  assert(first && others.length === 99);
  const changed = recordLocalChanges(taken, [{ ...first, title: "Hallimasch" }, ...others], PHONE_ID);
  // What can't be read is refused at once, or it would bar the way for all that follows.
  const broken = await phone.submit("{}");
  await page.getByText("Das ist keine Austauschdatei dieser Sammlung.").waitFor();
  assert.equal((await phone.status(String(broken.pendingId))).status, "rejected");
  const deep = `{"format":${"[".repeat(60_000)}${"]".repeat(60_000)}}`;
  await phone.submit(deep);
  await page.getByText("Die Austauschdatei ist beschädigt.").waitFor();
  // Nothing would seem new, but no computer could count its next change of this medium.
  const devices = Array.from({ length: 192 }, (_, index) => [`device-${index}`, 1]);
  const [[id = "", record] = []] = Object.entries(taken.records);
  assert(record);
  const worn = { ...record, clock: { ...record.clock, ...Object.fromEntries(devices) } };
  await phone.submit(await buildSyncFile(snapshotOf({ ...taken.records, [id]: worn }), COLLECTION));
  await page.getByText("Die Daten des anderen Geräts lassen sich nicht mehr zusammenführen.").waitFor();
  const { pendingId } = await phone.submit(await buildSyncFile(changed, COLLECTION));

  await page.getByText("Geändert: 1").waitFor();
  await click(page, "Sichern und zusammenführen");
  await page.getByText("Hier gespeichert; am anderen Gerät die Vorschau bestätigen.").waitFor();
  const result = await phone.status(String(pendingId));
  const merged = snapshotItems(await readSyncFile(String(result.payload), COLLECTION));
  assert.equal(merged.find(({ id }) => id === first.id)?.title, "Hallimasch");
  assert.equal(merged.length, 100);
  await phone.ack(String(pendingId), String(result.sha256));
  await page.getByText("Zusammenführung gespeichert.").waitFor();

  // Whoever leaves the page takes the collection off the network.
  await openPage(page, "Sicherung und Rücksicherung");
  const isHosted = () =>
    phone.readSnapshot().then(
      () => true,
      () => false,
    );
  while (await isHosted()) await pause(100);
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Sammlung durchsuchen");
  await page.locator("[data-field-key1988='album'] input").fill("Hallimasch");
  await page.locator(".result-text", { hasText: "Hallimasch" }).waitFor();
  assert(!program.errors().includes(code), "The pairing code stands in a log.");
}

await journey();
