/** The player page as tests of whole programs use it. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { askMusic } from "./music";
import type { Program } from "./program";

/** Lets the player page have the songs of a folder. */
export async function findMusic(program: Program, music: string, titles: number): Promise<Page> {
  const page = await program.page();
  // The first start asks for the language, unless the installer did.
  await page.locator(".language-gate section button, .music-page").first().waitFor();
  const choice = page.locator(".language-gate button").last();
  if (await choice.isVisible()) await choice.click();
  await page.locator(".music-page").waitFor();
  program.answer({ canceled: false, filePaths: [music] });
  expect(await askMusic(page, { action: "selectRoot", role: "primary" })).toMatchObject({ success: true });
  expect(await askMusic(page, { action: "scan" })).toMatchObject({ success: true });
  await expect.poll(() => page.locator(".music-row").count()).toBe(titles);
  return page;
}

/** A control by its field number. */
export const field = (page: Page, id: number) => page.locator(`[data-field-id1988="${id}"]:visible`);

export const shownTitle = (page: Page) => page.locator(".now-playing-title .title");

/** Notes how loud two sounds are whenever both can be heard. The answer gives what was noted since it was last asked. */
export async function followFades(page: Page): Promise<() => Promise<number[][]>> {
  await page.evaluate(() => {
    const sounds = new Set<HTMLMediaElement>();
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      sounds.add(this);
      return play.call(this);
    };
    const heard: number[][] = [];
    setInterval(() => {
      const volumes = [...sounds].filter(({ paused, volume }) => !paused && volume > 0);
      if (volumes.length === 2) heard.push(volumes.map(({ volume }) => volume));
    }, 50);
    Object.assign(window, { heard });
  });
  return () => page.evaluate(() => (window as unknown as { heard: number[][] }).heard.splice(0));
}

/** One of the two got quieter while the other one got louder. */
export async function expectFade(fades: () => Promise<number[][]>): Promise<void> {
  const volumes: number[][] = [];
  await expect
    .poll(async () => {
      volumes.push(...(await fades()));
      const [first = [], last = []] = [volumes[0], volumes.at(-1)];
      const [one = 0, other = 0] = [0, 1].map((sound) => (last[sound] ?? 0) - (first[sound] ?? 0));
      return volumes.length > 5 && one * other < 0;
    })
    .toBe(true);
}
