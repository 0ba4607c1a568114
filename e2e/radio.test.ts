import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RADIO_STATIONS } from "../shared/service-addresses";
import { makeMusic } from "./music";
import { startServices } from "./outside-services";
import { expectFade, field, findMusic, followFades, shownTitle } from "./player-page";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";
import { createStation } from "./radio-station";

/** The names of the bands that stand higher than half. */
const highBands = (page: Page) =>
  page.locator(".spectrum-window .band").evaluateAll((bands) =>
    bands
      .filter((band) => {
        const sizes = band.querySelector<HTMLElement>(".rail")?.style.backgroundSize.split("100% ");
        return Number.parseFloat(sizes?.at(-1) ?? "") > 50;
      })
      .map((band) => band.querySelector("span")?.textContent),
  );

test("a station fades in over the music and back, and the display window shows its tone", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(
    music,
    ["Abendrot", "Bergsee"].map((title) => ({ title, artist: "Mira Tal", seconds: 120 })),
  );
  const station = createStation(1000);
  const { host, pathname } = new URL(RADIO_STATIONS.charts.stream);
  await using _services = await startServices({ [host + pathname]: station.answer });
  await using program = startProgram(folder);
  const page = await findMusic(program, music, 2);
  const [display] = await Promise.all([
    page.context().waitForEvent("page"),
    page.evaluate(() => {
      window.KFNative?.selectWindowMode110?.("r2");
      window.KFNative?.openSpectrum1605?.();
    }),
  ]);
  const fades = await followFades(page);
  // Long enough to be heard in the middle, also where the page stands still for a second or two.
  await page.locator(".crossfade select").selectOption("6");
  await page.locator(".loudness input").check();
  await page.locator(".selection-bar input").check();
  await field(page, 3581).click();
  await expect.poll(() => shownTitle(page).textContent()).toBe("Abendrot");
  // Its 300 hertz stand in the band around 315.
  await expect.poll(() => highBands(display)).toEqual(["315"]);
  await expect.poll(() => display.locator(".now-playing strong").textContent()).toBe("Mira Tal · Abendrot");

  await page.locator("[popovertarget=player-radio]").click();
  const charts = page.locator(".radio-stations button").last();
  await charts.click();
  await expectFade(fades);
  await expect.poll(() => shownTitle(page).textContent()).toBe(await charts.textContent());
  // Two bands meet at 1000 hertz.
  await expect.poll(() => highBands(display)).toEqual(["800", "1.25k"]);
  await expect.poll(() => display.locator(".now-playing .number").textContent()).toBe("0:00 / LIVE");
  expect(station.listeners()).toBe(1);

  await page.keyboard.press("Escape");
  await fades();
  await field(page, 3607).click();
  await expectFade(fades);
  await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");
  await expect.poll(station.listeners).toBe(0);
  await expect.poll(() => highBands(display)).toContain("500");
});
