import { flushSync } from "react-dom";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writeWorkbook } from "../../../documents/sheets/write-workbook";
import { medium } from "../../../records/testing/media";
import { bytesToBase64 } from "../../../shared/base64";
import { joinText } from "../../../shared/long-text";
import { waitUntil } from "../../../shared/testing/wait";
import { createFileOpener } from "../../shell/base/import-file";
import { settled } from "../../shell/base/storage";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import { buildBackup, writeBackupText } from "../../shell/store/build-backup";
import { createPageStore } from "../../shell/store/page-store";
import { createStateDatabase } from "../../shell/store/state-database";
import { ImportPage } from "./import-page";

const name = "import-page-test";
const media = [medium("1", { title: "Kreise", shelf: "1", position: "1" })];
let program: TestRoot;
let clear: () => void;
/** What the next chosen file holds, or how it fares. */
let chosen: string | Uint8Array | Promise<never>;

beforeEach(async () => {
  const store = createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
  await store.saveCollection(media, { catalog: [], restoreCatalog: true });
  program = await startTestRoot({
    store,
    async pickFileContent() {
      const file = await chosen;
      return typeof file === "string"
        ? { name: file.startsWith("{") ? "liste.json" : "liste.csv", content: file }
        : { name: "liste.xlsx", content: "", base64: bytesToBase64(file) };
    },
    openImportFile: createFileOpener(
      () =>
        new Worker(new URL("../../shell/base/import-worker.ts", import.meta.url), {
          type: "module",
        }),
    ),
  });
  program.root.state.set({ page: "import1010" });
  clear = drawWithRoot(program.root, <ImportPage />);
});
afterEach(async () => {
  program.root.imports.closePreview();
  clear();
  program.stop();
  await settled(indexedDB.deleteDatabase(name));
});

const byId = <Shown extends HTMLElement>(id: string, place = 0) =>
  document.querySelectorAll<Shown>(`[data-field-id1988="${id}"]`)[place];
const text = (selector: string) => document.querySelector(selector)?.textContent ?? "";
const button = (label: string) =>
  [...document.querySelectorAll("button")].find(({ textContent }) => textContent?.trim() === label);

async function pick(content: typeof chosen): Promise<void> {
  chosen = content;
  button("Importdatei auswählen")?.click();
  await waitUntil(() => !program.root.state.get().busy);
  flushSync(() => {});
}

function choose(element: HTMLElement | undefined, value: string): void {
  const prototype = element instanceof HTMLSelectElement ? HTMLSelectElement : HTMLInputElement;
  Object.getOwnPropertyDescriptor(prototype.prototype, "value")?.set?.call(element, value);
  element?.dispatchEvent(
    new Event(element instanceof HTMLSelectElement ? "change" : "input", { bubbles: true }),
  );
}

test("columns are mapped by hand, and the first reading comes back", async () => {
  await pick("Wer;Was;Titel\nBo;CD;Neu\nCy;MC;Alt");
  await waitUntil(() => text(".import-totals").includes("Offen: 2"));
  expect(text(".import-card h4")).toBe("1. CD · — · Neu");
  choose(byId("3372", 1), "0");
  button("Vorschau erstellen")?.click();
  // What is decided before the new reading shows would be lost with it.
  expect(program.root.state.get().busy).toBe(true);
  await waitUntil(() => text(".import-card h4") === "1. CD · Bo · Neu");
  button("Originale Dateivorschau")?.click();
  await waitUntil(() => text(".import-card h4") === "1. CD · — · Neu");
});

test("a list without a column for the kind gets one for all, and says what stays behind", async () => {
  await pick("Titre;auteur;Prix;Vide;\nAm Ufer;Cy Berg;3;;x\nLeer;Bo;4;;");
  // A column without anything in it is no loss, one without a title may be.
  await waitUntil(() => text(".import-column-names") === "Nicht übernommen: Prix · (5)");
  choose(byId("3372"), "Buch");
  button("Vorschau erstellen")?.click();
  await waitUntil(() => text(".import-card h4") === "1. Bücher / Comics · Cy Berg · Am Ufer");
  choose(byId("3384"), "add");
  await waitUntil(() => text(".import-totals").includes("Neu: 1"));
});

