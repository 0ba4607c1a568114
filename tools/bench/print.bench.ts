/** What a person waits for who prints a large collection. */
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import { createBenchFolder, fillProgram } from "./program";
import type { Row } from "./run";

const MEDIA = 20_000;

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder("collection", "print-list");
  await fillProgram(folder, MEDIA);
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator('[data-field-id1988="3036"]').click();
  await page.getByRole("button", { name: "Verwaltung" }).click();
  for (const target of ["menu-collection", "print"]) {
    await page.locator(`[data-menu-target="${target}"]`).click();
  }
  await page.locator(".print-media li").first().waitFor();

  const times = await page.evaluate(async () => {
    const path = "/print-list-bench.js";
    const { usePrintList }: typeof import("./page/print-list") = await import(path);
    return usePrintList();
  });
  const of = `${MEDIA.toLocaleString("en")} media`;
  yield { what: `until a letter of a filter shows its result, ${of}`, milliseconds: times.type, goal: 100 };
  yield { what: `until a tick is counted, ${of}`, milliseconds: times.tick, goal: 100 };
  yield { what: `until another order shows, ${of}`, milliseconds: times.sort, goal: 100 };
  yield { what: `until the first page shows, ${of}`, milliseconds: times.preview, goal: 300 };
  yield {
    what: `the page's longest pause until all pages are there, ${of}`,
    milliseconds: times.pause,
    goal: 50,
  };
}
