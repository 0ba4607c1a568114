import type { Language } from "../shared/languages";

/** The captions of the link to the release notes, for the label of the running build. */
export function whatsNewTitles(buildLabel: string): Readonly<Record<Language, string>> {
  return {
    de: `Neu in ${buildLabel}`,
    en: `New in ${buildLabel}`,
    el: `Νέα στην έκδοση ${buildLabel}`,
    nl: `Nieuw in ${buildLabel}`,
    fr: `Nouveautés de ${buildLabel}`,
    es: `Novedades de ${buildLabel}`,
    pt: `Novidades de ${buildLabel}`,
    ru: `Новое в ${buildLabel}`,
  };
}
