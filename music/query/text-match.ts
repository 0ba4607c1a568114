/** How well a recording fits the text of a search. */
import { andSpellings, soughtWords } from "../../shared/and-words";
import type { MusicQuery1500 } from "../../shared/music";
import { searchValue, spellOutSharpS } from "../../shared/text";
import { fieldsOf, type SearchRow } from "./search-data";

/** A field is the text, a field begins with it, or its words are somewhere. */
type Relevance = 0 | 1 | 2;

export type TextMatch = (row: SearchRow) => Relevance | undefined;

const LONGEST_TEXT = 500;
const SPACE = 0x20;

/** The text of a search in the form in which rows hold theirs. */
export function queryText(q: unknown): string {
  return searchValue(q).slice(0, LONGEST_TEXT);
}

/**
 * Finds more than the words as they were typed: each may also be the beginning of a word, and "ss" stands for "ß". The
 * player's own search finds words from any of their letters on.
 */
export function createLooseMatch(
  text: string,
  { playerSearch1970 }: Pick<MusicQuery1500, "playerSearch1970">,
): TextMatch {
  const typed = spellOutSharpS(text);
  const words = soughtWords(typed).filter((word) => word !== "");
  const spellings = andSpellings(typed);
  const isPlayerSearch = playerSearch1970 === true;

  const hasS = typed.includes("s");
  const isIn = isPlayerSearch ? isInNames : (text: string, word: string) => beginsWord(text, word);

  return (row) => {
    const text = hasS && row.text.includes("ß") ? spellOutSharpS(row.text) : row.text;
    for (const word of words) if (!isIn(text, word)) return undefined;
    const names = fieldsOf({ text });
    if (spellings.some((spelling) => names.includes(spelling))) return 0;
    return names.some((name) => spellings.some((spelling) => name.startsWith(spelling))) ? 1 : 2;
  };
}

/** A list that is sorted by something else needs to know no more of a row than that the text is there. */
export function createTextMatch(
  text: string,
  { matchMode, playerSearch1970 }: Pick<MusicQuery1500, "matchMode" | "playerSearch1970">,
  isSorted = false,
): TextMatch {
  if (text === "") return () => 2;
  const words = soughtWords(text).filter((word) => word !== "");
  const spellings = andSpellings(text);
  const isPlayerSearch = playerSearch1970 === true;
  const mustBegin = !isPlayerSearch && (text.length === 1 || matchMode === "start");

  const isIn = isPlayerSearch ? isInNames : (all: string, word: string) => beginsWord(all, word, true);
  const atLineStart = `\n${text}`;
  const isTold = isSorted && !(mustBegin && words.length > 1);

  /** Nearly all rows fail here, so this has to be quick. */
  function mayMatch({ text: all }: SearchRow): boolean {
    if (mustBegin && words.length === 1) {
      if (all.startsWith(text)) return true;
      const at = all.indexOf(atLineStart);
      return at >= 0 && at < all.indexOf("\t");
    }
    for (const word of words) if (!(mustBegin ? all.includes(word) : isIn(all, word))) return false;
    return true;
  }

  /** Whether two fields in a row begin with the text, as when somebody types an artist and a title. */
  function joinedBegin(first: string, second: string): boolean {
    if (first === "" || second === "") return `${first}${second}`.startsWith(text);
    if (text.length <= first.length) return first.startsWith(text);
    return text.startsWith(`${first} `) && second.startsWith(text.slice(first.length + 1));
  }

  return (row) => {
    if (!mayMatch(row)) return undefined;
    if (isTold) return 2;
    const fields = fieldsOf(row);
    const [artist = "", title = "", album = ""] = fields;
    if (isPlayerSearch) fields.splice(2, 1);
    if (spellings.some((spelling) => fields.includes(spelling))) return 0;
    if (fields.some((field) => spellings.some((spelling) => field.startsWith(spelling)))) return 1;
    const isJoined =
      (!mustBegin || words.length > 1) &&
      (joinedBegin(artist, title) || joinedBegin(artist, album) || joinedBegin(title, artist));
    if (isJoined) return 1;
    return mustBegin ? undefined : 2;
  };
}

/** Whether a row's text has the word anywhere but in its genres. */
function isInNames(text: string, word: string): boolean {
  const at = text.indexOf(word);
  return at >= 0 && at < text.lastIndexOf("\t");
}

/** Whether a word of the text begins with the given one, or is just that. */
function beginsWord(text: string, word: string, isWhole = false): boolean {
  for (let start = text.indexOf(word); start >= 0; start = text.indexOf(word, start + 1)) {
    if (isBetweenWords(text, start - 1) && (!isWhole || isBetweenWords(text, start + word.length)))
      return true;
  }
  return false;
}

/** Spaces and what ends a row's texts come before all letters. */
function isBetweenWords(text: string, at: number): boolean {
  return at < 0 || at === text.length || text.charCodeAt(at) <= SPACE;
}
