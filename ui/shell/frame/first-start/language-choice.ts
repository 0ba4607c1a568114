/** Which language the interface starts in, before anything else of it is there. */
import type { LanguageBootstrap } from "../../../../shared/bridge";
import { CodedError } from "../../../../shared/errors";
import { isLanguage, type Language, reduceLanguage } from "../../../../shared/languages";
import { readStored, writeStored } from "../../base/storage";
import { PREFERENCES_KEY, parsePreferences } from "../../preferences/stored-preferences";

export interface LanguageChoice3000 {
  language: Language;
  /** It stands in the preferences already. */
  saved: boolean;
  /** Nobody needs to be asked. */
  confirmed: boolean;
}

/** The user's choice, else that of the setup program, else a proposal. */
export function readLanguageChoice3000(
  bootstrap: Partial<LanguageBootstrap> | undefined,
  systemLanguage: string,
): LanguageChoice3000 {
  const { lang } = parsePreferences(readStored(PREFERENCES_KEY));
  if (isLanguage(lang)) return { language: lang, saved: true, confirmed: true };
  const recorded = reduceLanguage(bootstrap?.language);
  return {
    language: recorded ?? reduceLanguage(systemLanguage) ?? "de",
    saved: false,
    confirmed: recorded !== undefined && bootstrap?.confirmed === true,
  };
}

/** Keeps all other preferences. */
export function saveLanguageChoice3000(language: Language): void {
  if (!isLanguage(language)) throw new CodedError("language_invalid", "Not a language of the interface");
  const preferences = parsePreferences(readStored(PREFERENCES_KEY));
  const text = JSON.stringify({ ...preferences, lang: language, languageConfirmed3000: true });
  if (!writeStored(PREFERENCES_KEY, text) || readStored(PREFERENCES_KEY) !== text) {
    throw new CodedError("language_not_saved", "The language could not be stored");
  }
}
