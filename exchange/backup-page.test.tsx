import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { MediaKind } from "../records/kinds";
import type { MediaRecord } from "../records/record";
import { medium } from "../records/testing/media";
import { joinText } from "../shared/long-text";
import { waitUntil } from "../shared/testing/wait";
import { settled } from "../ui/shell/base/storage";
import { RootDialogs } from "../ui/shell/frame/dialogs";
import { RootContext } from "../ui/shell/root/context";
import { startTestRoot, type TestRoot } from "../ui/shell/root/testing/start-root";
import { createPageStore, type PageStore } from "../ui/shell/store/page-store";
import { createStateDatabase } from "../ui/shell/store/state-database";
import "../ui/shell/base/theme/theme.css";
import { buildBackup, writeBackupText } from "../ui/shell/store/build-backup";
import { BackupPage } from "./backup-page";

const name = "backup-page-test";
const sample = medium("kf-demo-v1-001", { demoDataset: "klangfach-public-demo", demoVersion: 1, shelf: "2" });
const media = [
  medium("1", { title: "Kreise" }),
  medium("2", { kind: "VC" }),
  medium("3", { kind: "MC" }),
  sample,
];

let store: PageStore;
let program: TestRoot;
let page: HTMLElement;
let view: ReactRoot;
/** What the next chosen file holds, or why nobody can read it. */
let chosen: string | Error;

function openStore(): PageStore {
  return createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
}

beforeEach(async () => {
  store = openStore();
  await store.saveCollection(media, { catalog: [], restoreCatalog: true });
  async function pickFileContent() {
    if (chosen instanceof Error) throw chosen;
    return { name: "", content: chosen };
  }
  program = await startTestRoot({ store, pickFileContent });
  program.services.buildBackupText.mockImplementation(async (...content) =>
    writeBackupText(await buildBackup(store, ...content)),
  );
  page = document.body.appendChild(document.createElement("div"));
  view = createRoot(page);
  openPage();
});
afterEach(async () => {
  flushSync(() => view.unmount());
  page.remove();
  program.stop();
  await settled(indexedDB.deleteDatabase(name));
});

function openPage(): void {
  flushSync(() =>
    view.render(
      <RootContext value={program.root}>
        <BackupPage />
        <RootDialogs />
      </RootContext>,
    ),
  );
}

/** Presses a button and waits until the program has done what it says. */
async function press(text: string): Promise<void> {
  const buttons = [...page.querySelectorAll("button")];
  buttons.find((button) => button.textContent?.trim() === text)?.click();
  await waitUntil(() => !program.root.state.get().busy);
  flushSync(() => {});
}

async function choose(kind: string): Promise<void> {
  page.querySelector<HTMLElement>(`[role=dialog] [data-field-key1988="${kind}"] input`)?.click();
  await waitUntil(() => !program.root.state.get().busy);
  flushSync(() => {});
}

/** The text of the backup that was saved last. */
function savedText(): string {
  return joinText(program.services.exportTextFile.mock.lastCall?.[1] ?? "");
}

async function saveBackup(kinds?: MediaKind[]): Promise<string> {
  await program.root.writeAutomaticBackup(kinds);
  return savedText();
}

async function change(items: MediaRecord[]): Promise<void> {
  await program.root.saveCollectionItems(items);
}

const dialog = () => page.querySelector("[role=dialog]")?.textContent ?? "";
const stored = () => openStore().loadCollection();

test("a saved collection comes back whole, after two taps and another backup", async () => {
  program.root.savePreference("theme", "soft");
  await press("JSON-Sicherung");
  expect(program.root.state.get()).toMatchObject({
    noticeText: "Sicherung erstellt",
    backupStatus: { dirty: false },
  });
  chosen = `\ufeff${savedText()}`;
  const changed = [medium("1", { title: "Anders" }), medium("5")];
  await change(changed);
  program.root.savePreference("theme", "black");

  await press("Sicherung einlesen");
  expect(dialog()).toContain(
    "Vollsicherung · CD, LP, VC, MC, TB, MD, Bücher / Comics4 Einträge aus der Sicherung",
  );
  expect(dialog()).toContain("Hinzufügen3Bearbeiten1Löschen1");
  await press("Weiter zur zweiten Bestätigung");
  expect(await stored()).toEqual(changed);
  await press("Jetzt sichern und ersetzen");
  expect(await stored()).toEqual(media);
  expect(program.root.state.get()).toMatchObject({ items: media, confirmation: undefined, errorText: "" });
  expect(document.documentElement.dataset.theme).toBe("soft");
  expect(JSON.parse(savedText()).albums).toEqual(changed);

  // The program goes on with what it restored.
  await change([...media, medium("6")]);
  expect(await stored()).toHaveLength(5);
});