test("of a workbook only the kind of one sheet is asked for, and the others stay", async () => {
  const head = ["Interpret", "Titel"];
  const sheets = [
    { name: "CDs", rows: [head, ["Bo", "Leer"]] },
    { name: "Kassetten", rows: [head, ["Cy", "Kreise"]] },
  ];
  await pick(await writeWorkbook(sheets));
  const titles = () =>
    [...document.querySelectorAll(".import-card h4")].map(({ textContent }) => textContent);
  await waitUntil(() => text(".import-totals").includes("Offen: 2"));
  expect(byId<HTMLSelectElement>("3375")?.selectedOptions[0]?.textContent).toBe("Kassetten · 1");
  choose(byId("3372"), "MC");
  button("Vorschau erstellen")?.click();
  await waitUntil(() => titles().join() === "1. CD · Bo · Leer,2. MC · Cy · Kreise");
  choose(byId("3375"), "0");
  button("Vorschau erstellen")?.click();
  await waitUntil(() => titles().join() === "1. CD · Bo · Leer");
});

test("a hint names a choice by the word that stands there, in each language", async () => {
  program.root.savePreference("lang", "en");
  await pick("Titel;Autor\nAm Ufer;Cy Berg");
  await waitUntil(() => text(".import-columns + .quiet").includes("“Books / comics” for a list of books"));
  expect(byId("3372")?.textContent).toContain("Books / comics");
});

test("who is asked what a medium says whose lines differ chooses it, or types it", async () => {
  const lines = ["a;CD;Bo;Neu;leise;Eins;2;1;1", "a;CD;Bo;Alt;laut;Zwei;2;1;1"];
  const titles = "Kennung;Medium;Interpret;Albumtitel;Notizen;Liedtitel;Fach;Platz;KlangfachCSV1";
  await pick([titles, ...lines].join("\n"));
  await waitUntil(() => byId("3384") !== undefined);
  choose(byId("3384"), "add");
  await waitUntil(() => text(".import-issues").endsWith("Nicht in allen Zeilen gleich: Notizen"));
  const choiceOf = (words: string) =>
    [...document.querySelectorAll(".import-doubts label")]
      .find(({ textContent }) => textContent === words)
      ?.querySelector("input");
  const goOn = () =>
    byId("3384")?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  goOn();
  await waitUntil(() => document.activeElement === choiceOf("Neu"));
  choose(byId("3390", 1), "Neuer");
  goOn();
  await waitUntil(() => document.activeElement === choiceOf("leise"));
  choiceOf("laut")?.click();
  await waitUntil(() => text(".import-totals").includes("Neu: 1"));
  expect(choiceOf("laut")?.checked).toBe(true);
});

test("the medium to complete is chosen from a list of all, which is there only while somebody uses it", async () => {
  await pick("Interpret;Titel;Format\nBo;Kreis;CD");
  await waitUntil(() => byId("3384") !== undefined);
  choose(byId("3384"), "update");
  await waitUntil(() => byId("3386") !== undefined);
  const list = byId("3386") as HTMLSelectElement;
  const names = () => [...list.options].map(({ textContent }) => textContent);
  expect(names()).toEqual(["Bitte auswählen"]);
  list.focus();
  list.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  // It opens with this event, so nothing may be missing any more.
  await Promise.resolve();
  expect(names()).toEqual(["Bitte auswählen", "CD · Anna · Kreise · 1/1"]);
  choose(list, "1");
  await waitUntil(() => text(".import-totals").includes("Aktualisiert: 1"));
  expect([names().length, list.value]).toEqual([2, "1"]);
  byId("3384")?.focus();
  expect(list.value).toBe("1");
  choose(list, "");
  await waitUntil(() => text(".import-totals").includes("Offen: 1"));
  await waitUntil(() => names().length === 1);
  for (const [type, length] of [
    ["pointerover", 2],
    ["pointerout", 1],
  ] as const) {
    list.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    await waitUntil(() => names().length === length);
  }
});

test("the size of a record is asked for in words", async () => {
  const lines = ['1;"7"" Vinyl";Bo;Neu;Eins', '1;"12"" Vinyl";Bo;Neu;Zwei'];
  await pick(["Kennung;Medium;Interpret;Titel;Liedtitel", ...lines].join("\n"));
  await waitUntil(() => byId("3384") !== undefined);
  choose(byId("3384"), "add");
  await waitUntil(() => text(".import-doubts") !== "");
  expect(text(".import-issues")).toMatch(/gleich: Format.*gleich: Plattenformat/);
  expect(text(".import-doubts fieldset:last-child")).toBe("PlattenformatSingleMaxi-Single");
});

