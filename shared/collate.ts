const collators = new Map<string, Intl.Collator>();

/** Compares texts as lists show them: numbers by their value; letter case and accents don't count. */
export function collatorFor(locale: string): Intl.Collator {
  let collator = collators.get(locale);
  if (collator === undefined) {
    collator = new Intl.Collator(locale, { numeric: true, sensitivity: "base" });
    collators.set(locale, collator);
  }
  return collator;
}

/** The distinct texts in the collator's order; texts that it finds equal stand in plain character order. */
function sortDistinct(texts: Iterable<string>, collator: Intl.Collator): string[] {
  // The plain sort is fast and leaves long runs in order, so that few of the slow comparisons are needed.
  return [...new Set(texts)].sort().sort(collator.compare);
}

/** Each text's place in the collator's order, the same for texts that it finds equal. */
export function rankTexts(texts: Iterable<string>, collator: Intl.Collator): Map<string, number> {
  const ranks = new Map<string, number>();
  let rank = 0;
  let previous: string | undefined;
  for (const text of sortDistinct(texts, collator)) {
    if (previous !== undefined && collator.compare(previous, text) !== 0) rank++;
    ranks.set(text, rank);
    previous = text;
  }
  return ranks;
}
