import {
  linkSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import files from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { DesktopDialog, DesktopWindow } from "../desktop/desktop";
import { createFileDialogs, type FileDialogs } from "./file-dialogs";

type Shown = Electron.OpenDialogOptions | Electron.SaveDialogOptions;
/** The path that the user picks, or nothing to cancel. */
type Answer = string | undefined | Promise<string | undefined>;

let folder: string;
let shown: Shown[];
let events: [name: string, detail: unknown][];
let answers: Answer[];
let dialogs: FileDialogs;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "dialogs-"));
  shown = [];
  events = [];
  answers = [];
  const mainWindow = {} as DesktopWindow;

  async function show(parent: DesktopWindow, options: Shown): Promise<string | undefined> {
    expect(parent).toBe(mainWindow);
    shown.push(options);
    if (answers.length === 0) throw new Error("unexpected dialog");
    return answers.shift();
  }
  const dialog: Partial<DesktopDialog> = {
    async showOpenDialog(parent, options) {
      const path = await show(parent, options);
      return { canceled: path === undefined, filePaths: path === undefined ? [] : [path] };
    },
    async showSaveDialog(parent, options) {
      const path = await show(parent, options);
      return { canceled: path === undefined, filePath: path ?? "" };
    },
  };
  dialogs = createFileDialogs({
    dialog: dialog as DesktopDialog,
    parent: () => mainWindow,
    language: () => "en",
    emit: (name, detail) => events.push([name, detail]),
    outputFolder: (name) => (name?.includes("Sicherung") ? "/backups" : "/exports"),
  });
});
afterEach(() => rmSync(folder, { recursive: true }));

function file(name: string, content: string | Uint8Array = ""): string {
  const path = join(folder, name);
  writeFileSync(path, content);
  return path;
}

/** Gives what the system says at the next renames. */
function refuseRenames(...refusals: string[]): string[] {
  const { rename } = files;
  const spy = vi.spyOn(files, "rename").mockImplementation(async (from, to) => {
    const code = refusals.shift();
    if (code) throw Object.assign(new Error(code), { code });
    await rename(from, to);
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    spy.mockRestore();
    syncBuiltinESMExports();
  });
  return refusals;
}

test("an export is offered under a safe name and written where the user says", async () => {
  const path = file("Mein Stand.json", "old");
  answers = [path, path];
  await dialogs.exportText("C:\\Klangfach-Sicherung?.json", "Größe");
  expect(readFileSync(path, "utf8")).toBe("Größe");
  await dialogs.exportBytes("...", "QUJD");
  expect(readFileSync(path, "utf8")).toBe("ABC");

  expect(events).toEqual([
    ["kf-export", { success: true, name: "Mein Stand.json" }],
    ["kf-export", { success: true, name: "Mein Stand.json" }],
  ]);
  expect(shown[0]).toEqual({
    title: "Klangfach – Save file",
    defaultPath: join("/backups", "Klangfach-Sicherung_.json"),
    // Who types another name gets this ending, too.
    filters: [{ name: "JSON", extensions: ["json"] }],
    properties: ["createDirectory", "showOverwriteConfirmation"],
  });
  expect(shown[1]?.defaultPath).toBe(join("/exports", "Klangfach.json"));
});

test("a file that was just read, or that is chosen for the former collection, stays under another name", async () => {
  const backup = file("Sammlung.json", "2500 media");
  answers = [backup, join(folder, "missing", "new.json"), backup, backup];
  await dialogs.importFile();
  // The first place fails, and so does what is to follow the second. The question comes back each time.
  await dialogs.exportText("Sicherung-bisheriger-Bestand.json", "nothing");
  await dialogs.exportText("Sicherung-bisheriger-Bestand.json", "nothing");
  await dialogs.exportText("Schutzsicherung-vor-Import.json", "still nothing");
  const contents = () => readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"));
  expect(contents().sort()).toEqual(["2500 media", "nothing", "still nothing"]);
  expect(readFileSync(backup, "utf8")).toBe("still nothing");
  expect(shown.map(({ title }) => title)).toEqual([
    "Klangfach – Open file",
    ...Array(3).fill("Klangfach – Back up the collection as it was"),
  ]);

  // A file that one works with may be replaced, but not while its media are being looked at.
  const table = file("Liste.xlsx", "PK");
  const other = join(folder, "Liste (zweiter Weg).xlsx");
  linkSync(table, other);
  answers = [table, other, other];
  await dialogs.importFile();
  await dialogs.exportBytes("Liste.xlsx", "QUJD");
  await dialogs.exportBytes("Liste.xlsx", "QUJDRA==");
  expect(
    contents()
      .filter((content) => /^(PK|ABCD?)$/.test(content))
      .sort(),
  ).toEqual(["ABCD", "PK", "PK"]);
});

