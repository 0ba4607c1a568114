import type { Translations } from "../shared/languages";

/** The German text, then its translations: English, Dutch, French, Spanish, Portuguese, Russian, Greek. */
export type TextRow = readonly [german: string, ...translations: Translations];

/** Translations by their German text. */
export type TextTable = ReadonlyMap<string, Translations>;

export function defineTexts(rows: readonly TextRow[]): TextTable {
  return collect(
    rows.map(([german, en, nl, fr, ...others]) => [german, [en, nl, joinFrench(fr), ...others]]),
  );
}

/** A key, its German text and the translations of it in the same order. */
export type KeyedRow = readonly [key: string, german: string, ...translations: Translations];

/** The texts by their key, German first. They may hold placeholders such as {count}. */
export type KeyedTexts = ReadonlyMap<string, TextRow>;

export function defineKeyedTexts(rows: readonly KeyedRow[]): KeyedTexts {
  return collect(
    rows.map(([key, german, en, nl, fr, ...others]) => [key, [german, en, nl, joinFrench(fr), ...others]]),
  );
}

/** French sets a blank beside these marks, where a line must not break. */
export function joinFrench(text: string): string {
  return text.replace(/ (?=[:;?!»])|(?<=«) /g, "\u00a0");
}

/** A text that stands twice in a table would hide one of its rows. */
function collect<Texts>(entries: readonly (readonly [string, Texts])[]): ReadonlyMap<string, Texts> {
  const table = new Map<string, Texts>();
  for (const [key, texts] of entries) {
    if (table.has(key)) throw new Error(`Two rows of one table hold the text "${key}"`);
    table.set(key, texts);
  }
  return table;
}
