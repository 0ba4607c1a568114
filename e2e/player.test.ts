import { renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { everyKind, type FileKind, hearSilences, makeCutTone } from "./heard-silences";
import { makeMusic } from "./music";
import { expectFade, field, findMusic, followFades, shownTitle } from "./player-page";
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
  const playFirst = () => page.locator(".row-play").first().click();
  // Each try that fails makes the library wait longer.
  for (let tries = 0; tries < 2; tries++) {
    await playFirst();
    await field(page, 3624).waitFor();
  }
  renameSync(`${music} fort`, music);
  await playFirst();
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
