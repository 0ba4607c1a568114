import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { makeMusic } from "./music";
import { field, findMusic, shownTitle } from "./player-page";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

/** Two albums of one artist whose titles alternate in the alphabet. */
const songs = [
  { album: "Flut", track: 1, title: "Wellen" },
  { album: "Flut", track: 2, title: "Anker" },
  { album: "Ebbe", track: 2, title: "Boje" },
  { album: "Ebbe", track: 1, title: "Sand" },
  { album: "Ebbe", track: 10, title: "Dünen" },
].map((song) => ({ ...song, artist: "Mira Tal", seconds: 60 }));

const listed = (page: Page) => page.locator(".source-title-text:visible").allTextContents();
const row = (page: Page, title: string) => page.locator(".music-row:visible", { hasText: title });

/** Plays what is listed, and tells the titles as they follow each other. */
async function playAll(page: Page): Promise<string[]> {
  await field(page, 3579).check();
  await field(page, 3581).click();
  await expect.poll(() => field(page, 3575).getAttribute("aria-pressed")).toBe("true");
  return listed(page);
}

test("albums and playlists are listed and played in their own order, until somebody sorts them", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  await using program = startProgram(folder);
  const page = await findMusic(program, music, songs.length);
  expect(await listed(page)).toEqual(["Anker", "Boje", "Dünen", "Sand", "Wellen"]);

  await field(page, 3549).selectOption("albums");
  const albums = ["Sand", "Boje", "Dünen", "Wellen", "Anker"];
  await expect.poll(() => listed(page)).toEqual(albums);
  expect(await page.locator(".album-heading").count()).toBe(2);
  expect(await playAll(page)).toEqual(albums);
  expect(await shownTitle(page).textContent()).toBe("Sand");

  // A list of one's own, from what one queued.
  await field(page, 3574).click();
  await field(page, 3583).click();
  await field(page, 3549).selectOption("tracks");
  await expect.poll(() => listed(page)).toEqual(["Anker", "Boje", "Dünen", "Sand", "Wellen"]);
  for (const title of ["Wellen", "Boje", "Anker"]) {
    await row(page, title).getByRole("checkbox").check();
  }
  await field(page, 3581).click();
  await expect.poll(() => shownTitle(page).textContent()).toBe("Wellen");
  expect(await field(page, 3601).textContent()).toBe("2 upcoming tracks");
  await field(page, 3601).click();
  await field(page, 3655).click();
  await page.keyboard.type("Abend");
  await page.keyboard.press("Enter");

  await field(page, 3549).selectOption("playlists");
  await field(page, 3568).selectOption({ label: "Abend (3)" });
  await expect.poll(() => listed(page)).toEqual(["Wellen", "Boje", "Anker"]);
  expect(await playAll(page)).toEqual(["Wellen", "Boje", "Anker"]);
  await field(page, 3574).click();
  await field(page, 3583).click();
  await field(page, 3556).click();
  await field(page, 3560).selectOption("title");
  await expect.poll(() => listed(page)).toEqual(["Anker", "Boje", "Wellen"]);
});

test("while a title takes long to load, the library finds and queues others", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  await using program = startProgram(folder);
  const page = await findMusic(program, music, songs.length);
  // The sound never gets ready.
  await page.evaluate(() => {
    Object.defineProperty(HTMLMediaElement.prototype, "src", { set() {} });
  });
  await row(page, "Anker").locator('[data-field-id1988="3592"]').click();
  await expect.poll(() => field(page, 3608).getAttribute("aria-busy")).toBe("true");

  await row(page, "Boje").locator('[data-field-id1988="3593"]').click();
  await expect.poll(() => field(page, 3601).textContent()).toBe("1 upcoming track");
  await field(page, 3551).fill("sand");
  await page.keyboard.press("Enter");
  await expect.poll(() => field(page, 3573).textContent()).toBe("1 result");
  expect(await listed(page)).toEqual(["Sand"]);
  expect(await field(page, 3608).getAttribute("aria-busy")).toBe("true");
});
