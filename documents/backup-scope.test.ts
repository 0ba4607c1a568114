/*
 * Pins down how a choice of kinds is checked and sorted, when a backup counts as full, and how its
 * file name is built.
 */
import { expect, test } from "vitest";
import {
  backupFileName,
  backupKindsOf,
  isFullBackupFile,
  isFullScope,
  normalizeScopeKinds,
} from "./backup-scope";

test("A scope is a choice of allowed kinds in their order", () => {
  expect(normalizeScopeKinds(["Buch", "CD"])).toEqual(["CD", "Buch"]);
  expect(normalizeScopeKinds(undefined, ["MC", "CD"])).toEqual(["CD", "MC"]);
  expect(backupKindsOf({})).toHaveLength(7);
  expect([isFullScope(), isFullScope(["CD"])]).toEqual([true, false]);

  // Each entry is an argument list: null and the bare string "CD" fail too, since only undefined
  // stands for all allowed kinds.
  const faulty: [unknown, "CD"[]?][] = [[[]], [["LP"]], [["CD", "CD"]], [["VC"], ["CD"]], [null], ["CD"]];
  for (const choice of faulty) {
    expect(() => normalizeScopeKinds(...choice)).toThrow(
      "Bitte mindestens eine gültige Medienart auswählen.",
    );
  }
});

test("Only version 3 can be partial", () => {
  // Version 2 is full even with the flag false; version 3 needs an explicit true.
  const files = [
    { schemaVersion: 2, fullBackup: false },
    { schemaVersion: 3 },
    { schemaVersion: 3, fullBackup: true },
  ];
  expect(files.map(isFullBackupFile)).toEqual([true, false, true]);
});

test("A backup is named after its extent and the local time", () => {
  // Months count from 0, so 2 gives "03".
  const time = new Date(2026, 2, 5, 14, 0, 9);
  expect(backupFileName("DI-Z-3.0.0", true, time)).toBe("DI-Z-3.0.0-Sicherung-2026-03-05-14-00-09.json");
  expect(backupFileName("DI-Z-3.0.0", false, time)).toBe("DI-Z-3.0.0-Teilsicherung-2026-03-05-14-00-09.json");
  expect(() => backupFileName("DI-Z", true, new Date("none"))).toThrow("Ungültige Sicherungszeit");
});
