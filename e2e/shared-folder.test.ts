import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { startShareServer } from "../music/share/testing/share-server";
import { makeMusic } from "./music";
import { shownTitle } from "./player-page";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

const openManagement = (page: Page) => click(page, "Zur Startauswahl", "Verwaltung", "Musikverwaltung");

/** Plays a title until it has moved on. */
async function hear(page: Page, title: string): Promise<void> {
  await page.locator(".music-row:visible", { hasText: title }).locator('[data-field-id1988="3592"]').click();
  await expect.poll(() => shownTitle(page).textContent()).toBe(title);
  const position = page.locator("[data-field-id1988='3615']");
  await expect.poll(async () => Number(await position.inputValue())).toBeGreaterThan(1);
}

test("a shared folder's music plays, after a restart too, and without the folder what was heard before", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Geteilt");
  makeMusic(
    music,
    ["Abendrot", "Bergsee"].map((title) => ({ title, artist: "Mira Tal", seconds: 60 })),
  );
  const server = await startShareServer();
  for (const file of readdirSync(music)) {
    server.files.set(`Pop/${file}`, { bytes: readFileSync(join(music, file)) });
  }
  vi.stubEnv("KLANGFACH_SERVICES", server.address);
  vi.stubEnv("KLANGFACH_ACCOUNT", "Mira");
  onTestFinished(() => void vi.unstubAllEnvs());
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Deutsch");
    await page.locator("button.primary").click();
    await openManagement(page);
    await click(page, "Freigabelink");
    await page.locator("[name=onedrive-share]").fill(server.link);
    await page.keyboard.press("Enter");
    await page.getByText("Verbindung geprüft.").waitFor();
    await click(page, "Geprüfte Verbindung speichern");
    await page.getByText("Gespeichert. Die Quelle ist sofort verfügbar.").waitFor();
    await click(page, "Zur Startauswahl", "Player");
    await hear(page, "Abendrot");
    expect(await page.content()).not.toContain(server.link);
    expect(program.errors()).not.toContain(server.link);
    await program.close();
  }
  {
    await using program = startProgram(folder);
    await hear(await program.page(), "Abendrot");
    await program.close();
  }
  await server[Symbol.asyncDispose]();
  await using program = startProgram(folder);
  await hear(await program.page(), "Abendrot");
});
