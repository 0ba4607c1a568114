/** The order of the result list. It belongs to the print template, so that exports and prints have it too. */

import type { AppPreferences } from "../../../records/settings/preferences";
import { normalizePrintTemplate1200 } from "../../../records/settings/print-template";
import type { SortCriterion } from "../../../records/sort";
import type { Root } from "./types";

export function displaySort({ printTemplate }: Pick<AppPreferences, "printTemplate">): SortCriterion[] {
  return normalizePrintTemplate1200(printTemplate).sort;
}

export function saveDisplaySort(
  { state, savePreference }: Pick<Root, "state" | "savePreference">,
  sort: readonly Readonly<SortCriterion>[],
): void {
  const template = normalizePrintTemplate1200(state.get().preferences.printTemplate);
  savePreference("printTemplate", { ...template, sort: sort.map((criterion) => ({ ...criterion })) });
}
