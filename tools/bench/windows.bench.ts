/** What a listener with 100,000 titles waits for in the window of the player's library. */
import { writeFileSync } from "node:fs";
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import { createMusicFolder } from "./program";
import type { BenchOptions, Row } from "./run";

/** Nobody has to be asked which titles are meant. */
const SEARCHES = ["ufer", "inseln"];

export async function* bench({ catalogue }: BenchOptions): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createMusicFolder("library-window", "scrolling");
  writeFileSync(folder.data("music-library-1500.json"), catalogue);
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator("[data-field-id1988='3987']").click();
  const press = (field: number, role: string) =>
    page.locator(`[data-field-id1988='${field}'][data-field-key1988='${role}']`).click();
  const opened = (role: string) =>
    Promise.all([page.context().waitForEvent("page"), press(3984, role)]).then(([window]) => window);
  await press(3985, "main");
  await opened("spectrum");
  await press(3985, "spectrum");
  const library = await opened("library");
  await library.locator(".music-row").first().waitFor({ timeout: 60_000 });
  await library.locator("[data-field-id1988='3556']").click();

  const { answers, stop } = await library.evaluate(async (texts) => {
    const [path, scrolling] = ["/library-window-bench.js", "/scrolling-bench.js"];
    const { searchTitles, sortTitles, watchStops }: typeof import("./page/library-window") = await import(
      path
    );
    const { scrollList }: typeof import("./page/scrolling") = await import(scrolling);
    const longestStop = watchStops();
    const answers: number[] = [];
    for (const text of texts) answers.push(await searchTitles(text));
    for (const key of ["year", "album", "title"]) answers.push(await sortTitles(key));
    await scrollList(150, 100);
    return { answers, stop: longestStop() };
  }, SEARCHES);
  yield {
    what: "slowest list in the library window, from the library's answer until its titles show",
    milliseconds: Math.max(...answers),
    goal: 50,
  };
  yield {
    what: "longest time without a key or a click, while somebody searches, sorts and scrolls there",
    milliseconds: stop,
    goal: 50,
  };
}
