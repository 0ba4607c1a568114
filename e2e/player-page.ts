/** The player page as tests of whole programs use it. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { askMusic } from "./music";
import type { Program } from "./program";

/** Lets the player page have the songs of a folder. */
export async function findMusic(program: Program, music: string, titles: number): Promise<Page> {
  const page = await program.page();
  await page.getByRole("button").last().click();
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
