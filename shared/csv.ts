/** Spreadsheets would take such a text for a formula; the apostrophe keeps it one, also in front of another. */
const LOOKS_LIKE_FORMULA = /^(?:'|[\s\0-\x1f]*[=+@-])/;

export function csvCell(value: string | number | null | undefined): string {
  const text = String(value ?? "");
  return `"${(LOOKS_LIKE_FORMULA.test(text) ? `'${text}` : text).replaceAll('"', '""')}"`;
}

/** One line of a table, without its end. */
export const csvLine = (values: readonly (string | number | null | undefined)[]) =>
  values.map(csvCell).join(";");
