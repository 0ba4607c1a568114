/** What the fields of a medium are called where a file is compared with it. */
import type { MediaRecord } from "../../../records/record";
import { translateColumn } from "../../../texts/translate";

const otherLabels = {
  source: "Quelle",
  source_sheet: "Quelltabelle",
  source_row: "Quellzeile",
  format: "Format",
  record_format: "Plattenformat",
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
  return translateColumn(language, field) ?? translateText(labelOf(field));
}

const labelOf = (field: string): string =>
  Object.hasOwn(otherLabels, field) ? otherLabels[field as keyof typeof otherLabels] : field;

/** Many end in a field. Those with a column in exported lists get its title with the translation. */
export const issueText = (issue: string, translateText: (german: string) => string): string =>
  translateText(issue.replace(/(?<=: )\w+$/, labelOf));
