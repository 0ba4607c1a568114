import { type Steps, takeAllSteps } from "./steps";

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

/** Each text's place in the collator's order, the same for texts that it finds equal. */
export function rankTexts(texts: Iterable<string>, collator: Intl.Collator): Map<string, number> {
  return takeAllSteps(rankTextsInSteps(texts, collator));
}

export function* rankTextsInSteps(
  texts: Iterable<string>,
  collator: Intl.Collator,
): Steps<Map<string, number>> {
  const distinct = [...new Set(texts)];
  yield;
  // The plain sort is fast and leaves long runs in order, so that few of the slow comparisons are needed. Texts that the
  // collator finds equal stay in plain character order.
  distinct.sort();
  yield;
  distinct.sort(collator.compare);
  yield;
  const ranks = new Map<string, number>();
  let rank = 0;
  let previous: string | undefined;
  for (const text of distinct) {
    if (previous !== undefined && collator.compare(previous, text) !== 0) rank++;
    ranks.set(text, rank);
    previous = text;
  }
  return ranks;
}
