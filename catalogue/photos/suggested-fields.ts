/** What a photographed sleeve says of its medium, as far as its text tells. A person looks it over. */
import { yearsIn } from "../years";
import { linesOf, type PhotoFields, parseContentsFromText } from "./content-lines";
import { isCodeLine } from "./gtin";
import type { RecognizedPhotos } from "./recognize-photos";

const LONGEST_SEARCH = 160;

interface PhotoSuggestion extends PhotoFields {
  /** Finds the release in a catalogue. */
  searchText: string;
}

export function suggestFields({ text, barcodes }: RecognizedPhotos, video: boolean): PhotoSuggestion {
  const lines = linesOf(text)
    .map((line) => line.replace(/\s+/g, " "))
    .filter((line) => /[\p{L}\d]/u.test(line));
  // Neither songs nor barcodes name the medium.
  const names = lines.filter((line) => !/^\d+[.)]/.test(line) && !isCodeLine(line));
  const [year = "", ...otherYears] = new Set(yearsIn(text));
  const [ean = "", ...otherCodes] = barcodes;
  return {
    artist: names[0] ?? "",
    title: names[1] ?? names[0] ?? "",
    year: otherYears.length > 0 ? "" : year,
    ean: otherCodes.length > 0 ? "" : ean,
    searchText: lines.slice(0, 3).join(" ").slice(0, LONGEST_SEARCH),
    contents: parseContentsFromText(text, video),
  };
}
