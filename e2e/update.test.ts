import { existsSync, readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { testFolder } from "../host/files/testing/test-folder";
import { CATALOG_URL1200, PROGRAM_URL1501 } from "../install/updates/addresses";
import { completeProgram, packNextRelease } from "./next-release";
import { startServices } from "./outside-services";
import { click, type Program, startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

const atServer = (address: string) => address.replace("https://", "");

/** Settles when the installer has done its work, which takes a Windows program under Wine half a minute. */
async function expectInstalled(folder: ProgramFolder, version: string): Promise<void> {
  const installed = () => JSON.parse(readFileSync(folder.host("build-edition.json"), "utf8")).version;
  await expect.poll(installed, { timeout: 240_000 }).toBe(version);
  await expect.poll(() => existsSync(folder.data("Einstellungen/kf-update-in-progress.json"))).toBe(false);
}

/** On Windows the installer opens the program again; here a person does. */
function startAgain(former: Program, folder: ProgramFolder): Program {
  return former.successor?.() ?? startProgram(folder);
}

test("the program finds its next release, is replaced by it, and comes back", {
  timeout: 600_000,
}, async () => {
  using folder = createProgramFolder();
  vi.stubEnv("TMPDIR", testFolder());
  recordInstallerLanguage3000(folder.path, "de");
  completeProgram(folder.path);
  const { archive, catalogue } = await packNextRelease(folder, "3.0.1");
  await using services = await startServices({
    [atServer(CATALOG_URL1200)]: catalogue,
    [atServer(PROGRAM_URL1501)]: archive,
  });
  await using first = startProgram(folder);
  {
    const page = await first.page();
    await page.evaluate(() => localStorage.setItem("note", "Zorbas"));
    await click(page, "Zur Startauswahl");
    await page.getByText("Update verfügbar: 3.0.1").waitFor();
    expect(services.asked).toEqual([atServer(CATALOG_URL1200)]);
    await click(page, "Updates öffnen", "Update herunterladen und installieren");
    expect(await first.ended).toBe(0);
  }
  await expectInstalled(folder, "3.0.1");
  await using second = startAgain(first, folder);
  {
    const page = await second.page();
    await page.getByText("DIZ-3.0.1").first().waitFor();
    await click(page, "Zur Startauswahl", "Verwaltung", "Einstellungen", "System", "Programmupdate");
    await page.getByText("Kein neueres Update verfügbar.").waitFor();
    await click(page, "Programmstände prüfen");
    await page.getByText("1 zurück").waitFor();
    await click(page, "Diesen Stand verwenden");
    await second.ended;
  }
  await expectInstalled(folder, "3.0.0");
  await using third = startAgain(second, folder);
  const page = await third.page();
  await page.getByText("DIZ-3.0.0").first().waitFor();
  expect(await page.evaluate(() => localStorage.getItem("note"))).toBe("Zorbas");
});
