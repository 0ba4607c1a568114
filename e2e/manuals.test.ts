import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { LANGUAGES } from "../shared/languages";
import { click, startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

const RELEASE = "DIZ-3.0.0-R1-ID70F";
const PAGES = [
  `${RELEASE}-Flyer`,
  `${RELEASE}-Funktionen`,
  `${RELEASE}-Update`,
  "KF-1.2.1.0-Neuerungen",
  "Klangfach-Demo-Handbuch",
  "Klangfach-Genres",
  "Klangfach-Drucken",
];
const PRINTS = [
  ...["Flyer", "Funktionen", "Update"].map((name) => `${RELEASE}-${name}`),
  ...["Flyer", "Kurzanleitung", "Handbuch", "Ausfuehrlich"].flatMap((name) => [
    `pdf/DI-Z-${name}`,
    `pdf/KF-${name}`,
  ]),
];

const readManual = (folder: ProgramFolder, name: string) => readFileSync(folder.host("web/manuals", name));

test("every manual ships in every language, and the flyer fits on one sheet", () => {
  using folder = createProgramFolder();
  for (const language of LANGUAGES) {
    const code = language.toUpperCase();
    for (const name of PAGES)
      expect(readManual(folder, `${name}-${code}.html`).includes("</html>")).toBe(true);
    for (const name of PRINTS) {
      const pdf = readManual(folder, `${name}-${code}.pdf`);
      const sheets = pdf.toString("latin1").match(/\/Type \/Page\b/g)?.length ?? 0;
      expect({
        name,
        begins: pdf.subarray(0, 5).toString(),
        ends: pdf.subarray(-2048).includes("%%EOF"),
        small: pdf.length < 10 * 1024 * 1024,
        fits: name.endsWith("Flyer") ? sheets === 1 : sheets > 1,
      }).toEqual({ name, begins: "%PDF-", ends: true, small: true, fits: true });
    }
  }
});

test("a manual opens from the help page in a window of its own, and another is saved as a PDF", async () => {
  using folder = createProgramFolder();
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Deutsch", "Weiter", "Zur Startauswahl", "Verwaltung");
  await click(page, "Hilfe & Informationen", "Handbücher und Hilfe");

  await page.getByRole("link", { name: "Funktionen · HTML" }).click();
  const manual = () => {
    const windows = page.context().pages();
    return windows.find((window) => window.url().endsWith("-Funktionen-DE.html"));
  };
  await expect.poll(() => manual()?.locator("h1").textContent()).toBe("Alle Funktionen");
  // The window's rules let the styles and the drawing through.
  expect(
    await manual()
      ?.locator("header svg")
      .evaluate((crest) => crest.clientHeight),
  ).toBe(96);

  await click(page, "Entwicklungshistorie");
  await page.getByRole("link", { name: "Lesbare Quellen öffnen" }).click();
  const history = () => {
    const windows = page.context().pages();
    return windows.find((window) => window.url().endsWith("/KF-Historie-1010-DE.txt"));
  };
  await expect
    .poll(() => history()?.locator("body").textContent())
    .toMatch(/^DI-Z · Windows · 1\n\n30\.09\.2026/);
  await click(page, "Zurück", "Handbücher und Hilfe");

  const file = join(folder.path, "Anleitung.pdf");
  program.answer({ canceled: false, filePath: file });
  await click(page, "PDF-Handbuch speichern");
  const shipped = readManual(folder, "pdf/DI-Z-Kurzanleitung-DE.pdf");
  await expect.poll(() => existsSync(file) && readFileSync(file).equals(shipped)).toBe(true);
  expect(program.dialogs.at(-1)?.options).toMatchObject({
    defaultPath: expect.stringMatching(/DI-Z-Kurzanleitung-DE\.pdf$/),
  });
});
