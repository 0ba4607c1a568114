import { cultureOf } from "../../../shared/languages";

/** A number in the way of the language; none counts as 0. */
export function formatCount(count: number | null | undefined, locale = "de-DE"): string {
  return (count ?? 0).toLocaleString(cultureOf(locale));
}
