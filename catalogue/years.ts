/** The years in a text, as often as they stand there as words of their own. */
export function yearsIn(text: string): string[] {
  return text.match(/\b(?:1[89]\d\d|20\d\d)\b/g) ?? [];
}
