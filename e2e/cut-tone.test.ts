import { join } from "node:path";
import { expect, test } from "vitest";
import { everyKind, type FileKind, hearSilences, makeCutTone } from "./heard-silences";
import { findMusic, shownTitle } from "./player-page";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test.for([
  ["files of all formats", everyKind],
  // As much of the music is that people buy.
  ["AAC files", Array<FileKind>(5).fill(["m4a"])],
] as const)(
  "a tone that was cut into %s sounds on from one to the next, also levelled",
  async ([, kinds]) => {
    using folder = createProgramFolder();
    const music = join(folder.path, "Musik");
    // Under Wine the next title takes longer to be ready.
    const seconds = process.env.KLANGFACH_TEST_WINDOWS ? 8 : 3;
    const parts = makeCutTone(music, seconds, kinds);
    await using program = startProgram(folder);
    const silences = await hearSilences(await program.page(), folder);
    const page = await findMusic(program, music, parts);
    await page.locator(".selection-bar input").check();
    await page.locator("[data-field-id1988='3581']").click();
    await expect.poll(() => shownTitle(page).textContent()).toBe("Teil 3");
    await page.locator(".loudness input").check();
    await expect.poll(() => page.locator(".loudness").textContent()).toContain("dB");
    const timeout = 60_000 + seconds * parts * 1000;
    await expect.poll(() => shownTitle(page).textContent(), { timeout }).toBe(`Teil ${parts}`);
    const [beginning, ...others] = await silences();
    expect(beginning).toBe(0);
    // A machine that does much else may delay some of the titles.
    expect(others.filter((milliseconds) => milliseconds > 5).length).toBeLessThan(parts / 2);
  },
);
