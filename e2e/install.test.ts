import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import { status } from "../install/setup/program-history3000";
import { restoreHistory3000 } from "../install/setup/restore-state";
import { runSetup, writePackage } from "../install/setup/testing/program-package";
import { acquireGuard } from "../install/update-guard";
import { programFolder } from "../tools/build";
import { linuxProgramTest } from "./linux-program-test";
import { click, startProgram } from "./program";
import { bulkyFolders, programFolderAt, testsFolder } from "./program-folder";

linuxProgramTest("a medium outlives an update of the program and the way back", async () => {
  const { installed, newer } = install();
  {
    await using program = startProgram(installed);
    const page = await program.page();
    await openCollection(page, "DIZ-3.0.70");
    await click(page, "Medium hinzufügen");
    await page.locator("[data-field=kind]").selectOption("Buch");
    await page.locator("[data-field=title]").fill("Kreise");
    await click(page, "Speichern und schließen");
    await find(page);
    expect(await program.close()).toBe(0);
  }

  expect(runSetup(newer, installed.path).failure).toBe("");
  await findAgain("DIZ-3.0.71");

  const { states } = await status(installed.path);
  const earlier = states.find(({ steps }) => steps === -1);
  await restoreHistory3000(installed.path, newer.base, earlier?.id ?? "", earlier?.manifestSHA256 ?? "");
  await findAgain("DIZ-3.0.70");

  async function findAgain(label: string): Promise<void> {
    await using program = startProgram(installed);
    const page = await program.page();
    await openCollection(page, label);
    await find(page);
  }
});

linuxProgramTest("a program whose update broke off mends itself, or opens and says who can", async () => {
  const { installed, newer } = install();
  const breakOff = () =>
    runSetup(newer, installed.path, {
      nodeWords: ["--require", resolve(import.meta.dirname, "../install/setup/testing/stop-at.cjs")],
      env: { STOP_BELOW: installed.path, STOP_HELD: join(installed.path, "Klangfach.exe") },
    });
  const openAs = async (label: string) => {
    await using program = startProgram(installed);
    await (await program.page()).getByText(label).first().waitFor();
    return program.dialogs.map(({ options }) => options.title);
  };

  breakOff();
  await using undoing = startProgram(installed);
  expect(await undoing.ended).toBe(0);
  expect(await openAs("DIZ-3.0.70")).toEqual([]);

  // Nobody knows any more what this file was like, so only a whole new program helps.
  breakOff();
  writeFileSync(
    installed.host("build-edition.json"),
    `${readFileSync(installed.host("build-edition.json"))} `,
  );
  expect(await openAs("DIZ-3.0.71")).toEqual(["Ein Update von Klangfach wurde unterbrochen"]);
  expect(runSetup(newer, installed.path).failure).toBe("");
  expect(await openAs("DIZ-3.0.71")).toEqual([]);

  // Who can't wait for an update only learns of it: the update waits for this program as well.
  const guard = acquireGuard(installed.data("Einstellungen"));
  await using early = startProgram(installed);
  expect(await early.ended).toBe(0);
  expect(early.dialogs).toMatchObject([
    { options: { message: expect.stringMatching("gerade aktualisiert") } },
  ]);
  guard.release();

  rmSync(installed.host("web/load-app.js"));
  await using broken = startProgram(installed);
  expect(await broken.ended).toBe(1);
  expect(broken.dialogs).toMatchObject([{ options: { content: expect.stringMatching("Setup") } }]);
});

/** The built program as an installed one, and the package of the next version. */
function install() {
  // Where Node finds the packages.
  const folder = mkdtempSync(join(testsFolder, "install-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));
  const files = builtProgram();
  const older = writePackage(join(folder, "older"), { versionCode: 70, files });
  const newer = writePackage(join(folder, "newer"), { versionCode: 71, files });
  const installed = programFolderAt(join(folder, "Programme", "Klangfach"));
  expect(runSetup(older, installed.path, { env: { DIZ_INSTALL_LANGUAGE3000: "1031" } }).failure).toBe("");
  return { installed, newer };
}

function builtProgram(): Record<string, Buffer> {
  const folder = join(programFolder, "resources/app");
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  const paths = files
    .map((entry) => join(entry.parentPath, entry.name).slice(programFolder.length + 1))
    .filter((path) => !bulkyFolders.some((folder) => path.startsWith(folder)));
  return Object.fromEntries(paths.map((path) => [path, readFileSync(join(programFolder, path))]));
}

async function openCollection(page: Page, label: string): Promise<void> {
  await page.getByText(label).first().waitFor();
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung");
}

async function find(page: Page): Promise<void> {
  await click(page, "Sammlung durchsuchen");
  await page.locator(".result-text > strong", { hasText: "Kreise" }).waitFor();
}
