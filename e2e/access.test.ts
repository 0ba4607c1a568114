import { join } from "node:path";
import { expect, test } from "vitest";
import { TRANSLATION_ORDER } from "../shared/languages";
import { type AppPageId, administrationMenus1500 } from "../ui/shell/root/navigation";
import { ACCESS_RULES, findAccessFaults } from "./access-faults";
import { makeMusic } from "./music";
import { field, findMusic } from "./player-page";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";
import { rootOf } from "./root";

const menus = Object.entries(administrationMenus1500);
const pages = new Set<string>([
  "home",
  "player",
  "export",
  "radio1980",
  ...menus.flatMap(([menu, { items }]) => [menu, ...items.map(({ target }) => target)]),
]);
// They open a dialog.
for (const target of ["add", "crest"]) pages.delete(target);

/** The numbers of buttons that open one, and where they stand. */
const DIALOGS = {
  player: [3554, 3576, 3938, 3601],
  music: [3548, 3911, 3591],
  collection: [3356, 3053],
};

test("each page can be read and used in a dark theme, a light one and a contrast theme of the system", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(music, [{ title: "Abendrot", artist: "Mira Tal", seconds: 8 }]);
  await using program = startProgram(folder);
  const page = await findMusic(program, music, 1);
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.locator(".music-row").hover();
  await field(page, 3505).click();
  await field(page, 3937).click();
  const root = await rootOf(page);
  await root.evaluate((root) => root.loadDemoData());
  const faults: string[] = [];
  for (const [theme, forcedColors, rules] of [
    ["blueviolet", "none", ACCESS_RULES],
    ["soft", "none", ["color-contrast"]],
    ["soft", "active", ["color-contrast"]],
  ] as const) {
    await page.emulateMedia({ forcedColors });
    await root.evaluate((root, theme) => root.savePreference("theme", theme), theme);
    const check = async (place: string) => {
      const found = await findAccessFaults(page, rules);
      faults.push(...found.map((fault) => `${place}, ${theme}, ${forcedColors}: ${fault}`));
    };
    for (const name of pages) {
      await root.evaluate((root, name) => root.navigateTo(name as AppPageId), name);
      await page.locator(`[data-app-page="${name}"]`).waitFor();
      await check(name);
      for (const button of DIALOGS[name as keyof typeof DIALOGS] ?? []) {
        await field(page, button).first().click();
        await page.getByRole("dialog").waitFor();
        await check(`${name}, dialog of ${button}`);
        await page.keyboard.press("Escape");
        await page.getByRole("dialog").waitFor({ state: "hidden" });
      }
    }
    await root.evaluate(({ openDetails, state }) => state.get().items.slice(0, 1).forEach(openDetails));
    await check("details");
    await field(page, 3116).click();
    await check("editor");
    await page.keyboard.press("Escape");
    await root.evaluate((root) => root.state.set({ details: undefined }));
  }
  // Whoever speaks to the program says what stands on a button. In German that was among all the rules.
  for (const language of TRANSLATION_ORDER) {
    await root.evaluate((root, language) => root.savePreference("lang", language), language);
    for (const name of pages) {
      await root.evaluate((root, name) => root.navigateTo(name as AppPageId), name);
      await page.locator(`[data-app-page="${name}"]`).waitFor();
      const found = await findAccessFaults(page, ["label-content-name-mismatch"]);
      faults.push(...found.map((fault) => `${name}, ${language}: ${fault}`));
    }
  }
  expect(faults).toEqual([]);
});