test("what another page has backed up counts as saved", async () => {
  const isSaved = () => page.textContent?.includes("Alle Bestandsänderungen gesichert") ?? false;
  await change([medium("5")]);
  expect(isSaved()).toBe(false);
  flushSync(() => view.render(null));
  await store.markBackedUp((await store.readCollectionRevision()).revision);
  openPage();
  await waitUntil(isSaved);
});

test("restored preferences survive a computer that fails before they are on the disk, and later changes stay", async () => {
  program.root.savePreference("theme", "soft");
  chosen = await saveBackup();
  program.root.savePreference("theme", "black");
  const onDisk = { ...localStorage };
  for (const text of ["Sicherung einlesen", "Weiter zur zweiten Bestätigung", "Jetzt sichern und ersetzen"]) {
    await press(text);
  }

  async function startWith(stored: Record<string, string>): Promise<string> {
    program.stop();
    Object.assign(localStorage, stored);
    program = await startTestRoot({ store });
    await program.root.completeRestore();
    return program.root.state.get().preferences.theme;
  }
  expect(await startWith(onDisk)).toBe("soft");
  program.root.savePreference("theme", "blue");
  expect(await startWith({ ...localStorage })).toBe("blue");
});

test("the kinds to back up are named as in the search, in the chosen language", async () => {
  program.root.savePreference("lang", "el");
  // Here nothing else draws the page again.
  page.querySelector<HTMLElement>("fieldset [data-field-key1988=MC] input")?.click();
  const kinds = () => [...page.querySelectorAll("fieldset label")].map(({ textContent }) => textContent);
  await expect.poll(kinds).toEqual(["ΟΛΑ", "CD", "LP", "VC", "MC", "TB", "MD", "Βιβλία / κόμικ"]);
});

test("a partial backup replaces its kinds or fewer, and no preferences", async () => {
  chosen = await saveBackup(["CD", "MC"]);
  expect(program.root.state.get().backupStatus?.dirty).toBe(true);
  const now = [medium("2", { kind: "VC", title: "Ferien" }), medium("4", { kind: "MC" })];
  await change(now);
  program.root.savePreference("theme", "black");

  await press("Sicherung einlesen");
  expect(dialog()).toContain(
    "Teilsicherung · CD, MC3 Einträge aus der SicherungHinzufügen3Bearbeiten0Löschen1",
  );
  await choose("MC");
  expect(dialog()).toContain("Teilsicherung · CD2 Einträge aus der SicherungHinzufügen2Bearbeiten0Löschen0");
  await press("Weiter zur zweiten Bestätigung");
  await press("Jetzt sichern und ersetzen");
  expect(await stored()).toEqual([...now, media[0], sample]);
  expect(document.documentElement.dataset.theme).toBe("black");
});

test("a medium that became another kind bars the way of its former kind only, and is named", async () => {
  const [cd, film, tape] = media as [MediaRecord, MediaRecord, MediaRecord];
  const now = [{ ...cd, kind: "Schallplatte" } as const, film];
  const [both, alone] = [await saveBackup(["CD", "MC"]), await saveBackup(["CD"])];
  await change(now);

  chosen = alone;
  await press("Sicherung einlesen");
  expect(program.root.state.get().errorText).toBe(
    "Eine interne Kennung gehört zu einer nicht ausgewählten Medienart.\nKreise: CD → LP\nWähle eine andere Sicherung. Deine Sammlung ist unverändert.",
  );
  chosen = both;
  await press("Sicherung einlesen");
  expect(dialog()).toMatch(/CD: nicht wiederherstellbar, solange .*\nKreise: CD → LP/);
  expect(dialog()).toContain("Teilsicherung · MC1 Einträge aus der Sicherung");
  await press("Weiter zur zweiten Bestätigung");
  await press("Jetzt sichern und ersetzen");
  expect(await stored()).toEqual([...now, tape]);
});

test("a collection that outgrows a backup file learns of the other ways, before and when it does", async () => {
  const ways = "und mit „Klangfach-Daten sichern“ alles zusammen";
  const withPhotos = (megabytes: number) => {
    const cover = `data:image/png;base64,${"A".repeat(megabytes * 100_000)}`;
    return Array.from({ length: 10 }, (_, index) => medium(`${index}`, { cover }));
  };
  expect(page.textContent).not.toContain(ways);
  program.root.state.set({ items: withPhotos(250) });
  await waitUntil(() => page.textContent?.includes(`passt bald nicht mehr`) ?? false);
  program.root.state.set({ items: withPhotos(270) });
  await waitUntil(() => page.textContent?.includes("ist zu groß für eine einzige Sicherungsdatei") ?? false);
  expect(page.textContent).toContain(ways);

  program.services.buildBackupText.mockRejectedValueOnce(new Error("Textdatei ist größer als 256 MiB"));
  await press("JSON-Sicherung");
  const [what, how] = program.root.state.get().errorText.split("\n");
  expect([what, how]).toEqual(["Textdatei ist größer als 256 MiB", expect.stringContaining(ways)]);
});

