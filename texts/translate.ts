import { reduceLanguage } from "../shared/languages";
import { uiTexts } from "./assemble";
import { albumColumns, trackColumns } from "./export-columns";
import { importPrefixes, importTexts } from "./import";
import { mediaModuleTexts } from "./media-module";
import { menuTexts } from "./menu";
import { musicTexts } from "./music";
import { genreLabelsByLanguage } from "./music/genres";
import { dictionaryPositions, keyedText, translationIn } from "./read";
import { sampleDataTexts } from "./sample-data";
import { settingsTexts } from "./settings";

export { reduceLanguage as languageFromLocale };

/** What the program itself says in German in place of an older word. */
export const germanRewording: ReadonlyMap<string, string> = new Map([
  ["Scheiben-Nr.", "Medien-Nr."],
  ["Scheibenanzahl unbekannt", "Medienanzahl unbekannt"],
]);

/** The lookup that screens use, always in the language of the moment. */
export function createTranslateText(currentLanguage: () => string): (german: string) => string {
  return (german) => {
    const language = currentLanguage();
    const setting = translateSettingsText(language, german);
    return setting === german ? translateChain(language, german) : setting;
  };
}

/** A message may hold several texts, one a line; each is looked up on its own. */
export function translateLines(translateText: (german: string) => string, message: string): string {
  return message.split("\n").map(translateText).join("\n");
}

export function translateSettingsText(language: string, german: string): string {
  return translationIn(settingsTexts, language, german) ?? german;
}

export function translateMediaModuleText(language: string, german: string): string | undefined {
  return translationIn(mediaModuleTexts, language, german);
}

export function translateChain(language: string, german: string): string {
  return (
    translateMediaModuleText(language, german) ??
    translationIn(menuTexts, language, german) ??
    translateImportMessage(language, german)
  );
}

/** The title that a field's column has in exported lists. Only the shelf is called there by another word than on all pages. */
export function translateColumn(language: string, field: string): string | undefined {
  const columns = [albumColumns, trackColumns].find((titles) => titles.has(field));
  if (!columns) return undefined;
  return field === "shelf" ? translateChain(language, "Fach-Nr.") : keyedText(columns, language, field);
}

/** Some messages of the import end in a field, which is shown as its column title, in German too. */
export function translateImportMessage(language: string, message: string): string {
  const translation = translationIn(importTexts, language, message);
  if (translation !== undefined) return translation;

  const prefix = importPrefixes.map(([german]) => german).find((start) => message.startsWith(start));
  if (prefix !== undefined) {
    const field = message.slice(prefix.length);
    // Books and video cassettes have columns of their own, which are named by their German title.
    const title = translateColumn(language, field) ?? translateChain(language, field);
    return (translationIn(importTexts, language, prefix) ?? prefix) + title;
  }
  return language === "de" ? message : translateDictionary(language, message);
}

export function translateDictionary(language: string, german: string): string {
  if (language === "de") return germanRewording.get(german) ?? german;
  const translations = sampleDataTexts.get(german) ?? uiTexts.get(german);
  return translations?.[dictionaryPositions.get(language) ?? 0] ?? german;
}

/** The texts of the music screens and the menu, by their key. */
export function translateKey(
  language: string,
  key: string,
  parameters?: Readonly<Record<string, unknown>>,
): string {
  return keyedText(musicTexts, language, key, parameters);
}

export function genreLabelsFor(language: string): ReadonlyMap<string, string> {
  return genreLabelsByLanguage[reduceLanguage(language) ?? "en"];
}
