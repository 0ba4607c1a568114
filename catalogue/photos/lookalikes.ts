/**
 * Letters that look the same in two alphabets. English is read beside every language, so now and then a Greek word
 * comes in Latin letters, where no search would find it.
 */
const ALPHABETS: Readonly<Record<string, { own: RegExp; latin: string; same: string }>> = {
  el: { own: /\p{Script=Greek}/u, latin: "ABEZHIKMNOPTYXaikopvxµ", same: "ΑΒΕΖΗΙΚΜΝΟΡΤΥΧαικορνχμ" },
  ru: { own: /\p{Script=Cyrillic}/u, latin: "ABCEHKMOPTXaceopxy", same: "АВСЕНКМОРТХасеорху" },
};

/** Writes words in the alphabet of their language: those that mix two, and all where most of the line is in it. */
export function mendAlphabet(line: string, language: string): string {
  const alphabet = ALPHABETS[language];
  if (!alphabet) return line;
  const { own, latin, same } = alphabet;
  const letters = line.match(/\p{L}/gu) ?? [];
  const isOwnLine = letters.filter((letter) => own.test(letter)).length > letters.length / 2;
  return line.replace(/\p{L}+/gu, (word) => {
    const isPossible = [...word].every((letter) => own.test(letter) || latin.includes(letter));
    if (!isPossible || !(isOwnLine || own.test(word))) return word;
    return word.replace(/./gu, (letter) => same[latin.indexOf(letter)] ?? letter);
  });
}
