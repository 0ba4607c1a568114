import { writeFileSync } from "node:fs";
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

test("a list is decided by keyboard, entry for entry, and a slip loses none of it", {
  timeout: 180_000,
}, async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const file = (name: string, ...lines: string[]) => {
    writeFileSync(join(folder.path, name), lines.join("\n"));
    return join(folder.path, name);
  };
  await using program = startProgram(folder);
  const page = await program.page();
  const { expectFocus, press } = keyboard(page);
  /** From the button that has the focus after the last decision. */
  async function takeOver(): Promise<void> {
    await expectFocus("Übernahme vorbereiten");
    program.answer({ canceled: false, filePath: join(folder.path, "before.json") });
    await press("Enter");
    await expectFocus("Schutzsicherung speichern und übernehmen");
    await press("Enter");
    await page.getByText("Import übernommen").waitFor();
  }
  const head = "Kennung;Format;Interpret;Titel;Fach;Platz;Notizen";

  await openImport(page);
  await pick(page, program, file("first.csv", head, "k1;CD;Bo;Kreise;A;1;", "k2;CD;Bo;Leer;A;2;"));
  await expectFocus("Entscheidung 1");
  await press("a", "Enter", "a", "Enter");
  await takeOver();

  await openImport(page);
  const second = file(
    "second.csv",
    head,
    "k1;CD;Bo;Kreise;A;1;",
    "k2;CD;Bo;Leer;A;2;Geschenk",
    ";CD;Cy;Morgen;A;3;",
    ";CD;Cy;Abend;A;;",
    ";CD;Cy;Nacht;A;1;",
  );
  await pick(page, program, second);
  const badges = page.locator(".import-card .badge");
  expect(await badges.allTextContents()).toEqual(["Unverändert", "Konflikt", "Neu", "Ungültig", "Ungültig"]);
  await expectFocus("Entscheidung 2");
  // Nothing is decided yet, so nothing asks.
  await click(page, "Abbrechen");
  await pick(page, program, second);
  await expectFocus("Entscheidung 2");
  const top = () => page.evaluate(() => document.activeElement?.getBoundingClientRect().top);
  const place = await top();
  await press("a", "a", "Enter");
  await expectFocus("Entscheidung 3");
  expect(await top()).toBeCloseTo(place ?? 0, -1);
  await press("a", "Enter");
  await expectFocus("Entscheidung 4");
  await press("a", "Enter");
  await expectFocus("Platznummer 4");
  await press("7", "Enter");
  await expectFocus("Entscheidung 5");
  await press("a", "Enter");
  await expectFocus("Platznummer 5");

  program.tell({ type: "close-window" });
  await click(page, "Beenden abbrechen");
  for (const end of ["Abbrechen", "Originale Dateivorschau"]) {
    if (end !== "Abbrechen") await page.getByText("Spalten zuordnen").click();
    await click(page, end, "Bearbeitung fortsetzen");
  }
  await page.getByRole("textbox", { name: "Platznummer 5" }).focus();
  await page.keyboard.type("8");
  await press("Enter");
  await takeOver();
  await page.getByText("5 Treffer").waitFor();
});

test("a list from Discogs comes in by keyboard: only what it doesn't say is asked for", {
  timeout: 180_000,
}, async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const list = join(folder.path, "collection.csv");
  const lines = [
    "Catalog#,Artist,Title,Label,Format,CollectionFolder,Released,release_id",
    'U 1,Bo,Leer,Ufer,"LP, Album, RE",Rock,1985,11',
    "U 2,Cy,Kreise,Ufer,DVD,Rock,0,12",
    'U 3,Di,Wellen,Ufer,"2x12""",Jazz,1991,13',
  ];
  writeFileSync(list, lines.join("\n"));
  await using program = startProgram(folder);
  const page = await program.page();
  const { expectFocus, press } = keyboard(page);

  await openImport(page);
  await pick(page, program, list);
  await page.getByText("Nicht übernommen: CollectionFolder").waitFor();
  await page.getByText("Nicht alles verstanden: Format").waitFor();
  await page.getByText("2. DVD · Cy · Kreise").waitFor();
  await click(page, "Vorschau erstellen");
  await expectFocus("Entscheidung 1");
  await press("a", "Enter");
  await expectFocus("Fach 1");
  await press("7", "Enter");
  // From here on the next place is proposed.
  await expectFocus("Platznummer 1");
  await press("Enter");
  await expectFocus("Entscheidung 2");
  await press("a", "Enter");
  await expectFocus("Medium 2");
  await press("c", "Enter");
  await expectFocus("Platznummer 2");
  await press("Enter");
  await expectFocus("Entscheidung 3");
  await press("a", "Enter");
  await expectFocus("Platznummer 3");
  await press("Enter");
  await expectFocus("Übernahme vorbereiten");
  const places = page.locator(".import-medium > p");
  await expect
    .poll(() => places.allInnerTexts())
    .toEqual(["1", "2", "3"].map((number) => `Fach: 7 · Platznummer: ${number}`));
  await page.getByText("2. CD · Cy · Kreise").waitFor();

  // Books may do without a place. A list of them is asked for it all the same, until somebody leaves it empty.
  await click(page, "Abbrechen", "Entscheidungen verwerfen");
  writeFileSync(list, "Medium,Autor,Titel\nBuch,Bo,Ufer\nBuch,Cy,Wald\nBuch,Di,Berg");
  await pick(page, program, list);
  await click(page, "Vorschau erstellen");
  await expectFocus("Entscheidung 1");
  await press("a", "Enter");
  await expectFocus("Fach 1");
  await press("9", "Enter");
  await expectFocus("Platznummer 1");
  await press("Enter");
  await expectFocus("Entscheidung 2");
  await press("a", "Enter");
  await expectFocus("Platznummer 2");
  await press("Control+a", "Delete", "Enter");
  await expectFocus("Entscheidung 3");
  await press("a", "Enter");
  await expectFocus("Platznummer 3");
  await press("Enter");
  await expectFocus("Übernahme vorbereiten");
  await expect
    .poll(() => places.allInnerTexts())
    .toEqual(["1", "—", "2"].map((number) => `Fach: 9 · Platznummer: ${number}`));
});

function keyboard(page: Page) {
  return {
    expectFocus: (name: string) =>
      expect
        .poll(() =>
          page.evaluate(
            () => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent,
          ),
        )
        .toBe(name),
    async press(...keys: string[]): Promise<void> {
      for (const key of keys) await page.keyboard.press(key);
    },
  };
}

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
