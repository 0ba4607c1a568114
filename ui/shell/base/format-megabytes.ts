import { cultureOf } from "../../../shared/languages";

/** Bytes as people count files. */
export function formatMegabytes(bytes: number, locale: string): string {
  const unit = { style: "unit", unit: "megabyte", maximumFractionDigits: 0 } as const;
  return new Intl.NumberFormat(cultureOf(locale), unit).format(bytes / 1e6);
}
