import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { TRANSLATION_ORDER } from "../shared/languages";
import { foldText } from "../shared/text";
import { keyedTables, textTables } from "../texts/assemble";

/** Things with one name in each language. Other words of the glossary depend on their sentence. */
const NAMED_ALIKE = [
  "Albuminterpret",
  "Bandgeschwindigkeit",
  "Bitrate",
  "Cover",
  "Demodaten",
  "Erscheinungsjahr",
  "Fach",
  "Genre",
  "Handbuch",
  "Hauptquelle",
  "Hülle",
  "Lautstärke",
  "Mitwirkende",
  "Musikbibliothek",
  "Musikquelle",
  "Sampler",
  "Serie",
  "Sparte",
  "Standort",
  "Stellplatz",
  "Suchlauf",
  "Tonband",
  "Verpackung",
  "Videokassette",
  "Vollsicherung",
  "Warteschlange",
  "Wiederherstellen",
  "Zählerstand",
];
/** These stand in exported tables, which earlier versions read. */
const { exportWords: _words, albumColumns: _albums, trackColumns: _tracks, ...screenTexts } = keyedTables;

const rows = [
  ...Object.values(textTables).flatMap((table) => [...table].map(([german, texts]) => [german, ...texts])),
  ...Object.values(screenTexts).flatMap((table) => [...table.values()]),
];
const glossary = readFileSync(new URL("../texts/GLOSSARY.md", import.meta.url), "utf8")
  .split("\n")
  .filter((line) => line.startsWith("| "))
  .map((line) => line.slice(2, -2).split(" | "));

const wordsOf = (cell: string) => cell.replace(/\(.*?\)/g, "").split(/[,;]/);
/** What all forms of a name have: the beginning of its longest word. */
const beginning = (name: string) => {
  const [word = ""] = foldText(name)
    .split(/[^\p{L}]+/u)
    .sort((one, other) => other.length - one.length);
  return word.slice(0, Math.max(3, Math.ceil(word.length * 0.6)));
};

test.each(NAMED_ALIKE)("%s has the name of the glossary wherever a screen speaks of it", (german) => {
  const entry = glossary.find(([cell = ""]) => wordsOf(cell).some((word) => word.trim() === german));
  if (!entry) throw new Error(`The glossary lacks ${german}`);
  const named = new RegExp(`(?<!\\p{L})${german}(?:n|s)?(?![\\p{L}-])`, "iu");
  const faults = rows.flatMap(([text = "", ...translations]) =>
    named.test(text)
      ? translations.flatMap((translation, index) => {
          const names = wordsOf(entry[index + 1] ?? "").map(beginning);
          const holds = names.some((name) => foldText(translation).includes(name));
          return holds ? [] : [`${TRANSLATION_ORDER[index]}: ${translation} (${text})`];
        })
      : [],
  );
  expect(faults).toEqual([]);
});
