import { expect, test } from "vitest";
import { forbidden, safeRelative } from "./package-paths";

test("a package path names one file below its folder on every system", () => {
  for (const path of ["a", "Klangfach/resources/app/web/index.html", ".x/..y", "com10.txt", "Größe"]) {
    expect(safeRelative(path)).toBe(path);
  }
  const parts = [
    "",
    ".",
    "..",
    "a.",
    "a ",
    "a?",
    "a\n",
    "CON",
    "nul.txt",
    "Com1",
    "lpt9.x",
    "COM¹",
    "conin$",
    "x".repeat(256),
  ];
  const unsafe = ["/a", "a/", "a\\b", "C:a", "a:stream", "Gro\u0308ße", `${"a/".repeat(16_380)}a`, 7];
  for (const path of [...parts, ...parts.map((part) => `x/${part}/y`), ...unsafe]) {
    expect(() => safeRelative(path), String(path)).toThrow("Unsicherer Dateipfad im Update");
  }
});

test("nobody's data and no secrets travel with a program update", () => {
  const program = [
    "Klangfach/Klangfach.exe",
    "Klangfach/resources/app/web/data/collection.json",
    "Klangfach/resources/app/tokens.js",
    "Klangfach/resources/app/tokenizer.json",
    "Klangfach/resources/app/profile/x.js",
    "Klangfach/resources/app/web/data/Covers/x.jpg",
  ];
  expect(program.filter(forbidden)).toEqual([]);
  const data = [
    "Klangfach/Daten/x.json",
    "Klangfach/x/indexeddb/1",
    "Klangfach/private-notes.txt",
    "Klangfach/.Private_x/y",
    "Klangfach/x/KF-Discogs-v1.json",
    "Klangfach/token.json",
    "Klangfach/secrets.old.json",
    "Klangfach/refresh_token-1.json",
    "Klangfach/x/key.PEM",
    "Klangfach/resources/app/web/data/covers/x.jpg",
    "Klangfach/resources/app/web/data/releases/1.json",
  ];
  expect(data.filter((path) => !forbidden(path))).toEqual([]);
});
