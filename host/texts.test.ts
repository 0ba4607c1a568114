import { expect, test } from "vitest";
import { tr } from "./texts";

test.each([
  ["Datei speichern", "EN-gb", "Save file"],
  ["Datei speichern", "el", "Αποθήκευση αρχείου"],
  ["Datei speichern", "de", "Datei speichern"],
  ["Datei speichern", "it", "Datei speichern"],
  ["Ordner wählen", "fr", "Ordner wählen"],
])("%s in %s is %s", (text, language, translation) => {
  expect(tr(text, language)).toBe(translation);
});
