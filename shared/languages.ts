/** The eight interface languages, in the order of the language chooser. */
export const LANGUAGES = ["de", "en", "el", "nl", "fr", "es", "pt", "ru"] as const;
export type Language = (typeof LANGUAGES)[number];

/** The order of the seven translations in every table of texts. */
export const TRANSLATION_ORDER = ["en", "nl", "fr", "es", "pt", "ru", "el"] as const;
export type Translations = readonly [string, string, string, string, string, string, string];

export const CULTURES: Readonly<Record<Language, string>> = {
  de: "de-DE",
  en: "en-GB",
  el: "el-GR",
  nl: "nl-NL",
  fr: "fr-FR",
  es: "es-ES",
  pt: "pt-PT",
  ru: "ru-RU",
};

/** The language as numbers and dates want it named: "pt" alone would mean Brazil's way, and "en" the American one. */
export function cultureOf(locale: string): string {
  return isLanguage(locale) ? CULTURES[locale] : locale;
}

export function isLanguage(value: unknown): value is Language {
  return (LANGUAGES as readonly unknown[]).includes(value);
}

/** "de-AT" gives "de", "PT_br" gives "pt"; a text of no interface language gives nothing. */
export function reduceLanguage(value: unknown): Language | undefined {
  if (typeof value !== "string") return undefined;
  const code = value.trim().toLowerCase().split(/[-_]/, 1)[0];
  return isLanguage(code) ? code : undefined;
}
