import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("who comes to search types half a word at once, and reads where the record stands", {
  timeout: 120_000,
}, async () => {
  using folder = createProgramFolder();
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Deutsch");
  await page.locator("button.primary").click();
  await click(
    page,
    "Zur Startauswahl",
    "Verwaltung",
    "Sammlung",
    "Sammlung durchsuchen",
    "Ja, Demodaten laden",
  );
  await expect.poll(() => page.locator("h2[role=status]").textContent()).toBe("100 Treffer");

  for (const [width, height, hits] of [
    [1200, 850, 11],
    [370, 620, 2],
  ] as const) {
    await page.setViewportSize({ width, height });
    await expect.poll(() => countHitsInView(page)).toBeGreaterThanOrEqual(hits);
    expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBeLessThanOrEqual(
      0,
    );
  }

  await click(page, "Zurück", "Sammlung durchsuchen");
  await page.keyboard.type("lant");
  const found = () => page.locator(".result-text").allTextContents();
  // The whole collection, which is there first, has them too.
  await expect.poll(async () => (await found()).every((hit) => hit.includes("Lantern"))).toBe(true);
  const whileTyping = await found();
  await page.keyboard.press("Enter");
  await expect.poll(() => page.evaluate(() => document.activeElement?.className)).toBe("result-list");
  expect(await found()).toEqual(whileTyping);
});

/** Those of which everything can be read, between the form and the bar at the foot. */
function countHitsInView(page: Page): Promise<number> {
  return page.locator(".result-card").evaluateAll((cards) => {
    const end = document.querySelector(".persistent-actions")?.getBoundingClientRect().top ?? 0;
    return cards.filter((card) => card.getBoundingClientRect().bottom <= end).length;
  });
}
