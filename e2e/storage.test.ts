import { readdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { ENGINE_FILE } from "../host/data/newer-profile";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("what the page stored outlives a shutdown of Windows, and moves with the data folder", async () => {
  using first = createProgramFolder();
  recordInstallerLanguage3000(first.path, "de");
  {
    await using program = startProgram(first);
    const page = await program.page();
    await page.evaluate(() => localStorage.setItem("note", "Zorbas"));
    await store(page, ["Θεοδωράκης"]);
    program.tell({ type: "query-session-end" });
    program.tell({ type: "session-end" });
    expect(await program.ended).toBe(0);
  }
  using second = createProgramFolder();
  rmSync(second.data(), { recursive: true });
  renameSync(first.data(), second.data());
  // A younger program opened it meanwhile.
  writeFileSync(second.data("Einstellungen", ENGINE_FILE), '{"version":"999.0.0.0"}');
  await using program = startProgram(second);
  const page = await program.page();
  expect(await page.evaluate(() => localStorage.getItem("note"))).toBe("Zorbas");
  expect(await store(page, [])).toEqual(["Θεοδωράκης"]);
  await expect.poll(() => program.dialogs).toMatchObject([{ kind: "message" }]);
  const copies = readdirSync(second.data()).filter((name) => name.startsWith("Profil 999.0.0.0 "));
  expect(copies.flatMap((copy) => readdirSync(second.data(copy)))).toContain("IndexedDB");
});

/** Adds values to an object database of the page and gives all that it holds. */
function store(page: Page, values: string[]): Promise<unknown[]> {
  return page.evaluate(
    (values) =>
      new Promise<unknown[]>((resolve, reject) => {
        const opening = indexedDB.open("notes", 1);
        opening.onerror = () => reject(opening.error);
        opening.onupgradeneeded = () => opening.result.createObjectStore("notes", { autoIncrement: true });
        opening.onsuccess = () => {
          const transaction = opening.result.transaction("notes", "readwrite", { durability: "strict" });
          const notes = transaction.objectStore("notes");
          for (const value of values) notes.put(value);
          const reading = notes.getAll();
          transaction.oncomplete = () => resolve(reading.result);
          transaction.onabort = () => reject(transaction.error);
        };
      }),
    values,
  );
}
