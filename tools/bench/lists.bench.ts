/** Lists that leave the program and come from others, while music plays and somebody may type. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import { createBenchFolder, fillProgram } from "./program";
import type { Row } from "./run";

const MEDIA = 20_000;
const ENTRIES = 3000;
const DECISIONS = 100;

const GOALS: Readonly<Record<string, number>> = {
  "100,000 songs as a text table": 3000,
  "20,000 lines of a table read and planned": 5000,
  "planning anew after a decision": 100,
};

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  yield* measureTasks();
  yield* measureDecisions();
}

async function* measureTasks(): AsyncIterable<Row> {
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

/** What a person waits for who goes through a long import with two keys for each entry. */
async function* measureDecisions(): AsyncIterable<Row> {
  using folder = await createBenchFolder("collection", "keys");
  await fillProgram(folder, MEDIA);
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator('[data-field-id1988="3036"]').click();
  await page.getByRole("button", { name: "Verwaltung" }).click();
  for (const name of ["Daten & Sicherung", "Import & Export", "Daten importieren"]) {
    await page.getByRole("button", { name }).first().click();
  }
  const lines = Array.from({ length: ENTRIES }, (_, entry) => `CD;Die Wellen;Kreise ${entry};Neu;${entry}`);
  const list = join(folder.path, "list.csv");
  writeFileSync(list, ["Format;Interpret;Titel;Fach;Platz", ...lines].join("\n"));
  program.answer({ canceled: false, filePaths: [list] });
  await page.getByRole("button", { name: "Importdatei auswählen" }).click();
  await page.locator(":focus[aria-label='Entscheidung 1']").waitFor({ timeout: 60_000 });

  const keys = await page.evaluateHandle(async () => {
    const path = "/keys-bench.js";
    const { watchKeys }: typeof import("./page/keys") = await import(path);
    return watchKeys();
  });
  for (let entry = 0; entry < DECISIONS; entry += 1) {
    for (const key of ["a", "Enter"]) {
      await page.keyboard.press(key);
      await page.waitForTimeout(30);
    }
  }
  const times = await keys.evaluate((all) => all.toSorted((a, b) => a - b));
  const of = `until a key shows among ${ENTRIES.toLocaleString("en")} entries, ${MEDIA.toLocaleString("en")} media`;
  yield { what: `${of}: middle`, milliseconds: times[DECISIONS] ?? 0, goal: 50 };
  yield { what: `${of}: slowest`, milliseconds: times.at(-1) ?? 0, goal: 50 };
}
