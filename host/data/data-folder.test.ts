import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../files/testing/test-folder";
import { linuxTest } from "../testing/linux-test";
import { dataPaths, openLocalData, samePath } from "./data-folder";

const DATA_ID = "0A1B2C3D-0000-4000-8000-00000000000F";
const MARKER = { format: "DIZ-PORTABLE-DATA-1", dataId: DATA_ID, profile: "Profil", layout: 2 };
const GUARD = "Einstellungen/kf-update-in-progress.json";

function program(marker: unknown = MARKER): string {
  const folder = testFolder({ "Daten/Datenstand.json": `${JSON.stringify(marker)}\n` });
  const { userDataPath, sessionDataPath } = dataPaths(folder);
  mkdirSync(userDataPath);
  mkdirSync(sessionDataPath);
  return folder;
}

test("a whole data folder opens", () => {
  const folder = program();
  expect(openLocalData(folder)).toEqual({ ...dataPaths(folder), dataId: DATA_ID });
});

test("a program folder of another layout asks for the setup", () => {
  for (const marker of [
    { ...MARKER, layout: 1 },
    { ...MARKER, layout: undefined },
  ]) {
    expect(() => openLocalData(program(marker))).toThrow(
      "Bitte das Klangfach-Setup zur Datenübernahme ausführen.",
    );
  }
});

test.each<[string, string, (data: string) => void]>([
  ["no data folder", "ENOENT", (data) => rmSync(data, { recursive: true })],
  ["no page storage", "ENOENT", (data) => rmSync(join(data, "Profil"), { recursive: true })],
  [
    "a file in place of a folder",
    "Ungültiger Klangfach-Datenordner: ",
    (data) => {
      rmSync(join(data, "Profil"), { recursive: true });
      writeFileSync(join(data, "Profil"), "");
    },
  ],
  [
    "no marker",
    "Der Klangfach-Datenstand ist nicht eindeutig: ",
    (data) => rmSync(join(data, "Datenstand.json")),
  ],
  [
    "a marker of null",
    "Der Klangfach-Datenstand ist nicht eindeutig: ",
    (data) => writeFileSync(join(data, "Datenstand.json"), "null"),
  ],
  ["half a marker", "JSON", (data) => writeFileSync(join(data, "Datenstand.json"), '{"format":')],
  [
    "a huge marker",
    "Ungültige Klangfach-Datendatei: ",
    (data) => writeFileSync(join(data, "Datenstand.json"), " ".repeat(65537)),
  ],
])("%s stops the start", (_name, message, damage) => {
  const folder = program();
  damage(join(folder, "Daten"));
  expect(() => openLocalData(folder)).toThrow(message);
});

linuxTest("a linked folder stops the start", () => {
  const folder = program();
  const profile = join(folder, "Daten/Profil");
  renameSync(profile, join(folder, "Elsewhere"));
  symlinkSync(join(folder, "Elsewhere"), profile);
  expect(() => openLocalData(folder)).toThrow("Verknüpfungen sind keine Updateeingaben");
});

test("an installer at work stops the start, unless the caller is that installer", () => {
  const folder = program();
  const guard = join(folder, "Daten", GUARD);
  writeFileSync(guard, JSON.stringify({ format: "DIZ-UPDATE-GUARD-1", pid: process.pid }));
  expect(() => openLocalData(folder)).toThrow("Klangfach wird gerade aktualisiert.");
  expect(openLocalData(folder, { checkGuard: false }).dataId).toBe(DATA_ID);
  expect(existsSync(guard)).toBe(true);

  // After a power cut the number may belong to any other process.
  utimesSync(guard, 1e9, 1e9);
  openLocalData(folder);
  expect(existsSync(guard)).toBe(false);
});

test.each([
  [{ format: "DIZ-UPDATE-GUARD-1", pid: 0 }, "Ein Update muss zuerst abgeschlossen oder geprüft werden."],
  [{ format: "other", pid: 1 }, "Ein Update muss zuerst abgeschlossen oder geprüft werden."],
  [{ text: "x".repeat(4096) }, "Die Dateneinstellung ist zu groß."],
])("a guard that can't be judged stays and stops the start", (content, message) => {
  const folder = program();
  const guard = join(folder, "Daten", GUARD);
  writeFileSync(guard, JSON.stringify(content));
  utimesSync(guard, 1e9, 1e9);
  expect(() => openLocalData(folder)).toThrow(message);
  expect(existsSync(guard)).toBe(true);
});

test("paths are the same without regard to case on Windows only", () => {
  expect(samePath("C:\\Musik\\..\\Daten", "c:\\daten\\", "win32")).toBe(true);
  expect(samePath("/x/Daten", "/x/daten", "linux")).toBe(false);
  expect(samePath("/x/./Daten/", "/x/Daten", "linux")).toBe(true);
});
