import { join } from "node:path";
import exceljs from "exceljs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { click, type Program, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("a spreadsheet becomes a collection, comes back edited, and changes nothing without its backup", {
  timeout: 180_000,
}, async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const file = (name: string) => join(folder.path, name);
  // As somebody else keeps it: other columns, in English, with a remark in front of nothing.
  const list = new exceljs.Workbook();
  list.addWorksheet("My shelf").addRows([
    ["Remark", "Title", "Search year", "Artist", "Format", "Media no.", "Shelf no."],
    ["loud", "Kreise", 1985, "Die Wellen", "Vinyl", 1, "A"],
    ["", "Leer", new Date(Date.UTC(1999, 0, 2)), "Bo", "CD", 2, "A"],
    ["", "Später", "", "Bo", "CD", 3, "A"],
  ]);
  await list.xlsx.writeFile(file("list.xlsx"));

  await using program = startProgram(folder);
  const page = await program.page();
  await openImport(page);
  await pick(page, program, file("list.xlsx"));
  const decisions = page.getByRole("combobox", { name: /^Entscheidung/ });
  expect(await decisions.count()).toBe(3);
  await decisions.nth(0).selectOption("add");
  await decisions.nth(1).selectOption("add");
  await decisions.nth(2).selectOption("skip");
  await click(page, "Übernahme vorbereiten");
  program.answer({ canceled: true, filePath: "" });
  await click(page, "Schutzsicherung speichern und übernehmen");
  await page.getByText("Schutzsicherung wurde nicht gespeichert. Es wurde nichts übernommen.").waitFor();
  program.answer({ canceled: false, filePath: file("before.json") });
  await click(page, "Schutzsicherung speichern und übernehmen");
  await page.getByText("Import übernommen").waitFor();
  await page.getByText("Die Wellen").waitFor();

  await click(page, "Treffer exportieren");
  program.answer({ canceled: false, filePath: file("export.xlsx") });
  await click(page, "Excel (XLSX)");
  await page.getByText("Export erstellt").waitFor();
  const exported = await new exceljs.Workbook().xlsx.readFile(file("export.xlsx"));
  const media = exported.getWorksheet("Tonträger");
  const titles = media?.getRow(1).values as unknown[] | undefined;
  const row = media?.getRows(2, 2)?.find(({ values }) => JSON.stringify(values).includes("Leer"));
  for (const [title, value] of [
    ["Medienanzahl", 2],
    ["Notizen", "Geschenk"],
  ] as const) {
    const cell = row?.getCell(titles?.indexOf(title) ?? 0);
    if (cell) cell.value = value;
  }
  await exported.xlsx.writeFile(file("edited.xlsx"));

  await openImport(page);
  await pick(page, program, file("edited.xlsx"));
  await expect
    .poll(() => page.locator(".import-card .badge").allInnerTexts())
    .toEqual(["Unverändert", "Konflikt"]);
  await page.getByText("Angaben vergleichen").last().click();
  await expect
    .poll(() => page.locator(".import-comparison tbody th").allInnerTexts())
    .toEqual(["Medienanzahl", "Notizen"]);
  await decisions.nth(1).selectOption("update");
  await click(page, "Übernahme vorbereiten");
  program.answer({ canceled: false, filePath: file("before-2.json") });
  await click(page, "Schutzsicherung speichern und übernehmen");
  await page.getByText("Import übernommen").waitFor();
  await page.getByText("Doppelalbum").waitFor();
});

async function openImport(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Zur Startauswahl" }).first().click();
  for (const name of ["Verwaltung", "Daten & Sicherung", "Import & Export", "Daten importieren"]) {
    await page.getByRole("button", { name }).first().click();
  }
}

async function pick(page: Page, program: Program, path: string): Promise<void> {
  program.answer({ canceled: false, filePaths: [path] });
  await click(page, "Importdatei auswählen");
  await page.getByRole("region", { name: "Importvorschau" }).waitFor();
}
