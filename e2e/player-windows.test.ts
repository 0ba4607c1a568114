import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { makeMusic } from "./music";
import { findMusic, shownTitle } from "./player-page";
import { type Program, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const left = { id: 1, bounds: { x: 0, y: 0, width: 1920, height: 1080 } };
const right = { id: 2, bounds: { x: 1920, y: 0, width: 1600, height: 900 }, scaleFactor: 1.5 };
const songs = ["Abendrot", "Bergsee", "Eisvogel"].map((title) => ({
  title,
  artist: "Mira Tal",
  seconds: 60,
}));

const windowState = (page: Page) => page.evaluate(() => window.KFNative?.windowState110?.());

/** A window of the player's own, by its title. */
async function windowNamed(page: Page, title: string): Promise<Page> {
  let found: Page | undefined;
  await expect
    .poll(async () => {
      for (const each of page.context().pages()) {
        if ((await each.title().catch(() => "")) === title) found = each;
      }
      return found !== undefined;
    })
    .toBe(true);
  return found as Page;
}

/** Opens the program with its music on two displays. */
async function openPlayer(program: Program, music?: string): Promise<Page> {
  program.tell({ type: "displays", displays: [left, right] });
  if (music) return findMusic(program, music, songs.length);
  const page = await program.page();
  await page.locator(".music-page").waitFor();
  return page;
}

const places = {
  "Musik-Bibliothek": { x: 1960, y: 40, width: 900, height: 700 },
  Warteschlange: { x: 2900, y: 60, width: 500, height: 600 },
};

const placeOf = (window: Page) =>
  window.evaluate(() => ({ x: screenX, y: screenY, width: outerWidth, height: outerHeight }));

test("the player is split over two displays, and every window is there again after a restart", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  const music = join(folder.path, "Musik");
  makeMusic(music, songs);
  {
    await using program = startProgram(folder);
    const page = await openPlayer(program, music);
    const confirm = (name: string) =>
      page.getByRole("button", { name: `${name} · Position bestätigen` }).click();
    await page.getByRole("button", { name: "Ansicht" }).click();
    await confirm("Player");
    await page.getByRole("button", { name: "EQ-Fenster", exact: true }).click();
    await windowNamed(page, "Frequenzanzeige");
    await confirm("EQ-Fenster");
    for (const [index, [name, bounds]] of Object.entries(places).entries()) {
      await page.getByRole("button", { name, exact: true }).click();
      const window = await windowNamed(page, name);
      // Its page may be there before the program has given the window its first place.
      await expect
        .poll(async () => Object.keys((await windowState(page))?.positions ?? {}))
        .toHaveLength(3 + index);
      program.tell({ type: "move", window: 2 + index, bounds });
      await expect.poll(() => placeOf(window)).toEqual(bounds);
      await confirm(name);
      await expect
        .poll(() => page.getByRole("button", { name: `${name} · Position bestätigt` }).count())
        .toBe(1);
    }

    // What is done in one window shows in the others.
    const library = await windowNamed(page, "Musik-Bibliothek");
    await library.locator(".selection-bar input").check();
    await library.locator("[data-field-id1988='3581']").click();
    await expect.poll(() => shownTitle(page).textContent()).toBe("Abendrot");
    const queue = await windowNamed(page, "Warteschlange");
    await queue.getByRole("button", { name: "Nach unten · Bergsee" }).press("Enter");
    await expect
      .poll(() => queue.locator(".queue-list .title").allTextContents())
      .toEqual(["Eisvogel", "Bergsee"]);
    // The keyboard stays with the title that it moved.
    await queue.keyboard.press("Enter");
    await expect
      .poll(() => queue.locator(".queue-list .title").allTextContents())
      .toEqual(["Bergsee", "Eisvogel"]);
    // A dialog belongs to the window in which it was asked for, and takes its keys.
    await library.getByRole("button", { name: "Filter" }).click();
    await library.getByRole("dialog").waitFor();
    expect(await page.getByRole("dialog").count()).toBe(0);
    await library.keyboard.press("Escape");
    await expect.poll(() => library.getByRole("dialog").count()).toBe(0);
    await page.evaluate(() => window.dispatchEvent(new CustomEvent("kf-window-close")));
    expect(await program.ended).toBe(0);
  }

  await using program = startProgram(folder);
  const page = await openPlayer(program);
  await expect
    .poll(async () => (await windowState(page))?.positions)
    .toEqual({ main: "confirmed", spectrum: "confirmed", library: "confirmed", queue: "confirmed" });
  for (const [name, bounds] of Object.entries(places)) {
    expect(await placeOf(await windowNamed(page, name))).toEqual(bounds);
  }

  // They belong to the player's page, and go and come with it.
  await page.locator("[data-field-id1988='3036']").click();
  await expect.poll(() => page.context().pages().length).toBe(1);
  await page.locator(".entry-choice button").first().click();
  await expect.poll(async () => (await windowState(page))?.open).toEqual(["library", "queue"]);
  const rows = async () => (await windowNamed(page, "Musik-Bibliothek")).locator(".music-row").count();
  await expect.poll(rows).toBe(songs.length);

  // The display with the windows is unplugged: they come over, and go back with it.
  program.tell({ type: "displays", displays: [left] });
  const library = await windowNamed(page, "Musik-Bibliothek");
  await expect.poll(() => library.evaluate(() => screenX)).toBeLessThan(1920);
  program.tell({ type: "displays", displays: [left, right] });
  await expect.poll(() => library.evaluate(() => screenX)).toBe(places["Musik-Bibliothek"].x);
});

test("the display window comes back after a crash", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  writeFileSync(folder.data("Einstellungen/window-layout110.json"), '{"mode":"r2"}');
  await using program = startProgram(folder);
  const page = await openPlayer(program);
  await page.getByRole("button", { name: "Ansicht" }).click();
  await page.getByRole("button", { name: "EQ-Fenster", exact: true }).click();
  const crashed = await windowNamed(page, "Frequenzanzeige");
  // The answer never comes: the page is gone before.
  const tools = await page.context().newCDPSession(crashed);
  tools.send("Page.crash").catch(() => {});
  await expect
    .poll(() => program.dialogs.at(-1)?.options)
    .toMatchObject({
      message: "Die Anzeige wurde unterbrochen.",
      buttons: ["EQ neu öffnen", "EQ schließen"],
    });
  program.answer({ response: 0 });
  await expect.poll(async () => (await windowNamed(page, "Frequenzanzeige")) !== crashed).toBe(true);
});
