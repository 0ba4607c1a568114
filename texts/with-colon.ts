/** A label before its value. French sets a space before the colon, which must not begin a line. */
export function withColon(label: string): string {
  return document.documentElement.lang === "fr" ? `${label}\u00a0:` : `${label}:`;
}
