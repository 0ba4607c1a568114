import { expect, test } from "vitest";
import type { MusicRecord1500 } from "../shared/music";
import {
  applyLanguageRules,
  canonicalLanguages1501,
  checkedLanguageRules,
  languageKey1501,
} from "./languages";

test.each<[tags: unknown, languages: string[]]>([
  [["Deutsch"], ["de"]],
  [["ger", "deu", "DE", "de-AT", " deutsch "], ["de"]],
  [
    ["en_GB", "es-419"],
    ["en", "es"],
  ],
  [["German; English"], ["de", "en"]],
  [["engdeu"], ["en", "de"]],
  [["German"], ["de"]],
  [["Français / ελληνικα"], ["fr", "el"]],
  [["Klingon", "KLINGON"], ["Klingon"]],
  [["de-DE; en-US"], ["de-DE; en-US"]],
  [["zh-Hans-CN"], ["zh-Hans-CN"]],
  [["", "  ", 5], ["unknown"]],
  ["de", ["unknown"]],
  [["und"], ["unknown"]],
  [
    ["zxx", "mul"],
    ["instrumental", "multilingual"],
  ],
])("tags %o mean the languages %o", (tags, languages) => {
  expect(canonicalLanguages1501(tags)).toEqual(languages);
});

test("the same language has the same key, however it is written", () => {
  expect(["Türkisch", "tur", "TR"].map(languageKey1501)).toEqual(["tr", "tr", "tr"]);
  expect(["Klingon", "klingon!"].map(languageKey1501)).toEqual(["klingon", "klingon"]);
});

const rule = {
  id: "1",
  relativeFolder: "Schlager",
  language: "Deutsch",
  confirmed: true,
  source: "user-confirmed",
};

test("only rules that the user confirmed for a sound folder count", () => {
  const broken = [
    { ...rule, confirmed: "true" },
    { ...rule, source: "guess" },
    { ...rule, id: "" },
    { ...rule, relativeFolder: "../Schlager" },
    { ...rule, language: "und" },
    null,
  ];
  const sound = { ...rule, relativeFolder: "Schlager\\", extra: 1 };
  expect(checkedLanguageRules([...broken, sound])).toEqual([{ ...rule, language: "de" }]);
  expect(checkedLanguageRules({})).toEqual([]);
});

test.each<[path: string, isChanged: boolean, fields?: Partial<MusicRecord1500>]>([
  ["Schlager/x.mp3", true],
  ["schlager\\Album\\x.mp3", true],
  ["Schlagerparty/x.mp3", false],
  ["Schlager", false],
  ["Schlager/x.mp3", false, { userLanguages: true }],
  ["Schlager/x.mp3", false, { languages: ["fr"] }],
])("the rule of a folder gives %s a language: %s", (relativePath, isChanged, fields) => {
  const record = { languages: ["unknown"], locations: [{ relativePath }], ...fields } as MusicRecord1500;
  const rules = checkedLanguageRules([rule, { ...rule, id: "2", language: "English" }]);
  expect(applyLanguageRules(record, rules)).toBe(isChanged);
  if (!isChanged) return expect(record).not.toHaveProperty("languageAssignment");
  expect(record.languages).toEqual(["de", "en"]);
  expect(record.languageAssignment).toEqual({
    source: "user-confirmed",
    ruleIds: ["1", "2"],
    relativeFolders: ["Schlager", "Schlager"],
  });
});
