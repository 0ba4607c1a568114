import { join } from "node:path";
import { expect, test } from "vitest";
import { makeMusic } from "./music";
import { expectFade, findMusic, followFades, shownTitle } from "./player-page";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("a title fades into the next one", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(
    music,
    ["Abendrot", "Bergsee"].map((title, index) => ({ title, artist: "Mira Tal", seconds: 10 + 30 * index })),
  );
  await using program = startProgram(folder);
  const page = await findMusic(program, music, 2);
  const fades = await followFades(page);
  await page.locator(".crossfade select").selectOption("3");
  await page.locator(".selection-bar input").check();
  await page.locator("[data-field-id1988='3581']").click();
  await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");
  await expectFade(fades);
});
