/** Article numbers, as a barcode or as digits on a sleeve. */

/** Whether the text is a number of 8, 12 or 13 digits whose last one proves the others. */
export function isValidGtin(text: string): boolean {
  if (!/^(?:\d{8}|\d{12,13})$/.test(text)) return false;
  const [check = 0, ...others] = [...text].reverse().map(Number);
  const sum = others.reduce((total, digit, place) => total + digit * (place % 2 === 0 ? 3 : 1), 0);
  return (10 - (sum % 10)) % 10 === check;
}

/** An American number has twelve digits, though its bars are read, and often written, with a zero before them. */
export function plainGtin(code: string): string {
  return code.replace(/^0(?=\d{12}$)/, "");
}

/** Whether a line holds nothing but an article number, be it misread. */
export function isCodeLine(line: string): boolean {
  return /^\d(?:[ -]*\d){10,13}$/.test(line) || /^\d{8,}$/.test(line);
}

/** A time that a medium spans, such as "1967-1970". Half of the numbers of eight digits prove themselves by chance. */
const YEARS = /^(?:1[89]|20)\d\d[ -](?:1[89]|20)\d\d$/;

/** The article numbers in a text, where digits may stand in groups. */
export function findBarcodes(text: string): string[] {
  const runs = (text.match(/(?<!\d)\d(?:[ -]?\d){7,12}(?!\d)/g) ?? []).filter((run) => !YEARS.test(run));
  return [...new Set(runs.map((run) => run.replace(/\D/g, "")).filter(isValidGtin))];
}
