import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { CATALOG_URL1200, PROGRAM_URL1501 } from "../install/updates/addresses";
import { completeProgram, packNextRelease } from "./next-release";
import { startServices } from "./outside-services";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const atServer = (address: string) => address.replace("https://", "");

test("the program finds its next release, proves it and is replaced by it", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  completeProgram(folder.path);
  const { archive, catalogue } = await packNextRelease(folder, "3.0.1");
  await using services = await startServices({
    [atServer(CATALOG_URL1200)]: catalogue,
    [atServer(PROGRAM_URL1501)]: archive,
  });
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Zur Startauswahl");
  await page.getByText("Update verfügbar: 3.0.1").waitFor();
  expect(services.asked).toEqual([atServer(CATALOG_URL1200)]);

  await click(page, "Updates öffnen", "Update herunterladen und installieren");
  expect(await program.ended).toBe(0);
  const release = () => JSON.parse(readFileSync(folder.host("build-edition.json"), "utf8"));
  await expect.poll(() => release().version).toBe("3.0.1");
  expect(JSON.parse(readFileSync(folder.data("Datenstand.json"), "utf8"))).toBeTruthy();
});
