/** One collection on several computers: the merge of what the others published, while music plays. */
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import { createBenchFolder } from "./program";
import type { Row } from "./run";

const MEDIA = 20_000;
const FILES = 8;
/** In the order in which the page measures them. */
const GOALS = [5000, 10_000, 2000, 20];

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder("sync");
  await using program = startProgram(folder);
  const page = await program.page();
  const tasks = await page.evaluate(
    async ([media, files]) => {
      const path = "/sync-bench.js";
      const { measureSync }: typeof import("./page/sync") = await import(path);
      return measureSync(media, files);
    },
    [MEDIA, FILES] as const,
  );
  for (const [index, { what, milliseconds, pause }] of tasks.entries()) {
    yield { what: `${what}, of 20,000 media`, milliseconds, goal: GOALS[index] ?? 0 };
    yield { what: "longest pause of the window meanwhile", milliseconds: pause, goal: 50 };
  }
}
