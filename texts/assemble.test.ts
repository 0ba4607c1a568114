import { expect, test } from "vitest";
import { TRANSLATION_ORDER } from "../shared/languages";
import { keyedTables, textTables, uiTextBlocks } from "./assemble";

const rows = [
  ...Object.entries(textTables).flatMap(([table, texts]) =>
    [...texts].map(([german, translations]) => ({ table, key: german, texts: [german, ...translations] })),
  ),
  ...Object.entries(keyedTables).flatMap(([table, texts]) =>
    [...texts].map(([key, row]) => ({ table, key, texts: [...row] as string[] })),
  ),
];

const otherScripts = /[^\P{L}\p{Script=Latin}]/u;
const scripts: Readonly<Record<string, RegExp>> = {
  ru: /^\p{Script=Cyrillic}+$/u,
  el: /^\p{Script=Greek}+$/u,
};

/** Names and units such as "OneDrive" or "cm/s" stay as the German or the English text has them. */
function isInScript(language: string, text: string, [german = "", english = ""]: string[]): boolean {
  const script = scripts[language];
  if (!script) return !otherScripts.test(text);
  const words = text.match(/\p{L}+/gu) ?? [];
  const source = `${german} ${english}`.toLowerCase();
  return words.every((word) => script.test(word) || source.includes(word.toLowerCase()));
}

function placeholders(text: string): string {
  return [...text.matchAll(/\{\w+\}/g)].flat().sort().join();
}

/** A text for one and a text for many things each say all that there is to say. */
function hasPlaceholders(text: string, [german = ""]: string[]): boolean {
  const [wanted = ""] = german.split("|");
  return text.split("|").every((form) => placeholders(form) === placeholders(wanted));
}

test("every text stands in eight languages, whole and in the right script", () => {
  const faults = rows.flatMap(({ table, key, texts }) =>
    ["de", ...TRANSLATION_ORDER].flatMap((language, position) => {
      const text = texts[position] ?? "";
      const fault =
        texts.length !== 8
          ? `${texts.length} texts`
          : text.trim() === ""
            ? "is empty"
            : /[\n\r\t]| {2}/.test(text)
              ? "holds a line break or two blanks"
              : !hasPlaceholders(text, texts)
                ? "has other placeholders"
                : !isInScript(language, text, texts)
                  ? "has letters of another script"
                  : undefined;
      return fault ? [`${table}, ${key}, ${language}: ${fault}`] : [];
    }),
  );
  expect(faults).toEqual([]);
});

test("a text stands in one part of the general dictionary only", () => {
  const seen = new Set<string>();
  const repeated = uiTextBlocks
    .flatMap((block) => [...block.keys()])
    .filter((german) => seen.has(german) || !seen.add(german));
  expect(repeated).toEqual([]);
});
