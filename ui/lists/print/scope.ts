/** Says in one line what was chosen for a list. */
import { genreSelectionLabel } from "../../../records/genres";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { SearchFilters } from "../../../records/search-filters";
import { withColon } from "../../../texts/with-colon";

/**
 * A filter without a label here is left out of the line. The order of the line follows the
 * filters' own keys, not this table.
 */
const LABELS = {
  query: "Suchbegriff",
  artist: "Interpret / Autor",
  album: "Titel",
  track: "Inhaltstitel",
  shelf: "Fach",
  position: "Medien-Nr.",
  genre: "Genre",
  yearFrom: "Jahr von",
  yearTo: "Jahr bis",
  recordFormat: "Plattenformat",
} as const satisfies Partial<Record<keyof SearchFilters, string>>;

/**
 * Joins the kinds, the active filters and the summary in that order; empty parts leave no
 * separator behind.
 */
export function scopeText(
  records: readonly MediaRecord[],
  filters: SearchFilters | undefined,
  summary: string,
  translate: (german: string) => string,
): string {
  // The set names each kind once, in the order in which the records first show it.
  const kinds = new Set(records.map(kindLabel));
  // The length is checked because every() is true for an empty list, which would otherwise count
  // as numbered.
  const isNumbered = records.length > 0 && records.every(({ kind }) => kind === "CD" || kind === "Buch");
  const chosen = Object.entries(filters ?? {}).flatMap(([name, value]) => {
    const label = LABELS[name as keyof typeof LABELS];
    // Undefined, an empty text and "all" each mean that nothing was chosen.
    if (label === undefined || value === undefined || value === "" || value === "all") return [];
    const shown =
      name === "genre" ? genreSelectionLabel(String(value), records, translate, withColon) : value;
    return `${withColon(translate(name === "position" && isNumbered ? "Nummer" : label))} ${shown}`;
  });
  return [...kinds, ...chosen, ...(summary ? [summary] : [])].join(" · ");
}
