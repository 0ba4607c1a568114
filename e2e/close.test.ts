import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

test("a close ends the program at once before the first language is known, and asks the page afterwards", async () => {
  using folder = createProgramFolder();
  await using first = startProgram(folder);
  const unasked = await noteQuestions(await first.page());
  expect(await first.close()).toBe(0);
  expect(unasked).toEqual([]);

  await using second = startProgram(folder);
  const page = await second.page();
  const asked = await noteQuestions(page);
  expect(await page.evaluate(() => window.KFNative?.confirmLanguage3000?.("en"))).toBe(true);
  expect(await second.close()).toBe(0);
  expect(asked).toEqual(["May the program end?"]);
});

async function noteQuestions(page: Page): Promise<string[]> {
  const questions: string[] = [];
  page.on("console", (message) => questions.push(message.text()));
  await page.evaluate(() => {
    window.addEventListener("kf-window-close", () => console.log("May the program end?"));
  });
  return questions;
}
