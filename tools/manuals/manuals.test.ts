import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { LANGUAGES } from "../../shared/languages";
import { translateKey } from "../../texts/translate";
import { administrationMenus1500, menuItemLabel } from "../../ui/shell/root/navigation";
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

test("the way that a manual names leads through the menus to the page", () => {
  const faults = SOURCES.flatMap((source) => {
    let section: string | undefined;
    return readManual("de", source).flatMap(({ kind, text }) => {
      const ways = [...text.matchAll(/\{[^}]+\}(?: → \{[^}]+\})*/g)].map(([way]) =>
        way.split(" → ").map((name) => name.replace(/^\{|\|.*|\}$/g, "")),
      );
      if (kind === "heading") section = undefined;
      // In the list of functions a section begins with the way to it, and names only what lies there.
      if (source === "functions" && kind === "paragraph") section = ways[0]?.at(-1);
      const start = kind === "item" && menus.has(section ?? "") ? section : undefined;
      return ways.filter((way) => !leadsOn(way, start)).map((way) => `${source}: ${way.join(" → ")}`);
    });
  });
  expect(faults).toEqual([]);
});

/** What the menus hold, by their names. */
const menus = new Map(
  Object.values(administrationMenus1500).map(({ title, items }) => [
    translateKey("de", title),
    items.map((item) => menuItemLabel(item, "de", (text) => text)),
  ]),
);
const pages = new Set([...menus.values()].flat());
const TOP = translateKey("de", administrationMenus1500.menu.title);

function leadsOn([first = "", ...others]: readonly string[], start?: string): boolean {
  const isNear = !start || !pages.has(first) || menus.get(TOP)?.includes(first) || liesIn(first, start);
  let place = first;
  return (
    isNear &&
    others.every((name) => {
      const items = menus.get(place);
      place = name;
      return !items || items.includes(name);
    })
  );
}

function liesIn(page: string, menu: string): boolean {
  const items = menus.get(menu) ?? [];
  return items.includes(page) || items.some((item) => liesIn(page, item));
}

test.each(LANGUAGES.filter((language) => language !== "de"))(
  "the manuals in %s are built line by line like the German ones",
  (language) => {
    for (const source of SOURCES) expect(shapeOf(language, source), source).toEqual(shapeOf("de", source));
  },
);

/** What a translation keeps of a text, line by line. */
function shapeOf(language: string, source: SourceName): string[] {
  return readManual(language, source).map(({ kind, level, line, picture, text }) =>
    [line, level, kind, picture, ...namesIn(text)].join(" "),
  );
}

function readManual(language: string, source: SourceName) {
  const file = new URL(`../../assets/manuals/${language}/${source}.md`, import.meta.url);
  return parseManual(readFileSync(file, "utf8"));
}
