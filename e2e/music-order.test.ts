import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, expect, test, vi } from "vitest";
import { readAcousticFingerprint1500 } from "../audio/fingerprint";
import { makeSound } from "../audio/testing/sounds";
import { hashFile } from "../host/files/hash-file";
import { createFingerprintCache } from "../music/duplicates/fingerprint-cache";
import { wave } from "../music/scan/testing/test-library";
import type { MusicGenre1500, MusicLocation1500 } from "../shared/music";
import { repository, writeHost } from "../tools/build";
import { askMusic, makeMusic } from "./music";
import { field, shownTitle } from "./player-page";
import { click, programPath, startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

const isWindows = process.env.KLANGFACH_TEST_WINDOWS !== undefined;

afterEach(() => void vi.unstubAllEnvs());

/** Music folders as a person chose them before. */
function chooseFolders(folder: ProgramFolder, primary: string, additional?: string): void {
  const [primaryRoot, additionalRoot] = [programPath(primary), additional && programPath(additional)];
  const roots = { primaryRoot, additionalRoot, fallbackRoot: null };
  const settings = { ...roots, approvedRoots: Object.values(roots).filter(Boolean), autoScan: false };
  mkdirSync(folder.data("Einstellungen"), { recursive: true });
  writeFileSync(folder.data("Einstellungen/music-device-1500.json"), JSON.stringify(settings));
}

/** Scans, and shows the player page with what was found. */
async function scanMusic(page: Page, titles: number): Promise<void> {
  await click(page, "Deutsch");
  await page.locator("button.primary").click();
  await page.locator(".music-page").waitFor();
  expect(await askMusic(page, { action: "scan" })).toMatchObject({ success: true });
  await page.getByText(`${titles} Treffer`).first().waitFor();
}

async function ask<Answer>(page: Page, request: object): Promise<Answer> {
  return ((await askMusic(page, request)) as { result: Answer }).result;
}

const openManagement = (page: Page) => click(page, "Zur Startauswahl", "Verwaltung", "Musikverwaltung");

test("two hundred titles get a genre at once and keep it after a restart", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  mkdirSync(music);
  for (let number = 1; number <= 210; number++)
    writeFileSync(join(music, `Lied ${number}.wav`), wave(number));
  chooseFolders(folder, music);
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await scanMusic(page, 210);
    await openManagement(page);
    await click(page, "Genres verwalten");
    await field(page, 3643).fill("Tanztee");
    await click(page, "Genre hinzufügen", "Speichern");
    await page.getByText("Gespeichert", { exact: true }).waitFor();
    // The first page of the list has two hundred titles.
    await field(page, 3579).check();
    await click(page, "Genre zuordnen");
    await page.getByLabel("Tanztee").check();
    await click(page, "Speichern");
    await page.getByText("Genre für 200 Titel gespeichert").waitFor();
  }
  await using program = startProgram(folder);
  const page = await program.page();
  await page.getByText("210 Treffer").first().waitFor();
  const { genres } = await ask<{ genres: MusicGenre1500[] }>(page, { action: "genres" });
  const wanted = genres.filter(({ name }) => name === "Tanztee").map(({ id }) => id);
  expect(await ask(page, { action: "query", genres: wanted, limit: 1 })).toMatchObject({ total: 200 });
});

test("a duplicate is found by its sound, and one copy goes to the bin while the music plays on", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  const synced = join(folder.path, "OneDrive/Klangfach");
  makeMusic(music, [{ title: "Bergsee", artist: "Die Laternen", seconds: 170 }]);
  mkdirSync(synced, { recursive: true });
  const tags = ["-metadata", "title=Abendrot", "-metadata", "artist=Mira Tal"];
  const copies = [join(music, "Abendrot.flac"), join(synced, "07 Abendrot.mp3")] as const;
  writeFileSync(copies[0], makeSound("a.flac", 30, ...tags));
  writeFileSync(copies[1], makeSound("a.mp3", 30, "-b:a", "192k", ...tags));
  chooseFolders(folder, music, synced);
  vi.stubEnv("OneDrive", programPath(join(folder.path, "OneDrive")));
  vi.stubEnv("XDG_DATA_HOME", programPath(join(folder.path, "Ablage")));
  // Under Wine the tool can't run, so there the files were listened to before.
  if (isWindows) for (const file of copies) await keepFingerprint(folder, file);
  await using program = startProgram(folder, isWindows ? undefined : await makeWindowsEntry(folder));
  const page = await program.page();
  await scanMusic(page, 3);
  await page.locator(".music-row", { hasText: "Bergsee" }).getByRole("button").first().click();
  await expect.poll(() => shownTitle(page).textContent()).toBe("Bergsee");
  const position = async () => Number(await field(page, 3615).inputValue());
  await expect.poll(position).toBeGreaterThan(0);
  const before = await position();

  await openManagement(page);
  await click(page, "Musikquellen", "Dateien vollständig prüfen");
  await page.getByText("2 Treffer").first().waitFor();
  await page.getByText("1 Dublette am Klang erkannt").waitFor();
  await page.locator(".music-row", { hasText: "Abendrot" }).locator(".row-main").click({ button: "right" });
  const files = page.getByRole("dialog");
  await files.getByText("07 Abendrot.mp3").first().waitFor();
  const recycle = files.getByRole("button", { name: "In den OneDrive-Papierkorb" });
  await recycle.click();
  await recycle.last().click();
  await files.getByText("Datei im OneDrive-Papierkorb").waitFor();
  expect(copies.map((file) => existsSync(file))).toEqual([true, false]);
  expect(readdirSync(join(folder.path, "Ablage/Trash/files"))).toEqual(["07 Abendrot.mp3"]);
  await click(page, "Schließen", "Zur Startauswahl", "Player");
  expect(await shownTitle(page).textContent()).toBe("Bergsee");
  await expect.poll(position).toBeGreaterThan(before + 1);
});

/** Only a Windows program moves files to the bin: an entry for one that takes this system for Windows. */
async function makeWindowsEntry(folder: ProgramFolder): Promise<string> {
  await writeHost({ entryPoints: { "main-windows": "e2e/main-windows.ts" }, outdir: folder.host() });
  return "main-windows.js";
}

/** Keeps what a file sounds like where the program looks for it. */
async function keepFingerprint(folder: ProgramFolder, file: string): Promise<void> {
  const toolPath = join(repository, "tools/fpcalc.sh");
  const location = { sha256: (await hashFile(file))?.sha256 } as MusicLocation1500;
  const fingerprint = await readAcousticFingerprint1500(file, { toolPath });
  await createFingerprintCache(folder.data()).storeAcoustic(location, fingerprint);
}
