import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { BridgeEventName, KFNative } from "../shared/bridge";
import { click, programPath, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("a list is saved and read again through the dialogs", async () => {
  using folder = createProgramFolder();
  await using program = startProgram(folder);
  const page = await program.page();
  const file = join(folder.path, "Meine Liste.csv");
  const text = "\uFEFFInterpret;Titel\r\nΜίκης Θεοδωράκης;Ζορμπάς\r\n";

  program.answer({ canceled: true, filePath: "" });
  expect(await ask(page, "kf-export", "exportFile", "Liste.csv", text, "text/csv")).toEqual({
    success: false,
    error: "aborted",
  });
  // As somebody types it who gives it another name.
  program.answer({ canceled: false, filePath: join(folder.path, "Meine Liste") });
  expect(await ask(page, "kf-export", "exportFile", "Liste.csv", text, "text/csv")).toEqual({
    success: true,
    name: "Meine Liste.csv",
  });
  expect(readFileSync(file, "utf8")).toBe(text);

  program.answer({ canceled: false, filePaths: [file] });
  expect(await ask(page, "kf-import", "importFile")).toEqual({ name: "Meine Liste.csv", content: text });
  writeFileSync(file, Buffer.from("M\xfcller", "latin1"));
  program.answer({ canceled: false, filePaths: [file] });
  expect(await ask(page, "kf-import-error", "importFile")).toEqual({ message: "Datei nicht gelesen" });
  // The next dialog begins where the last one ended, unless that was a stick's folder, which has gone with it.
  expect(program.dialogs.at(-1)?.options).toMatchObject({ defaultPath: programPath(folder.path) });
  program.answer({ canceled: false, filePaths: [join(folder.path, "Stick/Liste.csv")] });
  await ask(page, "kf-import-error", "importFile");
  program.answer({ canceled: true, filePaths: [] });
  await ask(page, "kf-import-error", "importFile");
  expect(program.dialogs.at(-1)?.options).not.toHaveProperty("defaultPath");

  expect(program.dialogs.map(({ options }) => options.title)).toEqual([
    "Klangfach – Datei speichern",
    "Klangfach – Datei speichern",
    "Klangfach – Datei öffnen",
    "Klangfach – Datei öffnen",
    "Klangfach – Datei öffnen",
    "Klangfach – Datei öffnen",
  ]);
});

test("a right click cuts a text and pastes it, in the language of the program", async () => {
  using folder = createProgramFolder();
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Deutsch");
  await page.locator("button.primary").click();
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Medium hinzufügen");
  const [title, artist] = ["title", "artist"].map((name) => page.locator(`[data-field=${name}]`));
  const [CUT, PASTE] = [0, 2];
  await title?.fill("Abendrot");
  await title?.selectText();
  program.answer({ response: CUT });
  await title?.click({ button: "right", position: { x: 20, y: 10 } });
  await expect.poll(() => title?.inputValue()).toBe("");
  program.answer({ response: PASTE });
  await artist?.click({ button: "right" });
  await expect.poll(() => artist?.inputValue()).toBe("Abendrot");
  expect(program.dialogs[0]).toMatchObject({
    options: { buttons: ["Ausschneiden", "Kopieren", "Einfügen"] },
  });
});

/** Calls an operation of the bridge and waits for the event that answers it. */
function ask(
  page: Page,
  answer: BridgeEventName,
  operation: keyof KFNative,
  ...words: string[]
): Promise<unknown> {
  return page.evaluate(
    ([answer, operation, words]) =>
      new Promise((resolve) => {
        window.addEventListener(answer, (event) => resolve((event as CustomEvent).detail), { once: true });
        const call = window.KFNative?.[operation] as (...words: string[]) => void;
        call(...words);
      }),
    [answer, operation, words] as const,
  );
}
