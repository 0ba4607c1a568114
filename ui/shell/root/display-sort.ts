/** The order of the result list. It belongs to the print template, so that exports and prints have it too. */
import type { SortCriterion } from "../../collection/rules/sort";
import { normalizePrintTemplate1200 } from "../../lists/rules/print-template";
import type { AppPreferences } from "../preferences/preferences";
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
