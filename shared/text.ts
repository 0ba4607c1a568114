/**
 * Folds make texts comparable. There are several, because each answers another question; the table in the test shows
 * where they differ. All lower-case without regard to the system's language, so that the same text folds alike on
 * every computer.
 */

/** Any value as text; an absent one is empty. */
function anyText(value: unknown): string {
  return value === undefined || value === null ? "" : String(value);
}

function dropMarks(text: string): string {
  return text.normalize("NFD").replace(/\p{M}+/gu, "");
}

/** Writes ß with two letters, as do many people, other programs and every text in capitals. */
export function spellOutSharpS(text: string): string {
  return text.replaceAll("ß", "ss");
}

/** Leaves letters and numbers of every script, with one space where anything else stood. */
function onlyWords(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, " ").trim();
}

/** The general fold of the collection: letter case, accents and punctuation don't count. */
export function foldText(value: unknown): string {
  const text = anyText(value).toLowerCase();
  return foldCommonLetters(text, commonFolds) ?? foldLetters(text);
}

function foldLetters(text: string): string {
  return onlyWords(dropMarks(spellOutSharpS(text)));
}

/** They are no plain letter with a mark, and most keyboards lack them. */
const PLAIN_LETTERS: Readonly<Record<string, string>> = {
  ø: "o",
  ł: "l",
  đ: "d",
  ð: "d",
  þ: "th",
  ħ: "h",
  ŧ: "t",
  ı: "i",
  æ: "ae",
  œ: "oe",
};
const SPECIAL_LETTER = new RegExp(`[${Object.keys(PLAIN_LETTERS).join("")}]`, "g");

function toPlainLetters(folded: string): string {
  return folded.replace(SPECIAL_LETTER, (letter) => PLAIN_LETTERS[letter] ?? letter);
}

/**
 * `foldText` for what somebody looks for: "Oresund" finds "Øresund". Keys by which things are joined never take it,
 * because two names may differ in nothing else.
 */
export function foldPlain(value: unknown): string {
  const text = anyText(value).toLowerCase();
  return foldCommonLetters(text, commonPlainFolds) ?? toPlainLetters(foldLetters(text));
}

type CommonFolds = () => readonly (string | undefined)[] | undefined;

/** The start folds some hundred words of the program itself, which takes less time than the table. */
const WORDS_AT_START = 1000;

/**
 * What Latin, Greek and Cyrillic characters fold to, by their code; nothing for those that fold otherwise inside of a
 * word, such as marks. It is worked out once so many texts have been folded without it.
 */
function foldEach(fold: (text: string) => string, textsBefore = 0): CommonFolds {
  let folds: ReturnType<CommonFolds>;
  let asked = 0;
  return () => {
    if (asked < textsBefore) {
      asked++;
      return undefined;
    }
    folds ??= Array.from({ length: 0x530 }, (_, code) => {
      const character = String.fromCharCode(code);
      const folded = fold(character);
      return fold(`a${character}a`) === `a${folded || " "}a` ? folded : undefined;
    });
    return folds;
  };
}

const commonFolds = foldEach(foldLetters, WORDS_AT_START);
const commonPlainFolds = foldEach((text) => toPlainLetters(foldLetters(text)), WORDS_AT_START);
const commonNorms = foldEach(normLetters);
const commonPlainNorms = foldEach((text) => toPlainLetters(normLetters(text)));

/**
 * Does the same as the fold of the table, ten times as fast, for lower-case text of common characters; a collection
 * has millions of them. It copies the text in pieces, from one character that changes to the next.
 */
function foldCommonLetters(text: string, foldsOf: CommonFolds): string | undefined {
  const folds = foldsOf();
  if (!folds) return undefined;
  let folded = "";
  let copied = 0;
  for (let index = 0; index < text.length; index++) {
    const fold = folds[text.charCodeAt(index)];
    if (fold === undefined) return undefined;
    if (fold === text[index]) continue;
    let next = index + 1;
    if (fold === "") {
      while (folds[text.charCodeAt(next)] === "") next++;
      const atEdge = index === 0 || next === text.length;
      if (!atEdge && text.slice(index, next) === " ") continue;
      folded += text.slice(copied, index) + (atEdge ? "" : " ");
    } else {
      folded += text.slice(copied, index) + fold;
    }
    copied = next;
    index = next - 1;
  }
  return folded + text.slice(copied);
}

