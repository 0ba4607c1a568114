/**
 * Takes the pictures of the manuals from the built program, in every language: `npx tsx tools/manuals/take-pictures.ts`,
 * with names behind it only those. The build only reads them, so that it stays quick.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { buildProgram } from "../../e2e/build-program";
import { askMusic, makeMusic, type Song } from "../../e2e/music";
import { click, startProgram } from "../../e2e/program";
import { createProgramFolder } from "../../e2e/program-folder";
import { recordInstallerLanguage3000 } from "../../host/data/language";
import { LANGUAGES } from "../../shared/languages";
import { repository } from "../build";

const ALBUMS = 4;
const SONGS_OF_EACH = 5;
const SIZE = { width: 1040, height: 700 };

const field = (page: Page, id: number) => page.locator(`[data-field-id1988="${id}"]:visible`).first();

/** The way to what each picture shows: the whole page, or the part that is given back. */
const VIEWS: Record<string, (page: Page) => Promise<Locator | undefined>> = {
  async search(page) {
    await openPage(page, "menu-collection", "collection");
    // The shortest manual has it too.
    await page.setViewportSize({ ...SIZE, height: 400 });
    await page.locator(".result-card").first().waitFor();
    return undefined;
  },
  async entry(page) {
    await openPage(page, "menu-collection", "collection");
    await field(page, 3035).click();
    await field(page, 3116).click();
    return page.getByRole("dialog").last();
  },
  async overview(page) {
    await openPage(page, "menu-collection", "media-overview");
    await field(page, 3426).fill("Sju bruer");
    await field(page, 3426).press("Enter");
    await page.locator('.work[data-work*="sju bruer"] .work-open').click();
    return undefined;
  },
  async player(page) {
    await page.setViewportSize({ width: 1200, height: 760 });
    await goHome(page);
    await page.locator(".entry-choice button").first().click();
    await page.locator(".music-row button").first().click();
    // Until something moves
    await page.getByText("0:02", { exact: true }).first().waitFor();
    return undefined;
  },
};

const chosen = process.argv.slice(2);
await buildProgram();
using folder = createProgramFolder();
recordInstallerLanguage3000(folder.path, "de");
const music = join(folder.path, "Musik");
makeMusic(music, await sampleSongs());
await using program = startProgram(folder);
const page = await program.page();
await page.setViewportSize(SIZE);
program.answer({ canceled: false, filePaths: [music] });
await askMusic(page, { action: "selectRoot", role: "primary" });
await askMusic(page, { action: "scan" });
await openPage(page, "menu-collection", "collection");
await click(page, "Ja, Demodaten laden");
await page.locator(".result-card").first().waitFor();
await openPage(page, "settings", "appearance");
await page.locator('[data-field-id1988="3670"][data-field-key1988="soft"]').click();

for (const language of LANGUAGES) {
  await openPage(page, "settings", "appearance");
  await field(page, 3072).selectOption(language);
  for (const [name, show] of Object.entries(VIEWS)) {
    if (chosen.length > 0 && !chosen.includes(name)) continue;
    await page.setViewportSize(SIZE);
    const part = (await show(page)) ?? page;
    await page.mouse.move(0, 0);
    await nameMusicFolder(page);
    // Covers and fonts settle.
    await page.waitForTimeout(500);
    const picture = sharp(await part.screenshot()).jpeg({ quality: 80, mozjpeg: true });
    await writeFile(join(repository, "assets/manuals", language, `${name}.jpg`), await picture.toBuffer());
    await page.keyboard.press("Escape");
    await page.keyboard.press("Escape");
  }
}
await program.close();

/** Some albums of the sample media as files, so that shelf and files have something in common. */
async function sampleSongs(): Promise<Song[]> {
  const media: { artist: string; title: string; tracks?: { title: string }[] }[] = JSON.parse(
    await readFile(join(repository, "web/data/demo-examples.json"), "utf8"),
  );
  return media
    .slice(0, ALBUMS)
    .flatMap(({ artist, title: album, tracks = [] }) =>
      tracks
        .slice(0, SONGS_OF_EACH)
        .map(({ title }, index) => ({ title, artist, album, track: index + 1, seconds: 150 + 17 * index })),
    );
}

/** Readers know a folder of Windows, not the one that the pictures are taken with. */
async function nameMusicFolder(page: Page): Promise<void> {
  await page.evaluate((folder) => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const { currentNode: text } = texts;
      if (text.nodeValue?.includes(folder)) text.nodeValue = text.nodeValue.replace(folder, "D:\\Musik");
    }
  }, music);
}

async function goHome(page: Page): Promise<void> {
  while ((await page.locator("[data-app-page]").getAttribute("data-app-page")) !== "home") {
    await page.evaluate(() => window.dispatchEvent(new Event("kf-back", { cancelable: true })));
    await page.waitForTimeout(50);
  }
}

async function openPage(page: Page, ...targets: string[]): Promise<void> {
  await goHome(page);
  await page.locator(".entry-choice button").nth(1).click();
  for (const target of targets) await page.locator(`[data-menu-target="${target}"]`).click();
}
