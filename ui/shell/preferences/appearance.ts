import type { AppPreferences } from "../../../records/settings/preferences";

/** Colours, language and field numbers of a page; the styles and the screens read them from its root element. */
export function showAppearance(
  page: HTMLElement,
  {
    blackInk,
    fieldNumbers,
    lang,
    theme,
  }: Pick<AppPreferences, "blackInk" | "fieldNumbers" | "lang" | "theme">,
): void {
  page.dataset.theme = theme;
  page.dataset.blackInk = blackInk;
  page.dataset.fieldNumbers = String(fieldNumbers);
  page.lang = lang;
}
