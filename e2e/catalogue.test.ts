import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { createTranslateText, translateKey } from "../texts/translate";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

interface Medium {
  kind: string;
  artist: string;
  title: string;
  song: string;
}

const media: Medium[] = [
  { kind: "CD", artist: "Amália Rodrigues", title: "Busto", song: "Estranha forma de vida" },
  { kind: "Schallplatte", artist: "Trio Abendlicht", title: "Kreise", song: "Regen am Kanal" },
  { kind: "MC", artist: "Νάνα Μούσχουρη", title: "Τα τραγούδια", song: "Χάρτινο το φεγγαράκι" },
  { kind: "TB", artist: "Майя Кристалинская", title: "Нежность", song: "Опустела без тебя" },
  { kind: "MD", artist: "Odile Vauclair", title: "Le quai", song: "Les absents" },
];

/** What the person reads: German texts and keys of the music texts, in the language that they choose. */
const read = createTranslateText(() => "pt");
const readKey = (key: string) => translateKey("pt", key);

test("a person enters media, finds, changes and deletes them, and has all of them after each restart", async () => {
  using folder = createProgramFolder();
  const backup = join(folder.path, "backup.json");
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await page.getByRole("button", { name: "Português" }).click();
    await page.locator("button.primary").click();
    await openMenu(page);
    for (const [index, medium] of media.entries()) {
      await type(page, medium, String(index + 1));
      await click(page, "Speichern");
    }
    await begin(page, "VC", "Ferien");
    await click(page, "Clip hinzufügen");
    await page.keyboard.type("Am Strand");
    program.tell({ type: "close-window" });
    await click(page, "Speichern und beenden");
    await begin(page, "Buch", "Das Kanalbuch");
    await click(page, "Speichern und schließen");

    await click(page, "Sammlung durchsuchen");
    await expect.poll(() => found(page)).toHaveLength(7);
    await songField(page).fill("am stra");
    await expect.poll(() => found(page)).toEqual(["Am Strand"]);
    await songField(page).fill("forma de");
    await expect.poll(() => found(page)).toEqual(["Estranha forma de vida"]);

    await click(page, "Details");
    await click(page, "Bearbeiten");
    await page.locator("[data-field=title]").fill("Busto e fado");
    await click(page, "Speichern");
    await page.getByText("Busto e fado").waitFor();

    await songField(page).fill("Les abs");
    await expect.poll(() => found(page)).toEqual(["Les absents"]);
    await click(page, "Details");
    await click(page, "Eintrag löschen");
    await click(page, "Weiter zur zweiten Bestätigung");
    await click(page, "Jetzt endgültig löschen");
    await expect.poll(() => found(page)).toEqual([]);

    await click(page, "Medium hinzufügen");
    await page.locator("[data-field=artist]").fill("Halvard Sund");
    program.tell({ type: "close-window" });
    await click(page, "Beenden abbrechen");
    expect(await page.locator("[data-field=artist]").inputValue()).toBe("Halvard Sund");
    program.tell({ type: "close-window" });
    await click(page, "Ohne Speichern beenden");
    expect(await program.ended).toBe(0);
  }
  const kept = ["Busto e fado", "Kreise", "Τα τραγούδια", "Нежность", "Ferien", "Das Kanalbuch"];
  {
    await using program = startProgram(folder);
    const page = await program.page();
    await openMenu(page);
    await click(page, "Sammlung durchsuchen");
    await expect.poll(() => found(page)).toEqual(kept.toSorted());
    await type(page, { kind: "CD", artist: "Halvard Sund", title: "Norrlys", song: "Havet" }, "9");
    program.tell({ type: "close-window" });
    program.answer({ canceled: false, filePath: backup });
    await click(page, "Sichern und beenden");
    expect(await program.ended).toBe(0);
  }
  const { albums } = JSON.parse(readFileSync(backup, "utf8"));
  expect(albums).toHaveLength(kept.length + 1);

  await using program = startProgram(folder);
  const page = await program.page();
  await openMenu(page);
  await click(page, "Sammlung durchsuchen");
  await expect.poll(() => found(page)).toEqual([...kept, "Norrlys"].toSorted());
});

async function click(page: Page, german: string): Promise<void> {
  await page.getByRole("button", { name: read(german), exact: true }).click();
}

async function openMenu(page: Page): Promise<void> {
  for (const key of ["backToStart", "startManagement", "adminCollection"]) {
    await page
      .getByRole("button", { name: readKey(key), exact: true })
      .first()
      .click();
  }
}

/** The strong line of each result: the medium's title, or the song that was looked for. */
async function found(page: Page): Promise<string[]> {
  return (await page.locator(".result-text > strong").allTextContents()).sort();
}

function songField(page: Page): Locator {
  return page.getByRole("textbox", { name: read("Liedtitel"), exact: true });
}

async function begin(page: Page, kind: string, title: string): Promise<void> {
  await click(page, "Medium hinzufügen");
  await page.locator("[data-field=kind]").selectOption(kind);
  await page.locator("[data-field=title]").fill(title);
}

/** Everything up to the button that saves. */
async function type(page: Page, medium: Medium, position: string): Promise<void> {
  await begin(page, medium.kind, medium.title);
  await page.locator("[data-field=artist]").fill(medium.artist);
  await click(page, "Standort");
  await page.locator("[data-field=shelf]").fill("A");
  await page.locator("[data-field=position]").fill(position);
  await click(page, "Liedliste");
  await click(page, "Lied hinzufügen");
  await page.keyboard.type(medium.song);
  await click(page, "Weitere Liedangaben");
  await page.getByRole("textbox", { name: read("Werk / Gruppe") }).fill("Live");
}
