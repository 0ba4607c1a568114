import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { makeMedia } from "../tools/bench/media";
import { createBenchFolder } from "../tools/bench/program";
import { makeMusic } from "./music";
import { field, findMusic } from "./player-page";
import { startProgram } from "./program";

const MEDIA = 20_000;

const listed = (page: Page) => page.locator(".source-title-text:visible").allTextContents();
const choose = (page: Page, format: string) =>
  page.locator(`[data-field-id1988="3494"][data-field-key1988="${format}"]`).click();

test("the largest collection tells which titles somebody has on CD, and which on no medium", async () => {
  using folder = await createBenchFolder("collection");
  const last = makeMedia(MEDIA).findLast(({ artist, kind }) => kind === "CD" && artist !== "Various");
  const [artist = "", title = ""] = [last?.artist, last?.tracks.at(-1)?.title];
  const music = join(folder.path, "Musik");
  makeMusic(music, [
    { title, artist, seconds: 5, file: "one" },
    { title: "Nirgends", artist: "Mira Tal", seconds: 5 },
  ]);
  await using program = startProgram(folder);
  const page = await findMusic(program, music, 2);
  // As a text, because a function would come with the test's own way to import.
  await page.evaluate(`import("/collection-bench.js").then((bench) => bench.fillCollection(${MEDIA}))`);
  await page.reload();

  await field(page, 3554).click();
  await page.getByRole("tab", { name: "Tonträger" }).click();
  await field(page, 3493).click();
  await choose(page, "CD");
  await expect.poll(() => listed(page)).toEqual([title]);
  // The filter is remembered, and the next page has yet to tell the collection.
  await page.reload();
  await expect.poll(() => listed(page)).toEqual([title]);

  await field(page, 3554).click();
  await page.getByRole("tab", { name: "Tonträger" }).click();
  await field(page, 3493).click();
  await page.locator("[role=dialog]").getByRole("button", { name: "Nächste" }).click();
  await choose(page, "unassigned");
  await expect.poll(() => listed(page)).toEqual(["Nirgends"]);
});
