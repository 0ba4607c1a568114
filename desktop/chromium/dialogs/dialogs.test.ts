/** The dialogs as a person meets them: the real pages in Chromium, used by keyboard. */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { waitFor } from "../../../shared/testing/wait";
import type { DesktopWindow } from "../../desktop";
import { chromiumPath } from "../chromium-path.mjs";
import type { ToolWindowOptions } from "../tool-window";
import { createDialogs } from "./dialogs";

const parent = {} as DesktopWindow;
let browser: Browser;
let folder: string;
let pages: Page[];

beforeAll(async () => {
  browser = await chromium.launch({
    executablePath: chromiumPath(),
    chromiumSandbox: process.getuid?.() !== 0,
  });
});
afterAll(() => browser.close());
beforeEach(() => {
  pages = [];
  folder = mkdtempSync(join(tmpdir(), "dialogs-"));
});
afterEach(async () => {
  for (const page of pages) await page.close();
  rmSync(folder, { recursive: true, force: true });
});

async function openTool(options: ToolWindowOptions) {
  const page = await browser.newPage({ viewport: { width: options.width, height: options.height } });
  const answer = new Promise((resolve) => page.exposeFunction("toolAnswer", resolve));
  await page.exposeFunction("toolAsk", (question: unknown) => options.ask?.(question));
  await page.setContent(options.html);
  pages.push(page);
  return { answer, close: () => void page.close() };
}

function dialogs() {
  return createDialogs({ openTool, language: "de", placesFile: join(folder, "places.json") });
}

/** The page of the dialog that opens next, with what a person sees of it. */
async function shown() {
  const page = await waitFor(() => {
    const opened = pages.at(-1);
    if (!opened) throw new Error("No dialog");
    return opened;
  });
  await page.locator("button.primary:not(:empty)").first().waitFor();
  return {
    page,
    rows: () => page.locator("[role=option] > span:nth-child(2)").allTextContents(),
    async press(...keys: string[]) {
      for (const key of keys) await page.keyboard.press(key);
    },
  };
}

test("opens a file by keyboard alone, through folders and past a filter, and comes back there", async () => {
  mkdirSync(join(folder, "Listen", "Ältere"), { recursive: true });
  mkdirSync(join(folder, "<img src=x onerror=alert(1)>"));
  for (const name of ["Liste 10.csv", "Liste 9.CSV", "bild.png", ".versteckt.csv"]) {
    writeFileSync(join(folder, "Listen", "Ältere", name), "x".repeat(1500));
  }
  const filters = [
    { name: "Listen", extensions: ["csv"] },
    { name: "Alle Dateien", extensions: ["*"] },
  ];
  const chosen = dialogs().showOpenDialog(parent, {
    title: "Öffnen",
    defaultPath: join(folder, "x"),
    filters,
  });
  const { page, rows, press } = await shown();
  expect(await page.title()).toBe("Öffnen");
  expect(await rows()).toEqual(["<img src=x onerror=alert(1)>", "Listen"]);

  await press("l", "Enter");
  await waitFor(async () => expect(await rows()).toEqual(["Ältere"]));
  await press("ArrowDown", "Enter");
  await waitFor(async () => expect(await rows()).toEqual(["Liste 9.CSV", "Liste 10.csv"]));
  expect(await page.locator("[role=option]").first().innerText()).toContain("1,5 kB");
  await page.selectOption("#filter", "Alle Dateien");
  await waitFor(async () => expect(await rows()).toEqual(["bild.png", "Liste 9.CSV", "Liste 10.csv"]));
  await page.locator("[role=listbox]").focus();
  await press("End", "Enter");
  expect(await chosen).toEqual({
    canceled: false,
    filePaths: [join(folder, "Listen", "Ältere", "Liste 10.csv")],
  });

  pages = [];
  const again = dialogs().showOpenDialog(parent, {});
  const next = await shown();
  expect(await next.page.inputValue("#folder")).toBe(join(folder, "Listen", "Ältere"));
  await next.press("Escape");
  expect(await again).toEqual({ canceled: true, filePaths: [] });
});

