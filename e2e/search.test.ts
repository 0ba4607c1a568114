import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { recordInstallerLanguage3000 } from "../host/data/language";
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

test("what is typed into a dialog costs no time for the page that is blurred behind it", async () => {
  using folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  await using program = startProgram(folder);
  const page = await program.page();
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Sammlung durchsuchen");
  await click(page, "Ja, Demodaten laden", "Medium hinzufügen");
  const tools = await page.context().browser()?.newBrowserCDPSession();
  const drawingTime = async () => {
    const { processInfo = [] } = (await tools?.send("SystemInfo.getProcessInfo")) ?? {};
    return processInfo.find(({ type }) => type === "GPU")?.cpuTime ?? Number.NaN;
  };
  async function timeToType(): Promise<number> {
    const before = await drawingTime();
    for (const letter of "Ein Titel mit vierzig Buchstaben und mehr") {
      await page.keyboard.type(letter);
      await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
    }
    return (await drawingTime()) - before;
  }
  await page.locator("[data-field=title]").focus();
  const blurred = await timeToType();
  await page.addStyleTag({ content: ".app-shell > * { filter: none !important }" });
  // Blurred for each letter it took thirty times as long.
  expect(blurred).toBeLessThan(5 * (await timeToType()) + 0.5);
});

/** Those of which everything can be read, between the form and the bar at the foot. */
function countHitsInView(page: Page): Promise<number> {
  return page.locator(".result-card").evaluateAll((cards) => {
    const end = document.querySelector(".persistent-actions")?.getBoundingClientRect().top ?? 0;
    return cards.filter((card) => card.getBoundingClientRect().bottom <= end).length;
  });
}