test("a taken place is said at once, and each change asks for the first press again", async () => {
  await pick("Interpret;Titel;Format;Fach;Platz\nBo;Neu;CD;01;1");
  await waitUntil(() => byId("3384") !== undefined);
  choose(byId("3384"), "add");
  await waitUntil(() => text(".import-card").includes("Fach und Mediennummer sind bereits belegt."));
  choose(byId("3390", 3), "2");
  await waitUntil(() => text(".import-totals").includes("Neu: 1"));
  button("Übernahme vorbereiten")?.click();
  await waitUntil(() => byId("3391") !== undefined);
  choose(byId("3390", 3), "3");
  await waitUntil(() => byId("3391") === undefined && !byId<HTMLButtonElement>("3393")?.disabled);

  // The way out leads through the preview.
  program.root.navigateTo("collection");
  expect(program.root.state.get()).toMatchObject({
    page: "import1010",
    errorText: "Bitte zuerst die Importvorschau übernehmen oder abbrechen.",
  });
  expect(program.root.restoreMayApply()).toBe(false);
  async function takeOver(): Promise<void> {
    button("Übernahme vorbereiten")?.click();
    await waitUntil(() => byId("3391") !== undefined);
    button("Schutzsicherung speichern und übernehmen")?.click();
  }
  // What changed meanwhile costs another press, and no decision.
  program.root.savePreference("theme", "white");
  await takeOver();
  await waitUntil(() => program.root.state.get().errorText.startsWith("Daten haben sich geändert."));
  expect(program.services.exportTextFile).not.toHaveBeenCalled();
  await waitUntil(() => !byId<HTMLButtonElement>("3393")?.disabled);
  await takeOver();
  await waitUntil(() => program.root.state.get().page === "collection");
  expect(program.root.state.get().items).toMatchObject([{ id: "1" }, { title: "Neu", position: "3" }]);
  expect(program.services.exportTextFile.mock.lastCall?.[0]).toMatch(
    /^DIZ-Pro-3\.0\.0-Schutzsicherung-vor-Import-[\dT-]+Z\.json$/,
  );
});

test("a backup that is open as an import can come back whole, which an exported selection can't", async () => {
  const { root } = program;
  const selection = { format: "KlangfachSelection", schemaVersion: 2, selection: true, fullBackup: false };
  await pick(JSON.stringify({ ...selection, includesTracks: true, albums: media }));
  await waitUntil(() => text(".import-totals").includes("Offen: "));
  expect(button("Sicherung einlesen")).toBeUndefined();
  root.imports.closePreview();

  const backup = await writeBackupText(await buildBackup(root.store, media, root.state.get().preferences));
  await root.saveCollectionItems([]);
  await pick(joinText(backup));
  await waitUntil(() => button("Sicherung einlesen") !== undefined);
  button("Sicherung einlesen")?.click();
  await waitUntil(() => root.state.get().confirmation !== undefined);
  expect(root.state.get()).toMatchObject({
    confirmation: { type: "restore", restore: { parsed: { albums: media } } },
    errorText: "",
  });
});

test("a file that is none is refused in words, and opening one can be stopped", async () => {
  await pick('a\n"b');
  expect(program.root.state.get().errorText).toMatch(
    /^CSV-Anführungszeichen sind nicht geschlossen\nZeile 2\n.*„CSV UTF-8“/,
  );
  await pick("Interpret,Titel\nBo,Leer, aber laut");
  expect(program.root.state.get().errorText).toMatch(/Zeile 2\n.*wegen eines Kommas in einem Titel/);
  const unread = Promise.reject(new Error("Datei nicht gelesen"));
  unread.catch(() => {});
  await pick(unread);
  expect(program.root.state.get().errorText).toContain("CSV UTF-8");

  const stillOnItsWay = new Promise<never>(() => {});
  for (const file of [`Titel\n${"Neu\n".repeat(90_000)}`, stillOnItsWay]) {
    chosen = file;
    button("Importdatei auswählen")?.click();
    await waitUntil(() => button("Abbrechen") !== undefined);
    button("Abbrechen")?.click();
    await waitUntil(() => !program.root.state.get().busy);
    expect(program.root.imports.state.get().preview).toBeUndefined();
    expect(program.root.state.get().errorText).toBe("");
  }
});
