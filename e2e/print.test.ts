import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { linuxProgramTest } from "./linux-program-test";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const PRINT = "Drucken / PDF";
const PAPER = { response: 0 };
const FILE = { response: 1 };
const CANCEL = { response: 2 };

const read = (tool: "pdfinfo" | "pdftotext", file: string) =>
  execFileSync(tool, tool === "pdfinfo" ? [file] : ["-layout", file, "-"], { encoding: "utf8" });
const countSheets = (file: string) => Number(/Pages:\s+(\d+)/.exec(read("pdfinfo", file))?.[1]);

linuxProgramTest(
  "a filtered list is looked at, saved as a PDF and printed",
  { timeout: 180_000 },
  async () => {
    using folder = createProgramFolder();
    recordInstallerLanguage3000(folder.path, "de");
    // Whoever prints here gets the same PDF in the viewer of the desktop.
    const printed = join(folder.path, "printed.pdf");
    const tools = join(folder.path, "tools");
    mkdirSync(tools);
    writeFileSync(join(tools, "xdg-open"), `#!/bin/sh\ncp "$1" "${printed}"\n`, { mode: 0o755 });
    const { PATH } = process.env;
    process.env.PATH = `${tools}:${PATH}`;
    onTestFinished(() => {
      process.env.PATH = PATH;
    });

    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Zur Startauswahl", "Verwaltung", "Daten & Sicherung", "Sicherung und Rücksicherung");
    await click(page, "Demodaten zum Ausprobieren?", "Ja, Demodaten laden");
    await page.getByText("100 Testmedien im Bestand").waitFor();
    await click(page, "Menü", "Sammlung", "Druckliste");

    await page.getByLabel("Jahr von").fill("1990");
    await page.getByText(/Tonträgerart/).click();
    await page.getByLabel("Bücher / Comics", { exact: true }).uncheck();
    await page.getByText("Filter zurücksetzen").focus();
    const status = page.locator('[data-field-id1988="3454"]');
    // One filter counts after the other, so only the number tells that both do.
    const chosen = 49;
    await expect.poll(() => status.textContent()).toBe(`${chosen} Medien ausgewählt · ${chosen} Treffer`);
    const left = page.locator('[data-field-id1988="3457"]').first();
    const leftOut = (await left.locator("strong").textContent()) ?? "";
    await left.click();
    await page.getByRole("tab", { name: "Vorschau" }).click();
    const counts = await page.getByText(/ · \d+ Seiten · /).textContent();
    expect(counts).toContain(`${chosen - 1} Medien ausgewählt`);
    const sheets = Number(/(\d+) Seiten/.exec(counts ?? "")?.[1]);

    const file = join(folder.path, "Liste.pdf");
    program.answer(FILE);
    program.answer({ canceled: false, filePath: file });
    await click(page, PRINT);
    await expect.poll(() => existsSync(file)).toBe(true);
    expect(countSheets(file)).toBe(sheets);
    const text = read("pdftotext", file);
    expect(text).toContain(`Einträge: ${chosen - 1}`);
    expect(text).toContain(`Seite ${sheets} / ${sheets}`);
    expect(text).toContain("Jahr: 1990 – …");
    expect(text).not.toContain(leftOut);

    // Neither a cancelled question nor a cancelled file leaves anything behind, and then the way is free.
    const files = readdirSync(folder.path);
    program.answer(CANCEL);
    await click(page, PRINT);
    program.answer(FILE);
    program.answer({ canceled: true, filePath: "" });
    await expect.poll(() => program.dialogs.length).toBe(3);
    await click(page, PRINT);
    await expect.poll(() => program.dialogs.length).toBe(5);
    expect(readdirSync(folder.path)).toEqual(files);

    await click(page, PRINT);
    await expect.poll(() => program.dialogs.length).toBe(6);
    await click(page, PRINT);
    await page.getByText("Ein Druckdialog ist bereits geöffnet.").waitFor();
    program.answer(PAPER);
    await expect.poll(() => existsSync(printed)).toBe(true);
    await expect.poll(() => read("pdftotext", printed)).toBe(text);
  },
);