test.each(["DI-Z-Sicherung.json", "KF-Austausch.json"])(
  "%s replaces only what holds no more",
  async (name) => {
    const path = file("Sammlung.json", "10 media");
    answers = [path, path];
    await dialogs.exportText(name, "all 12 media");
    expect(readdirSync(folder)).toEqual(["Sammlung.json"]);
    // On a new computer somebody presses this to have the media back.
    await dialogs.exportText(name, "nothing");
    expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"))).toEqual(
      expect.arrayContaining(["all 12 media", "nothing"]),
    );
    expect(readFileSync(path, "utf8")).toBe("nothing");
  },
);

test("a table that is open in Excel, or a full stick, is named within moments", async () => {
  const path = file("Liste.xlsx", "old");
  answers = [path, path];
  const refusals = refuseRenames(...Array(30).fill("EBUSY"));
  const start = performance.now();
  await dialogs.exportBytes("Liste.xlsx", "QUJD");
  expect(performance.now() - start).toBeLessThan(10_000);
  refusals.splice(0, refusals.length, "ENOSPC");
  await dialogs.exportText("Liste.csv", "new");
  const advice = [
    "The file is open in another program. Close it there, or choose another name.",
    "There is no space left there. Free some, or choose another place.",
  ];
  expect(events.map(([, detail]) => detail)).toEqual(
    advice.map((advice) => ({ success: false, error: "Datei nicht gespeichert", advice })),
  );
  expect(readFileSync(path, "utf8")).toBe("old");
  expect(readdirSync(folder)).toEqual(["Liste.xlsx"]);
});

test("an export that can't be made says so and changes no file", async () => {
  const path = file("keep.json", "old");
  answers = [undefined, join(folder, "missing", "new.json")];
  await dialogs.exportText("a.json", "new");
  await dialogs.exportText("a.json", "new");
  await dialogs.exportBytes("a.json", "QR==");
  const overLimit = "ü".repeat(128 * 1024 * 1024).concat("x");
  await dialogs.exportText("a.json", overLimit);

  expect(events.map(([, detail]) => detail)).toEqual([
    { success: false, error: "aborted" },
    { success: false, error: "Datei nicht gespeichert" },
    { success: false, error: "Datei nicht gespeichert" },
    { success: false, error: "Datei nicht gespeichert" },
  ]);
  expect(shown).toHaveLength(2);
  expect(readFileSync(path, "utf8")).toBe("old");
  expect(readdirSync(folder)).toEqual(["keep.json"]);
});

test("an import hands over texts as they are and workbooks as base64", async () => {
  answers = [file("Liste.csv", "\ufeffTitel;Größe"), file("Liste.XLSX", "PK")];
  await dialogs.importFile();
  await dialogs.importFile();
  expect(events).toEqual([
    ["kf-import", { name: "Liste.csv", content: "\ufeffTitel;Größe" }],
    ["kf-import", { name: "Liste.XLSX", content: "", base64: "UEs=" }],
  ]);
  expect(shown[0]).toEqual({
    title: "Klangfach – Open file",
    properties: ["openFile"],
    filters: [
      { name: "Klangfach files", extensions: ["json", "csv", "tsv", "xlsx", "txt"] },
      { name: "All files", extensions: ["*"] },
    ],
  });
});

