/** How well a recording fits the text of a search. */
import type { MusicQuery1500 } from "../../shared/music";
import { searchValue } from "../../shared/text";
import type { SearchRow } from "./search-data";

/** A field is the text, a field begins with it, or its words are somewhere. */
export type Relevance = 0 | 1 | 2;

export type TextMatch = (row: SearchRow) => Relevance | undefined;

const LONGEST_TEXT = 500;

/** The text of a search in the form in which rows hold theirs. */
export function queryText(q: unknown): string {
  return searchValue(q).slice(0, LONGEST_TEXT);
}

export function createTextMatch(
  text: string,
  { matchMode, playerSearch1970 }: Pick<MusicQuery1500, "matchMode" | "playerSearch1970">,
): TextMatch {
  if (text === "") return () => 2;
  const words = text.split(" ").filter((word) => word !== "");
  const isPlayerSearch = playerSearch1970 === true;
  const mustBegin = !isPlayerSearch && (text.length === 1 || matchMode === "start");
  const wholeWords = words.map((word) => ` ${word} `);

  function hasWords({ fields, folderFields, hay }: SearchRow): boolean {
    if (!isPlayerSearch) return wholeWords.every((word) => hay.includes(word));
    const isIn = (word: string) => (field: string) => field.includes(word);
    return words.every((word) => fields.some(isIn(word)) || folderFields.some(isIn(word)));
  }

  /** Whether two fields in a row begin with the text, as when somebody types an artist and a title. */
  function joinedBegin([artist = "", title = "", album = ""]: readonly string[]): boolean {
    return [`${artist} ${title}`, `${artist} ${album}`, `${title} ${artist}`].some((joined) =>
      joined.trim().startsWith(text),
    );
  }

  return (row) => {
    if (!mustBegin && !hasWords(row)) return undefined;
    const fields = isPlayerSearch ? row.fields.filter((_, index) => index !== 2) : row.fields;
    if (fields.includes(text)) return 0;
    if (fields.some((field) => field.startsWith(text))) return 1;
    const mayJoin = !mustBegin || words.length > 1;
    if (mayJoin && joinedBegin(row.fields)) return 1;
    return mustBegin ? undefined : 2;
  };
}
