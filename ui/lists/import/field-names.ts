/** What the fields of a medium are called where a file is compared with it. */
import type { MediaRecord } from "../../collection/rules/record";
import { albumColumns, trackColumns } from "../../texts/export-columns";
import { keyedText } from "../../texts/read";

const otherLabels = {
  source: "Quelle",
  source_sheet: "Quelltabelle",
  source_row: "Quellzeile",
  format: "Format",
  cover: "Cover",
  identifiers: "Kennungen",
  credits: "Mitwirkende",
  formats: "Format",
  verified: "Geprüft",
  compilation: "Sampler",
  discogs_notes: "Discogs-Notizen",
  discogs_manual: "Geprüft",
  synced_at: "Aktualisiert",
} as const satisfies Partial<Record<keyof MediaRecord, string>>;

/** The title that the field's column has in exported lists, or else a label. */
export function fieldName(
  field: string,
  language: string,
  translateText: (german: string) => string,
): string {
  const columns = albumColumns.has(field) ? albumColumns : trackColumns;
  if (columns.has(field)) return keyedText(columns, language, field);
  const label = Object.hasOwn(otherLabels, field)
    ? otherLabels[field as keyof typeof otherLabels]
    : undefined;
  return label ? translateText(label) : field;
}
