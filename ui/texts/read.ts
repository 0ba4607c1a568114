import { TRANSLATION_ORDER } from "../../shared/languages";
import type { KeyedTexts, TextTable } from "./define";

/** The place of each language in the rows of a table. German has none: it is the key. */
export const dictionaryPositions: ReadonlyMap<string, number> = new Map(
  TRANSLATION_ORDER.map((language, position) => [language, position]),
);

export function translationIn(table: TextTable, language: string, german: string): string | undefined {
  const position = dictionaryPositions.get(language);
  return position === undefined ? undefined : table.get(german)?.[position];
}

/** A keyed text with its placeholders filled; English for an unknown language, the key for an unknown key. */
export function keyedText(
  texts: KeyedTexts,
  language: string,
  key: string,
  parameters: Readonly<Record<string, unknown>> = {},
): string {
  const position = language === "de" ? 0 : 1 + (dictionaryPositions.get(language) ?? 0);
  const text = texts.get(key)?.[position] ?? key;
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(parameters, name) ? String(parameters[name]) : placeholder,
  );
}
