/** From the program's start until its page is drawn, with new data and with the data of decades. */
import { writeFileSync } from "node:fs";
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import type { ProgramFolder } from "../../e2e/program-folder";
import { median } from "./median";
import { createBenchFolder, fillProgram } from "./program";
import type { BenchOptions, Row } from "./run";

const GOAL = 3000;

export async function* bench({ catalogue }: BenchOptions): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder("collection");
  yield { what: "empty data folder", milliseconds: await median(5, () => startTime(folder)), goal: GOAL };

  // Written between the rows: the first needs the folder without it, and the program that
  // `fillProgram` starts already finds it there.
  writeFileSync(folder.data("music-library-1500.json"), catalogue);
  await fillProgram(folder, 20_000);
  yield {
    what: "100,000 tracks and 20,000 media",
    milliseconds: await median(5, () => startTime(folder)),
    goal: GOAL,
  };
}

/**
 * The clock starts before the program and stops when the page has its first visible element. The
 * result is worked out before `await using` ends the program, so closing does not count.
 */
async function startTime(folder: ProgramFolder): Promise<number> {
  const start = performance.now();
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator("#root > *").first().waitFor();
  return performance.now() - start;
}