/** The fold of genre terms. */
export const normalizeGenreText = foldText;

/** An artist's name without its sort prefix and the numbers that tell namesakes apart: "ZZ-Name (2)" is "Name". */
export function bareName(name: string): string {
  return name.replace(/^z+-/i, "").replace(/(?<!\s)\s*\(\d+\)/g, "");
}

/** The fold of queries and of what they are compared with. In name mode it also evens out how artists are written. */
export function normalizeSearchText(value: unknown, nameMode = false): string {
  const folded = foldPlain(nameMode ? bareName(anyText(value)) : value);
  const joined = folded.replace(/\bac dc\b/g, "acdc");
  return nameMode ? joined.replace(/\bccr\b/g, "creedence clearwater revival") : joined;
}

/** The fold of artists' names: "ZZ-Name (2)" is "name". */
export function foldName(value: unknown): string {
  return normalizeSearchText(value, true);
}

/**
 * How a folded word may go on that is only half typed. Greek writes its s in another way at the end of a word, and where
 * that is, nobody knows yet.
 */
export function halfWordSpellings(half: string): string[] {
  return /[σς]$/.test(half) ? [`${half.slice(0, -1)}σ`, `${half.slice(0, -1)}ς`] : [half];
}

/** The key of a spoken or typed word. */
export function normalizeSpoken(text: string): string {
  return onlyWords(spellOutSharpS(dropMarks(text.toLowerCase()).replace(/[’']/g, "")).replaceAll("ς", "σ"));
}

const COLOUR_REMARK =
  /[([](?:weiß|weiss|white|schwarz|black|blau|blue|rot|red|grün|green|gelb|yellow|clear|transparent|picture|colour|color)[^)\]]*[)\]]/g;

/** The key of an album's title, the same for its editions on coloured vinyl. */
export function normalizeAlbumTitle(title: string): string {
  const words = title
    .toLowerCase()
    .replace(COLOUR_REMARK, " ")
    .replace(/(?<![\p{L}\p{M}\p{N}])(?:the|of)(?![\p{L}\p{M}\p{N}])/gu, " ");
  return onlyWords(dropMarks(words));
}

/** The fold of the music library. Unlike `foldText` it keeps ß and joins letters that only look different. */
export function norm(value: unknown): string {
  const text = anyText(value);
  return foldCommonLetters(text.toLowerCase(), commonNorms) ?? normLetters(text);
}

function normLetters(text: string): string {
  return onlyWords(
    text
      .normalize("NFKD")
      .replace(/[\u0300-\u036f]+/g, "")
      .toLowerCase(),
  );
}

/** The fold of searches in the music library; letters that few keyboards have count like plain ones. */
export function searchValue(value: unknown): string {
  const text = anyText(value);
  const folded = foldCommonLetters(text.toLowerCase(), commonPlainNorms) ?? toPlainLetters(normLetters(text));
  return folded.replace(/(?<=^| )ac dc(?= |$)/g, "acdc");
}

/** The fold by which shelf and files are joined. Unlike the others it keeps accents: Björk isn't Bjork. */
export function matchText(value: unknown): string {
  return onlyWords(anyText(value).normalize("NFKC").toLowerCase());
}

/** The same for artists, of whom one is written in many ways. */
export function artistKey(artist: unknown): string {
  const key = matchText(artist);
  return key === "ac dc" ? "acdc" : key;
}

/** The key of a shelf or position: numbers count without their leading zeros, punctuation counts. */
export function foldLocationText(text: string): string {
  return text
    .normalize("NFKC")
    .trim()
    .toLowerCase()
    .replace(/(?<!\d)0+(?=\d)/g, "");
}

/** The key under which a field's German label is looked up. */
export function fieldLabelKey1988(text: string): string {
  return text.replace(/\s+/g, " ").trim().toLowerCase();
}
