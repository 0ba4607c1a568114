/** Lists that leave the program and come from others, while music plays and somebody may type. */
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import { createBenchFolder } from "./program";
import type { Row } from "./run";

const GOALS: Readonly<Record<string, number>> = {
  "100,000 songs as a text table": 3000,
  "20,000 lines of a table read and planned": 5000,
  "planning anew after a decision": 100,
};

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder("lists");
  await using program = startProgram(folder);
  const page = await program.page();
  const tasks = await page.evaluate(async () => {
    const path = "/lists-bench.js";
    const { measureLists }: typeof import("./page/lists") = await import(path);
    return measureLists();
  });
  for (const { what, milliseconds, pause } of tasks) {
    yield { what, milliseconds, goal: GOALS[what] ?? 3000 };
    yield { what: "longest pause of the window meanwhile", milliseconds: pause, goal: 50 };
  }
}
