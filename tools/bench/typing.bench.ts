/** What a person waits for who types into the search of a large collection. */
import type { Page } from "playwright-core";
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import { createBenchFolder, fillProgram } from "./program";
import type { Row } from "./run";

const MEDIA = 20_000;
/** Each letter changes what is found. */
const TYPED = [
  ["artist", "bal"],
  ["track", "the"],
  ["album", "the"],
] as const;
/** The page prepares its search whenever it has nothing else to do. */
const TIME_TO_PREPARE = 10_000;

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder("collection", "typing");
  await fillProgram(folder, MEDIA);
  await using program = startProgram(folder);
  const page = await program.page();
  await openSearch(page);
  await page.waitForTimeout(TIME_TO_PREPARE);

  for (const [field, text] of TYPED) {
    const keystrokes = await page.evaluate(
      async ([field, text]) => {
        const path = "/typing-bench.js";
        const { typeText }: typeof import("./page/typing") = await import(path);
        return typeText(field, text);
      },
      [field, text] as const,
    );
    const slowest = (figure: "letter" | "results") => Math.max(...keystrokes.map((key) => key[figure]));
    const of = `slowest of "${text}" as ${field}, ${MEDIA.toLocaleString("en")} media`;
    yield { what: `until a letter shows, ${of}`, milliseconds: slowest("letter"), goal: 50 };
    yield { what: `until its results show, ${of}`, milliseconds: slowest("results"), goal: 50 };
    await page.locator(`[data-field-id1988="3104"]`).click();
  }
}

/** From the player, which shows first, through the menus. */
async function openSearch(page: Page): Promise<void> {
  await page.locator('[data-field-id1988="3036"]').click();
  await page.getByRole("button", { name: "Verwaltung" }).click();
  for (const target of ["menu-collection", "collection"]) {
    await page.locator(`[data-menu-target="${target}"]`).click();
  }
}
