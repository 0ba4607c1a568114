const DAY = 86_400_000;
const LAST_DAY = 3_000_000;
/** A day that never was, and that spreadsheets count all the same. */
const FICTITIOUS_DAY = 60;

/** The date that a number stands for, as "2023-03-15" or "2023-03-15T12:00:00". */
export function excelDate(serial: number, from1904: boolean): string {
  const isDate = serial >= 0 && serial <= LAST_DAY && (from1904 || serial !== FICTITIOUS_DAY);
  if (!isDate) throw new Error("Ungültiges Excel-Datum");
  const start = from1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 31);
  const days = from1904 || serial < FICTITIOUS_DAY ? serial : serial - 1;
  const text = new Date(start + Math.round(days * DAY)).toISOString();
  return Number.isInteger(serial) ? text.slice(0, 10) : text.slice(0, 19);
}

/** Whether a number format shows a date or a time. */
export function isDateFormat(id: number, code: string | undefined): boolean {
  if ((id >= 14 && id <= 22) || (id >= 45 && id <= 47)) return true;
  return /[dmy]/i.test(code?.replace(/"[^"]*"|\[[^\]]*\]|\\./g, "") ?? "");
}
