/** From the program's start until its page is drawn, with new data and with the data of decades. */
import { rmSync, writeFileSync } from "node:fs";
import { startProgram } from "../../e2e/program";
import { createProgramFolder, type ProgramFolder } from "../../e2e/program-folder";
import { recordInstallerLanguage3000 } from "../../host/language";
import { build } from "../build";
import { makeCollection } from "./data";
import { median } from "./median";
import type { BenchOptions, Row } from "./run";

const GOAL = 3000;

export async function* bench({ catalogue }: BenchOptions): AsyncIterable<Row> {
  await build();
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  yield { what: "empty data folder", milliseconds: await median(5, () => startTime(folder)), goal: GOAL };

  writeFileSync(folder.data("music-library-1500.json"), catalogue);
  await storeCollection(folder, makeCollection(20_000));
  yield {
    what: "100,000 tracks and 20,000 media",
    milliseconds: await median(5, () => startTime(folder)),
    goal: GOAL,
  };
}

async function startTime(folder: ProgramFolder): Promise<number> {
  const start = performance.now();
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator("#root > *").first().waitFor();
  return performance.now() - start;
}

/** Puts it where the page keeps its collection. */
async function storeCollection(folder: ProgramFolder, collection: object): Promise<void> {
  const file = folder.host("web/collection.json");
  writeFileSync(file, JSON.stringify(collection));
  await using program = startProgram(folder);
  const page = await program.page();
  await page.evaluate(async () => {
    const collection = await (await fetch("collection.json")).json();
    await new Promise<void>((resolve, reject) => {
      const opening = indexedDB.open("klangfach-public-demo", 1);
      opening.onerror = () => reject(opening.error);
      opening.onupgradeneeded = () => opening.result.createObjectStore("state");
      opening.onsuccess = () => {
        const writing = opening.result.transaction("state", "readwrite", { durability: "strict" });
        writing.objectStore("state").put(collection, "collection");
        writing.oncomplete = () => resolve();
        writing.onabort = () => reject(writing.error);
      };
    });
  });
  program.tell({ type: "close-window" });
  await program.ended;
  rmSync(file);
}
