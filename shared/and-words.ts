/*
 * "Simon & Garfunkel" is said with a word and often typed with one, in whatever language, while folding leaves nothing of
 * the sign.
 */

/** Folded, as people say "&", "+" and "'n'". */
const AND_WORDS: readonly string[] = ["und", "and", "en", "et", "y", "e", "и", "και", "n", "plus"];
const andWords = new Set(AND_WORDS);

/** Writes the signs between two names as a word, so that a folded query still has it. */
export function spellOutAnd(text: string): string {
  return text.replace(/(?<=[\p{L}\p{N}.)]\s*)[&+](?=\s*[\p{L}\p{N}(])/gu, " and ");
}

/** Whether a word of a folded text is "and" between two others. */
export function isAnd(word: string, place: number, words: readonly string[]): boolean {
  return place > 0 && place < words.length - 1 && andWords.has(word);
}

/** Whether a word is on its way to "and". */
export function isHalfAnd(half: string): boolean {
  return AND_WORDS.some((and) => and.startsWith(half));
}

/** The words of a folded text that a name must have; "and" between two of them may be a sign there. */
export function soughtWords(text: string): string[] {
  return text.split(" ").filter((word, place, words) => !isAnd(word, place, words));
}

/** A folded text as a name may write it: without "and", and with it in each language. */
export function andSpellings(text: string): readonly string[] {
  const words = text.split(" ");
  if (!words.some(isAnd)) return [text];
  const spellings = AND_WORDS.map((and) =>
    words.map((word, place) => (isAnd(word, place, words) ? and : word)).join(" "),
  );
  return [soughtWords(text).join(" "), ...spellings];
}
