import { rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askMusic, makeMusic } from "./music";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const songs = [
  { title: "Abendrot", artist: "Mira Tal", seconds: 3 },
  { title: "Bergsee", artist: "Mira Tal", seconds: 60 },
  { title: "Café Mond", artist: "Die Laternen", seconds: 60 },
];

const shownTitle = (page: Page) => page.locator(".now-playing-title .title");

test("music is found, searched and played without a gap, and the queue is there again after a restart", {
  timeout: 120_000,
}, async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await page.getByRole("button").last().click();
    await page.locator(".music-page").waitFor();
    program.answer({ canceled: false, filePaths: [music] });
    expect(await askMusic(page, { action: "selectRoot", role: "primary" })).toMatchObject({ success: true });
    expect(await askMusic(page, { action: "scan" })).toMatchObject({ success: true });
    await expect.poll(() => page.locator(".music-row").count(), { timeout: 20_000 }).toBe(songs.length);

    await page.locator(".music-search input").fill("mira");
    await page.locator(".music-search input").press("Enter");
    await expect.poll(() => page.locator(".music-row").count()).toBe(2);
    await page.locator(".selection-bar input").check();
    await page.locator("[data-field-id1988='3581']").click();
    await expect.poll(() => shownTitle(page).textContent(), { timeout: 10_000 }).toBe("Abendrot");
    // The short title ends by itself, and the next one goes on.
    await expect.poll(() => shownTitle(page).textContent(), { timeout: 10_000 }).toBe("Bergsee");

    // What sounds goes on from its copy, although the file is gone.
    rmSync(join(music, "Bergsee.mp3"));
    const position = page.locator("[data-field-id1988='3615']");
    const before = Number(await position.inputValue());
    await expect
      .poll(async () => Number(await position.inputValue()), { timeout: 10_000 })
      .toBeGreaterThan(before + 1);
    await page.evaluate(() => window.dispatchEvent(new CustomEvent("kf-window-close")));
    expect(await program.ended).toBe(0);
  }
  await using program = startProgram(folder);
  const page = await program.page();
  await expect.poll(() => shownTitle(page).textContent(), { timeout: 20_000 }).toBe("Bergsee");
});