test("saves under a name, and over an existing file only after a yes", async () => {
  writeFileSync(join(folder, "Liste.pdf"), "old");
  const chosen = dialogs().showSaveDialog(parent, {
    defaultPath: join(folder, "fehlt", "Liste.pdf"),
    filters: [{ name: "PDF", extensions: ["pdf"] }],
    properties: ["showOverwriteConfirmation"],
  });
  const { page, press } = await shown();
  expect(await page.inputValue("#folder")).toBe(folder);
  await page.keyboard.type("gibtsnicht/Liste");
  await press("Enter");
  await page.getByText("Das gibt es nicht").waitFor();
  // The ending that is added counts when the name is looked up.
  await page.fill("#name", "Liste");
  await press("Enter");
  await page.getByText("Diesen Namen gibt es schon: Liste.pdf").waitFor();
  await press("Enter");
  await page.locator("#replacing").waitFor({ state: "hidden" });
  await press("Enter");
  await page.getByRole("button", { name: "Ersetzen" }).click();
  expect(await chosen).toEqual({ canceled: false, filePath: join(folder, "Liste.pdf") });
});

test("chooses the folder that is shown, the marked one, or one that it just made", async () => {
  writeFileSync(join(folder, "Datei"), "");
  const chosen = dialogs().showOpenDialog(parent, {
    defaultPath: folder,
    properties: ["openDirectory", "createDirectory"],
  });
  const { page, rows, press } = await shown();
  expect(await rows()).toEqual([]);
  expect(await page.innerText("#chosen")).toBe(folder);
  for (const name of ["Datei", "Musik & Ton"]) {
    await page.getByRole("button", { name: "Neuer Ordner" }).click();
    await page.keyboard.type(name);
    await press("Enter");
    if (name === "Datei") await page.getByText("Diesen Namen gibt es schon: Datei").waitFor();
  }
  await waitFor(async () => expect(await page.innerText("#chosen")).toBe(join(folder, "Musik & Ton")));
  expect(readdirSync(folder).sort()).toEqual(["Datei", "Musik & Ton"]);
  // A typed place is shown before it can be taken.
  await page.fill("#folder", "/");
  await page.locator("#accept").click();
  await waitFor(async () => expect(await page.innerText("#chosen")).toBe("/"));
  await page.fill("#folder", join(folder, "Musik & Ton"));
  await press("Enter");
  await waitFor(async () => expect(await page.innerText("#chosen")).toBe(join(folder, "Musik & Ton")));
  await page.locator("#accept").click();
  expect((await chosen).filePaths).toEqual([join(folder, "Musik & Ton")]);
});

test.each([
  ["Enter", 1],
  ["Escape", 2],
])("a message box answers %s with button %d", async (key, response) => {
  const answer = dialogs().showMessageBox(parent, {
    type: "question",
    message: "<b>Drucken?</b>",
    buttons: ["Drucken", "Speichern", "Abbrechen"],
    defaultId: 1,
    cancelId: 2,
  });
  const { page, press } = await shown();
  expect(await page.innerText("#message")).toBe("<b>Drucken?</b>");
  await press(key);
  expect(await answer).toEqual({ response });
});

test("without anybody to see them, questions count as cancelled and errors are written down", async () => {
  const unseen = createDialogs({});
  const written = vi.spyOn(console, "error").mockImplementation(() => {});
  unseen.showErrorBox("Klangfach konnte nicht starten", "Ordner fehlt");
  expect(written).toHaveBeenCalledWith("Klangfach konnte nicht starten\nOrdner fehlt");
  written.mockRestore();
  expect([
    await unseen.showMessageBox(parent, { message: "?", buttons: ["Ja", "Nein"], cancelId: 1 }),
    await unseen.showOpenDialog(parent, {}),
    await unseen.showSaveDialog(parent, {}),
  ]).toEqual([{ response: 1 }, { canceled: true, filePaths: [] }, { canceled: true, filePath: "" }]);
});
