/** How well a recording fits the text of a search. */
import type { MusicQuery1500 } from "../../shared/music";
import { searchValue, spellOutSharpS } from "../../shared/text";
import type { SearchRow } from "./search-data";

/** A field is the text, a field begins with it, or its words are somewhere. */
export type Relevance = 0 | 1 | 2;

export type TextMatch = (row: SearchRow) => Relevance | undefined;

const LONGEST_TEXT = 500;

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
  const words = typed.split(" ").filter((word) => word !== "");
  const isPlayerSearch = playerSearch1970 === true;

  function isInField(field: string, word: string): boolean {
    const spelled = spellOutSharpS(field);
    return isPlayerSearch ? spelled.includes(word) : beginsWord(spelled, word);
  }

  return ({ fields, folderFields, genreText }) => {
    const isInRow = (word: string) =>
      fields.some((field) => isInField(field, word)) ||
      folderFields.some((field) => isInField(field, word)) ||
      (!isPlayerSearch && isInField(genreText, word));
    if (!words.every(isInRow)) return undefined;
    const names = fields.map(spellOutSharpS);
    if (names.includes(typed)) return 0;
    return names.some((name) => name.startsWith(typed)) ? 1 : 2;
  };
}

export function createTextMatch(
  text: string,
  { matchMode, playerSearch1970 }: Pick<MusicQuery1500, "matchMode" | "playerSearch1970">,
): TextMatch {
  if (text === "") return () => 2;
  const words = text.split(" ").filter((word) => word !== "");
  const isPlayerSearch = playerSearch1970 === true;
  const mustBegin = !isPlayerSearch && (text.length === 1 || matchMode === "start");

  function isInRow({ fields, folderFields, genreText }: SearchRow, word: string): boolean {
    return isPlayerSearch
      ? fields.some((field) => field.includes(word)) || folderFields.some((field) => field.includes(word))
      : fields.some((field) => hasWord(field, word)) ||
          folderFields.some((field) => hasWord(field, word)) ||
          hasWord(genreText, word);
  }

  /** Whether two fields in a row begin with the text, as when somebody types an artist and a title. */
  function joinedBegin(first: string, second: string): boolean {
    if (first === "" || second === "") return `${first}${second}`.startsWith(text);
    if (text.length <= first.length) return first.startsWith(text);
    return text.startsWith(`${first} `) && second.startsWith(text.slice(first.length + 1));
  }

  return (row) => {
    if (!mustBegin && !words.every((word) => isInRow(row, word))) return undefined;
    const fields = isPlayerSearch ? row.fields.filter((_, index) => index !== 2) : row.fields;
    if (fields.includes(text)) return 0;
    if (fields.some((field) => field.startsWith(text))) return 1;
    const [artist = "", title = "", album = ""] = row.fields;
    const isJoined =
      (!mustBegin || words.length > 1) &&
      (joinedBegin(artist, title) || joinedBegin(artist, album) || joinedBegin(title, artist));
    if (isJoined) return 1;
    return mustBegin ? undefined : 2;
  };
}

function hasWord(text: string, word: string): boolean {
  return beginsWord(text, word, true);
}

/** Whether a word of the text begins with the given one, or is just that. */
function beginsWord(text: string, word: string, isWhole = false): boolean {
  for (let start = text.indexOf(word); start >= 0; start = text.indexOf(word, start + 1)) {
    const end = start + word.length;
    const isEnd = !isWhole || end === text.length || text[end] === " ";
    if (isEnd && (start === 0 || text[start - 1] === " ")) return true;
  }
  return false;
}
