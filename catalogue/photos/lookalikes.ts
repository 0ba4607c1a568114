/**
 * Letters that look the same in two alphabets. English is read beside every language, so now and then a Greek word
 * comes in Latin letters, where no search would find it.
 */
const ALPHABETS: Readonly<Record<string, { own: RegExp; latin: string; same: string }>> = {
  el: { own: /\p{Script=Greek}/u, latin: "ABEZHIKMNOPTYXaikopvxµ", same: "ΑΒΕΖΗΙΚΜΝΟΡΤΥΧαικορνχμ" },
  ru: { own: /\p{Script=Cyrillic}/u, latin: "ABCEHKMOPTXaceopxy", same: "АВСЕНКМОРТХасеорху" },
};

/** Writes a line's words in the alphabet of their language, where most of the line is. */
export function mendAlphabet(line: string, language: string): string {
  const alphabet = ALPHABETS[language];
  if (!alphabet) return line;
  const { own, latin, same } = alphabet;
  const letters = [...line].filter((letter) => /\p{L}/u.test(letter));
  if (letters.filter((letter) => own.test(letter)).length <= letters.length / 2) return line;
  return line.replace(/\p{L}+/gu, (word) => {
    const isPossible = [...word].every((letter) => own.test(letter) || latin.includes(letter));
    return isPossible ? word.replace(/./gu, (letter) => same[latin.indexOf(letter)] ?? letter) : word;
  });
}
