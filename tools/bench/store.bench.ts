/** Keeping a large collection with many own photos: each change is saved at once, while music plays. */
import { join } from "node:path";
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import type { ProgramFolder } from "../../e2e/program-folder";
import { median } from "./median";
import type { LongTask } from "./page/stopwatch";
import type { Save } from "./page/store";
import { createBenchFolder } from "./program";
import type { Row } from "./run";

const MEDIA = 20_000;
const OF = "of 20,000 media, 1,000 with own photos and 10,000 with releases";
/** From here on a person notices. */
const NOTICEABLE = 50;

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder("store", "backup");
  const saves = await measureSaves(folder);
  // Hands `median` the measured saves one by one, as it asks for a function and not for a list.
  // Each call collects its figures anew, so emptying them leaves `saves` whole for the next row.
  const middle = (figure: keyof Save) => {
    const figures = saves.map((save) => save[figure]);
    return median(figures.length, () => figures.pop() ?? 0);
  };
  yield { what: `saving one ${OF}`, milliseconds: await middle("milliseconds"), goal: 500 };
  yield { what: "silence of playing music meanwhile", milliseconds: await middle("silence"), goal: 50 };
  // Needs the collection that `measureSaves` left in the folder, as the backup below does.
  yield {
    what: `start until the collection is there, ${OF}`,
    milliseconds: await median(3, () => startTime(folder)),
    goal: 3000,
  };
  for (const { what, milliseconds, pause } of await measureBackup(folder)) {
    yield { what: `${what}, ${OF}`, milliseconds, goal: 5000 };
    yield { what: "longest pause of the window meanwhile", milliseconds: pause, goal: NOTICEABLE };
  }
}

async function measureBackup(folder: ProgramFolder): Promise<LongTask[]> {
  await using program = startProgram(folder);
  const page = await program.page();
  const file = join(folder.path, "Sicherung.json");
  // Answers for two file dialogs, set before the page can ask: first where to save, then what to
  // open. Both name the same file, so that what is read back is what was just written.
  program.answer({ canceled: false, filePath: file });
  program.answer({ canceled: false, filePaths: [file] });
  // Awaited here, or the program would end before its answer.
  return await page.evaluate(async () => {
    const path = "/backup-bench.js";
    const { measureBackup }: typeof import("./page/backup") = await import(path);
    return measureBackup();
  });
}

async function measureSaves(folder: ProgramFolder): Promise<Save[]> {
  await using program = startProgram(folder);
  const page = await program.page();
  // This function runs in the page and sees nothing of this module, so the number of media has to
  // be passed in.
  const saves = await page.evaluate(async (media) => {
    // Held in a variable, because TypeScript would try to resolve a literal path as a module of
    // its own.
    const path = "/store-bench.js";
    const { fillStore, measureSaves }: typeof import("./page/store") = await import(path);
    await fillStore(media);
    return measureSaves(7);
  }, MEDIA);
  await program.close();
  return saves;
}

async function startTime(folder: ProgramFolder): Promise<number> {
  const start = performance.now();
  await using program = startProgram(folder);
  const page = await program.page();
  // The shell has to be there first: before the page is drawn, the loading text is missing too,
  // and the wait for its end would be over at once.
  await page.locator(".app-shell").waitFor();
  await page.getByText("Deine Sammlung wird geladen").waitFor({ state: "detached" });
  return performance.now() - start;
}