test("a closed save dialog changes nothing and says nothing", async () => {
  chosen = await saveBackup();
  const items = [medium("5")];
  await change(items);
  const before = await openStore().readCollectionRevision();
  program.services.exportTextFile.mockRejectedValue(new Error("aborted"));
  for (const [start, ...taps] of [
    ["Sicherung einlesen", "Jetzt sichern und ersetzen"],
    ["Zur leeren Rohversion", "Jetzt sichern und leeren"],
  ] as const) {
    await press(start);
    await press("Weiter zur zweiten Bestätigung");
    for (const tap of taps) await press(tap);
    expect(program.root.state.get()).toMatchObject({ confirmation: { stage: 2 }, errorText: "", items });
    expect([await stored(), await openStore().readCollectionRevision()]).toEqual([items, before]);
    expect(await openStore().listSafetyCopies()).toEqual([]);
    await press("Abbrechen");
  }
});

test("what isn't a whole backup opens nothing", async () => {
  const text = await saveBackup();
  const backup = JSON.parse(text);
  const cases = [
    [text.slice(0, -100), "Keine gültige Klangfach-Sicherung."],
    ["", "Keine gültige Klangfach-Sicherung."],
    [JSON.stringify({ ...backup, selection: true }), "Ein Teilexport ist keine Vollsicherung"],
    [JSON.stringify({ ...backup, albums: [...media, { ...media[0], artist: "" }] }), "Interpret fehlt"],
    [JSON.stringify({ ...backup, albums: [media[0], media[0]] }), "Doppelte interne Kennung"],
    ['{"format":"KlangfachExcelRestore"}', "Ungültige persönliche Reparaturdatei"],
    [new Error("Datei nicht gelesen"), "Datei nicht gelesen"],
  ] as const;
  for (const [content, message] of cases) {
    chosen = content;
    await press("Sicherung einlesen");
    const errorText = `${message}\nWähle eine andere Sicherung. Deine Sammlung ist unverändert.`;
    expect(program.root.state.get()).toMatchObject({ errorText, confirmation: undefined });
  }
  expect(await stored()).toEqual(media);
});

test("of two restores that are confirmed at once, one counts and the other says why not", async () => {
  chosen = await saveBackup();
  await change([medium("5")]);
  await press("Sicherung einlesen");
  await press("Weiter zur zweiten Bestätigung");
  const preview = program.root.state.get().confirmation;
  const other = await startTestRoot({ store: openStore() });
  const restore = preview?.type === "restore" ? preview.restore : undefined;
  if (restore) await other.root.restoreBackup(restore);

  await press("Jetzt sichern und ersetzen");
  expect(dialog()).toContain("Daten haben sich geändert. Bitte Vorschau neu laden.");
  expect(await stored()).toEqual(media);
  expect(await store.listSafetyCopies()).toHaveLength(1);
  other.stop();
});

test("a backup that holds only some preferences leaves the others", async () => {
  const backup = JSON.parse(await saveBackup());
  program.root.savePreference("theme", "soft");
  chosen = JSON.stringify({ ...backup, preferences: { pause: 500 } });
  await press("Sicherung einlesen");
  await press("Weiter zur zweiten Bestätigung");
  await press("Jetzt sichern und ersetzen");
  expect(program.root.state.get().preferences).toMatchObject({ theme: "soft", pause: 500 });
});

test("the sample media go without the user's own, and an emptied collection stays empty", async () => {
  await press("Demodaten löschen");
  expect(dialog()).toContain("1 Testmedien im Bestand");
  await press("Weiter zur zweiten Bestätigung");
  await press("Jetzt sichern und Demodaten löschen");
  expect(await stored()).toEqual(media.slice(0, 3));
  expect(JSON.parse(savedText()).albums).toEqual(media);

  await press("Zur leeren Rohversion");
  await press("Weiter zur zweiten Bestätigung");
  await press("Jetzt sichern und leeren");
  expect([await stored(), await store.readPageStoreKey("catalogEnabled")]).toEqual([[], false]);
  program.root.navigateTo("collection");
  expect(program.root.state.get()).toMatchObject({
    demoOfferShown: false,
    noticeText: "Bestand aktualisiert",
  });

  // What was emptied can be saved and restored as well.
  chosen = await saveBackup();
  await press("Sicherung einlesen");
  expect(dialog()).toContain("0 Einträge aus der Sicherung");
});
