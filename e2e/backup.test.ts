import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { type Program, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("an emptied collection comes back from its backup, even when the computer fails right afterwards", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const backup = join(folder.path, "backup.json");
  {
    await using program = startProgram(folder);
    const page = await openBackups(program);
    await click(page, "Demodaten zum Ausprobieren?");
    await click(page, "Ja, Demodaten laden");
    await page.getByText("100 Testmedien im Bestand").waitFor();
    program.answer({ canceled: false, filePath: backup });
    await click(page, "JSON-Sicherung");
    await page.getByText("Sicherung erstellt").waitFor();

    await page.getByText("Bestand vollständig leeren").click();
    await click(page, "Zur leeren Rohversion");
    await click(page, "Weiter zur zweiten Bestätigung");
    program.answer({ canceled: false, filePath: join(folder.path, "before.json") });
    await click(page, "Jetzt sichern und leeren");
    await page.getByText("Bestand aktualisiert").waitFor();
  }
  // The browser dies in the middle of the change, and then just when it says that all is done.
  for (const isDone of [false, true]) {
    await using program = startProgram(folder);
    // An empty shelf leads there, too.
    const page = await (isDone
      ? openBackups(program)
      : openPage(program, "Sammlung", "Sammlung durchsuchen"));
    program.answer({ canceled: false, filePaths: [backup] });
    await click(page, "Sicherung einlesen");
    await click(page, "Weiter zur zweiten Bestätigung");
    program.answer({ canceled: false, filePath: join(folder.path, "before.json") });
    const devtools = await page.context().browser()?.newBrowserCDPSession();
    await click(page, "Jetzt sichern und ersetzen");
    if (isDone) await page.getByText("Bestand aktualisiert").waitFor();
    await devtools?.send("Browser.crash").catch(() => {});
    await program.ended;

    await using restarted = startProgram(folder);
    const text = await (await openBackups(restarted)).locator("main").innerText();
    if (isDone) expect(text).toContain("100 Testmedien im Bestand");
    else expect(text.includes("100 Testmedien im Bestand") || !text.includes("Testmedien")).toBe(true);
  }
});

async function click(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name, exact: true }).click();
}

async function openBackups(program: Program): Promise<Page> {
  const page = await openPage(program, "Daten & Sicherung", "Sicherung und Rücksicherung");
  await page.getByText("Letzte erfolgreiche Vollsicherung").waitFor();
  return page;
}

async function openPage(program: Program, ...names: string[]): Promise<Page> {
  const page = await program.page();
  for (const name of ["Zur Startauswahl", "Verwaltung", ...names]) {
    await page.getByRole("button", { name }).first().click();
  }
  return page;
}
