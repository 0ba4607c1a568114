import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

/** Notes in a window's page when the guest is first seen there: whoever only asks now and then may miss it. */
const watchForGuest = (page: Page) =>
  page.evaluate(() => {
    const watch = () => {
      const canvas = document.querySelector<HTMLCanvasElement>(".pet-stage");
      const pixels = canvas?.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height).data;
      if (pixels?.some((value) => value > 0)) Object.assign(window, { visitedAt: Date.now() });
      else requestAnimationFrame(watch);
    };
    watch();
  });
const visitedAt = (page: Page) =>
  page.evaluate(() => (window as unknown as { visitedAt?: number }).visitedAt ?? Number.NaN);

/** Whether the guest's pictures have come to a window. */
const hasPictures = (page: Page) =>
  page.evaluate(() => {
    const loaded = performance.getEntriesByType("resource").map(({ name }) => name);
    return ["walk", "rest", "front", "impact"].every((picture) =>
      loaded.some((name) => name.endsWith(`/effects/pet-${picture}2000.webp`)),
    );
  });

test("a visit that is asked for in the settings leads from the main window into the display window", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator(".music-page").waitFor();
  await click(page, "Zur Startauswahl");
  await page.locator(".pet-welcome").getByRole("button", { name: "OK" }).click();
  await click(page, "Verwaltung");
  await page.getByRole("button", { name: "Einstellungen" }).first().click();
  await page.getByRole("button", { name: "Sprache und Darstellung" }).first().click();
  await page.evaluate(() => {
    window.KFNative?.selectWindowMode110?.("r2");
    window.KFNative?.openSpectrum1605?.();
  });
  const findDisplay = () =>
    page
      .context()
      .pages()
      .find((each) => each.url().includes("spectrum1605"));
  await expect.poll(() => findDisplay()?.locator(".spectrum-window").count()).toBe(1);
  // Its page is there a moment before the window, and only windows are visited.
  await expect.poll(() => page.evaluate(() => window.KFNative?.petWindows2000?.().length)).toBe(2);
  const display = findDisplay() as Page;

  /** A visit for which the scene, the window and the number of windows are chosen by these chances. */
  const startVisit = async (...chances: number[]) => {
    await page.evaluate((chances) => {
      const { random } = Math;
      Math.random = () => chances.shift() ?? random();
    }, chances);
    await click(page, "Besuch-Vorschau");
  };
  // The first one may be over before its pictures have come.
  await startVisit(0.99, 0.99);
  for (const each of [page, display]) await expect.poll(() => hasPictures(each)).toBe(true);
  await expect.poll(() => page.locator(".pet-stage").count()).toBe(0);

  // The first of all scenes and windows, and all windows there are.
  for (const each of [page, display]) await watchForGuest(each);
  await startVisit(0, 0, 0.99);
  for (const each of [page, display]) await expect.poll(() => visitedAt(each)).not.toBeNaN();
  expect(await visitedAt(page)).toBeLessThan(await visitedAt(display));
  await display.keyboard.press("Escape");
  await expect.poll(() => page.locator(".pet-stage").count()).toBe(0);
});
