import { cpSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { makeMusic } from "./music";
import { field, findMusic } from "./player-page";
import { click, type Program, programPath, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const row = (page: Page, title: string) => page.locator(".music-row:visible", { hasText: title });

async function syncLists(program: Program, page: Page, folder: string): Promise<void> {
  await click(page, "Go to start screen", "Management", "Music management", "Music sources");
  program.answer({ canceled: false, filePaths: [folder] });
  await field(page, 3892).click();
  await page.getByText(programPath(folder)).last().waitFor();
  await field(page, 3890).click();
  await page.getByText("Sync with the local OneDrive folder is complete.").waitFor();
}

test("a favourite and a playlist reach another computer through a synced folder", async () => {
  using first = createProgramFolder();
  using second = createProgramFolder();
  const songs = ["Abendrot", "Bergsee", "Boje"].map((title, index) => ({
    title,
    artist: "Mira Tal",
    seconds: 2 + index,
  }));
  const [here, there] = [join(first.path, "Musik"), join(second.path, "Meine Musik")];
  makeMusic(here, songs);
  cpSync(here, there, { recursive: true });
  {
    await using program = startProgram(first);
    const page = await findMusic(program, here, songs.length);
    await row(page, "Bergsee").locator('[data-field-id1988="3505"]').click();
    for (const title of ["Boje", "Abendrot"]) await row(page, title).getByRole("checkbox").check();
    await field(page, 3582).click();
    await field(page, 3601).click();
    await field(page, 3655).click();
    await page.keyboard.type("Abend");
    await page.keyboard.press("Enter");
    await page.getByText("Playlist saved").waitFor();
    await page.keyboard.press("Escape");
    await syncLists(program, page, here);
  }
  // What the sync client does.
  cpSync(join(here, "Klangfach-Listen.json"), join(there, "Klangfach-Listen.json"));
  await using program = startProgram(second);
  const page = await findMusic(program, there, songs.length);
  await syncLists(program, page, there);
  await click(page, "Go to start screen", "Player");
  const favourite = (title: string) => row(page, title).locator('[data-field-id1988="3505"]');
  await expect.poll(() => favourite("Bergsee").getAttribute("aria-pressed")).toBe("true");
  expect(await favourite("Boje").getAttribute("aria-pressed")).toBe("false");
  await field(page, 3549).selectOption("playlists");
  await field(page, 3568).selectOption({ label: "Abend (2)" });
  await expect
    .poll(() => page.locator(".source-title-text:visible").allTextContents())
    .toEqual(["Boje", "Abendrot"]);
});
