import { expect, test } from "vitest";
import { findDeadTexts, findMissingTexts } from "./check-texts";

test.each<[source: string, missing: string[]]>([
  [`translateText("Speichern"); translateText("Speichrn")`, ["Speichrn"]],
  [`root.showError("Albumtitel"); root.translateText("Albmtitel")`, ["Albmtitel"]],
  [`translateText(busy ? "Bitte wartn" : name || "Albm")`, ["Bitte wartn", "Albm"]],
  [`translateKey(language, "startPlayer"); translateKey(language, "startPlayr")`, ["startPlayr"]],
  // The chain doesn't ask the texts of the settings.
  [`translateText("Exportordner"); translateChain(language, "Exportordner")`, ["Exportordner"]],
  // Labels that stand in a table of the same file, music keys among them.
  [
    `const items = [{ label: "Statistk" }, { label: "startPlayer" }]; translateText(items[0].label)`,
    ["Statistk"],
  ],
  [
    `const items = [{ label: "Statistik" }, { label: "startPlayr" }]; translateKey(lang, label)`,
    ["startPlayr"],
  ],
  [`const labels = { year: "Jahr", shelf: "Regl" }; translateText(labels[field])`, ["Regl"]],
  [`translateText("CDs"); translateText(message); other("Speichrn")`, []],
])("the check of %s finds %j", (source, missing) => {
  expect(findMissingTexts("screen.tsx", source).map(({ text }) => text)).toEqual(missing);
});

test("a text that is worded anew leaves its row behind, and the check names it", () => {
  const isDead = (source: string) => findDeadTexts([source]).includes("Datei nicht gespeichert");
  expect(isDead(`throw new Error("Datei wurde nicht gespeichert")`)).toBe(true);
  expect(isDead(`throw new Error("Datei nicht gespeichert")`)).toBe(false);
  expect(isDead("say(`Datei nicht gespeichert: `)")).toBe(false);
});