test("the size limit of an import depends on its kind", async () => {
  const workbook = file("Liste.XLSX");
  const text = file("Liste.csv");
  truncateSync(workbook, 61 * 1024 * 1024);
  truncateSync(text, 61 * 1024 * 1024);
  answers = [workbook, text];
  await dialogs.importFile();
  await dialogs.importFile();
  truncateSync(text, 256 * 1024 * 1024 + 1);
  answers = [text];
  await dialogs.importFile();
  expect(events.map(([name]) => name)).toEqual(["kf-import-error", "kf-import", "kf-import-error"]);
  expect(events[0]?.[1]).toEqual({ message: "Datei ist zu groß" });
  expect(events[2]?.[1]).toEqual({ message: "Datei ist zu groß" });
});

test("an import that can't be read whole hands over nothing", async () => {
  answers = [undefined, file("latin1.csv", Buffer.from("Größe", "latin1")), join(folder, "gone.csv")];
  await dialogs.importFile();
  await dialogs.importFile();
  await dialogs.importFile();
  expect(events).toEqual([
    ["kf-import-error", { message: "aborted" }],
    ["kf-import-error", { message: "Datei nicht gelesen" }],
    ["kf-import-error", { message: "Datei nicht gelesen" }],
  ]);
});

test("only one dialog is open at a time, whoever asks", async () => {
  let choose: (path: string) => void = () => undefined;
  answers = [
    new Promise((resolve) => {
      choose = resolve;
    }),
  ];
  const picked = dialogs.pickFolder("local");
  await dialogs.exportText("a.json", "");
  await dialogs.importFile();
  expect(events).toEqual([
    ["kf-export", { success: false, error: "Dateiausgabe läuft bereits" }],
    ["kf-import-error", { message: "Dateiauswahl läuft bereits" }],
  ]);
  await expect(dialogs.pickIndex1990()).rejects.toMatchObject({
    code: "busy",
    message: "Dateiauswahl läuft bereits",
  });
  await expect(dialogs.pickFolder("")).rejects.toMatchObject({ code: "busy", message: "File dialog busy" });
  await expect(dialogs.pickCloudFolder()).rejects.toMatchObject({
    code: "busy",
    message: "File dialog busy",
  });
  await expect(dialogs.pickOutputFolder("export")).rejects.toEqual(new Error("busy"));
  expect(shown).toHaveLength(1);

  choose("/music");
  expect(await picked).toBe("/music");
  answers = ["/next"];
  expect(await dialogs.pickOutputFolder("export")).toBe("/next");
});

test("a dialog that fails leaves the next one free", async () => {
  await expect(dialogs.pickCloudFolder()).rejects.toThrow("unexpected dialog");
  await dialogs.importFile();
  expect(events).toEqual([["kf-import-error", { message: "Datei nicht gelesen" }]]);
  answers = ["/cloud"];
  expect(await dialogs.pickCloudFolder()).toBe("/cloud");
});

test("the pickers name what is wanted", async () => {
  answers = ["/a", "/b", "/c", "/d", undefined];
  await dialogs.pickFolder("listSync");
  await dialogs.pickFolder("fallback");
  await dialogs.pickFolder("windows");
  await dialogs.pickCloudFolder();
  expect(await dialogs.pickOutputFolder("backup")).toBeUndefined();
  expect(shown.map(({ title, properties }) => [title, ...(properties ?? [])])).toEqual([
    ["DIZ – OneDrive – Select music folder", "openDirectory"],
    ["DIZ Pro – Select fallback music folder", "openDirectory"],
    ["DIZ Pro – Select music folder", "openDirectory"],
    ["DI-Z – OneDrive-Datenordner auswählen", "openDirectory", "createDirectory"],
    ["DIZ – Ordner wählen", "openDirectory", "createDirectory"],
  ]);
});

test("a music index can be taken without its folder", async () => {
  answers = ["/index.zip", "/music", "/index.zip", undefined, undefined];
  expect(await dialogs.pickIndex1990()).toEqual({ file: "/index.zip", root: "/music" });
  expect(await dialogs.pickIndex1990()).toEqual({ file: "/index.zip", root: undefined });
  expect(await dialogs.pickIndex1990()).toBeUndefined();
  expect(shown).toHaveLength(5);
});
