import { CULTURES, isLanguage, type Language, TRANSLATION_ORDER } from "../shared/languages";
import type { KeyedTexts, TextTable } from "./define";

/** The place of each language in the rows of a table. German has none: it is the key. */
export const dictionaryPositions: ReadonlyMap<string, number> = new Map(
  TRANSLATION_ORDER.map((language, position) => [language, position]),
);

export function translationIn(table: TextTable, language: string, german: string): string | undefined {
  const position = dictionaryPositions.get(language);
  return position === undefined ? undefined : table.get(german)?.[position];
}

interface Numbers {
  readonly plural: Intl.PluralRules;
  readonly format: Intl.NumberFormat;
}

const numbers = new Map<Language, Numbers>();

/** How a language counts and writes numbers; an unknown one does it as English. */
function numbersOf(name: string): Numbers {
  const language = isLanguage(name) ? name : "en";
  const known = numbers.get(language);
  if (known) return known;
  const culture = CULTURES[language];
  const made = { plural: new Intl.PluralRules(culture), format: new Intl.NumberFormat(culture) };
  numbers.set(language, made);
  return made;
}

/** The placeholders that are written as amounts; other numbers are names, as years are. */
const COUNTS: ReadonlySet<string> = new Set(["count", "done", "total"]);

/** The form of a text that belongs to a number, of all that it has: for one, for few (Russian only), for many. */
function countedForm(language: string, text: string, count: unknown): string {
  const forms = text.split("|");
  const category = typeof count === "number" ? numbersOf(language).plural.select(count) : undefined;
  return (category === "one" ? forms[0] : category === "few" ? forms[1] : undefined) ?? forms.at(-1) ?? "";
}

/**
 * A keyed text with its placeholders filled; English for an unknown language, the key for an unknown key. With a count
 * it stands in the form that belongs to it.
 */
export function keyedText(
  texts: KeyedTexts,
  language: string,
  key: string,
  parameters: Readonly<Record<string, unknown>> = {},
): string {
  const position = language === "de" ? 0 : 1 + (dictionaryPositions.get(language) ?? 0);
  const text = countedForm(language, texts.get(key)?.[position] ?? key, parameters.count);
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    if (!Object.hasOwn(parameters, name)) return placeholder;
    const value = parameters[name];
    return COUNTS.has(name) && typeof value === "number"
      ? numbersOf(language).format.format(value)
      : String(value);
  });
}
