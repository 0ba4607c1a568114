/** The order of the result list. It belongs to the print template, so that exports and prints have it too. */
import { normalizePrintTemplate1200 } from "../../lists/print-template";
import type { AppPreferences } from "../../shell/preferences";
import type { Root } from "../../shell/root/types";
import type { SortCriterion } from "../rules/sort";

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
