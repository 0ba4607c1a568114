import { renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeMusic } from "./music";
import { field, findMusic, shownTitle } from "./player-page";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const songs = [
  { title: "Abendrot", artist: "Mira Tal", seconds: 8 },
  { title: "Bergsee", artist: "Mira Tal", seconds: 60 },
  { title: "Café Mond", artist: "Die Laternen", seconds: 60 },
];

test("music is found, searched and played without a gap, and the queue is there again after a restart", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  {
    await using program = startProgram(folder);
    const page = await findMusic(program, music, songs.length);
    await page.locator(".music-toolbar input").fill("mira");
    await page.locator(".music-toolbar input").press("Enter");
    await expect.poll(() => page.locator(".music-row").count()).toBe(2);
    await page.locator(".selection-bar input").check();
    await page.locator("[data-field-id1988='3581']").click();
    await expect.poll(() => shownTitle(page).textContent()).toBe("Abendrot");
    // The short title ends by itself, and the next one goes on.
    await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");

    // What sounds goes on from its copy, although the file is gone.
    rmSync(join(music, "Bergsee.mp3"));
    const position = page.locator("[data-field-id1988='3615']");
    const before = Number(await position.inputValue());
    await expect.poll(async () => Number(await position.inputValue())).toBeGreaterThan(before + 1);
    await page.evaluate(() => window.dispatchEvent(new CustomEvent("kf-window-close")));
    expect(await program.ended).toBe(0);
  }
  await using program = startProgram(folder);
  const page = await program.page();
  await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");
});

test("a shutdown of Windows doesn't lose the place in the queue", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs.slice(0, 2));
  {
    await using program = startProgram(folder);
    const page = await findMusic(program, music, 2);
    await page.locator(".selection-bar input").check();
    await page.locator("[data-field-id1988='3581']").click();
    await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");
    program.tell({ type: "query-session-end" });
    program.tell({ type: "session-end" });
    expect(await program.ended).toBe(0);
  }
  await using program = startProgram(folder);
  await expect.poll(async () => shownTitle(await program.page()).textContent()).toBe("Bergsee");
});

test("a title whose drive was gone plays at the next click once it is back", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  await using program = startProgram(folder);
  const page = await findMusic(program, music, songs.length);
  renameSync(music, `${music} fort`);
  const play = (title: string) => page.locator(".music-row", { hasText: title }).locator(".row-play").click();
  // Each try that fails makes the library wait longer. Another title in between tells whose notice it is.
  for (const title of ["Abendrot", "Bergsee", "Abendrot"]) {
    await play(title);
    await expect.poll(() => shownTitle(page).textContent()).toBe(title);
    await field(page, 3624).waitFor();
  }
  renameSync(`${music} fort`, music);
  await play("Abendrot");
  await field(page, 3608).waitFor();
  await expect.poll(async () => Number(await field(page, 3615).inputValue())).toBeGreaterThan(0);
});

test("ticked titles become a playlist on the way, and an emptied search field shows all titles again", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  await using program = startProgram(folder);
  const page = await findMusic(program, music, songs.length);
  const rows = () => page.locator(".music-row").count();
  await page.locator(".music-toolbar input").fill("mira");
  await page.keyboard.press("Enter");
  await expect.poll(rows).toBe(2);
  await page.locator(".selection-bar input").check();
  await field(page, 3576).click();
  await field(page, 3996).click();
  await page.keyboard.type("Abend");
  await page.keyboard.press("Enter");
  await field(page, 3524).waitFor();
  expect(await page.locator(".music-row input:checked").count()).toBe(2);
  await page.locator(".music-toolbar input").fill("");
  await expect.poll(rows).toBe(3);

  await field(page, 3549).selectOption("playlists");
  await field(page, 3568).selectOption({ index: 1 });
  await expect.poll(rows).toBe(2);
  // A new one opens by itself.
  await field(page, 3569).click();
  await page.keyboard.type("Morgen");
  await page.keyboard.press("Enter");
  await expect.poll(rows).toBe(0);
  await field(page, 3587).click();
  await expect.poll(rows).toBe(3);
});
