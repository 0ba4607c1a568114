import { CULTURES, LANGUAGES, type Language } from "../shared/languages";

const ownNames: Readonly<Record<Language, string>> = {
  de: "Deutsch",
  en: "English",
  el: "Ελληνικά",
  nl: "Nederlands",
  fr: "Français",
  es: "Español",
  pt: "Português",
  ru: "Русский",
};

/** The languages in the order of every choice, each by its own name. */
export const languageOptions = LANGUAGES.map((code) => ({
  code,
  label: ownNames[code],
  locale: CULTURES[code],
}));
