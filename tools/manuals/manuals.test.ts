import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { LANGUAGES } from "../../shared/languages";
import { SOURCES, type SourceName } from "./documents";
import { screenName } from "./screen-names";
import { LEVELS, namesIn, parseManual, showsAt } from "./source";

test("a longer manual shows what the shorter one does, and more", () => {
  const manual = parseManual(`# Kurz
# [detailed] Lang

Anfang

## Suchen
1. Öffnen
2. [standard] Tippen
### [standard] Filter
- Jahr
- [detailed] Label
## [detailed] Zahlen
### Lieder
> Tipp
## Ende`);
  const shown = LEVELS.map((level) =>
    manual.filter(showsAt(level)).map(({ kind, text }) => `${kind} ${text}`),
  );
  expect(shown[0]).toEqual([
    "title Kurz",
    "paragraph Anfang",
    "heading Suchen",
    "step Öffnen",
    "heading Ende",
  ]);
  expect(shown[1]?.slice(3, -1)).toEqual(["step Öffnen", "step Tippen", "subheading Filter", "item Jahr"]);
  expect(shown[2]?.slice(-5)).toEqual([
    "item Label",
    "heading Zahlen",
    "subheading Lieder",
    "hint Tipp",
    "heading Ende",
  ]);
});

test("a manual names a button as the screen does, in each language", () => {
  expect(screenName("de", "Medium hinzufügen")).toBe("Medium hinzufügen");
  expect(screenName("fr", "Medium hinzufügen")).toBe("Ajouter un support");
  expect(screenName("en", "Aus|musicTexts.off")).toBe("Off");
  expect(() => screenName("de", "Medium einkaufen")).toThrow('no screen says "Medium einkaufen"');
  expect(() => screenName("de", "Player")).toThrow("in several ways");
});

test.each(LANGUAGES.filter((language) => language !== "de"))(
  "the manuals in %s are built line by line like the German ones",
  (language) => {
    for (const source of SOURCES) expect(shapeOf(language, source), source).toEqual(shapeOf("de", source));
  },
);

/** What a translation keeps of a text, line by line. */
function shapeOf(language: string, source: SourceName): string[] {
  const file = new URL(`../../assets/manuals/${language}/${source}.md`, import.meta.url);
  return parseManual(readFileSync(file, "utf8")).map(({ kind, level, line, picture, text }) =>
    [line, level, kind, picture, ...namesIn(text)].join(" "),
  );
}
