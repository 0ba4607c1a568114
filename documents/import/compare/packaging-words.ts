/** The program's tables show a word for the packaging that is worked out for people. Somebody may write another one there. */
import type { MediaRecord, Packaging } from "../../../records/record";
import { packagingInfo } from "../../../records/statistics";
import { LANGUAGES } from "../../../shared/languages";
import { packagingWords } from "../../../texts/export-words";
import { keyedText } from "../../../texts/read";
import { packagingWord } from "../../export/cells";

/** Without the words that the program may have worked out of the medium itself. */
export function editedWords(medium: MediaRecord, words: Iterable<string>): string[] {
  return [...words].filter((word) => {
    if (LANGUAGES.some((language) => packagingWord(medium, language) === word)) return false;
    // How many discs an album has stands in a cell of its own.
    return readPackaging(word) !== "album" || packagingInfo(medium).kindLabel === "Box";
  });
}

/** Nothing for a word that isn't understood. */
export function readPackaging(word: string): Packaging | undefined {
  const says = (key: string) =>
    LANGUAGES.some((language) => keyedText(packagingWords, language, key) === word);
  if (says("Box")) return "box";
  return ["Einzelalbum", "Doppelalbum", "Mehrfachalbum"].some(says) ? "album" : undefined;
}
