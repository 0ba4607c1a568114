import { spellOutAnd } from "../../shared/and-words";
import { bareName, foldText } from "../../shared/text";
import { numberNames, numberWords, positionWords, shelfWords, wordPattern } from "./words";

/** "12", "b 12", "12 a 3" or "zwölf". */
const NUMBER = `\\p{L}?\\s*\\d+(?:\\s*\\p{L}\\s*\\d+)?|(?:\\p{L}\\s+)?(?:${[...numberWords.keys()].join("|")})`;
const NAMED_NUMBER = `(?:\\s+(?:${numberNames.map(foldText).join("|")}))?(?:\\s+|(?=\\d))`;
const ANY_POSITION = `${wordPattern([...positionWords, ...numberNames])}`;
/** A shelf may be a letter. Within a text that would be a word as often, so only its end or a position may follow. */
const SHELF = placePhrase(shelfWords, `${NUMBER}|\\p{L}(?=$|\\s+${ANY_POSITION})`);
const POSITION = placePhrase(positionWords, NUMBER);
const POSITION_IN_SHELF = placePhrase([...positionWords, ...numberNames], NUMBER);

function placePhrase(words: readonly string[], place: string): RegExp {
  return new RegExp(`(?<!\\S)(?:${words.map(foldText).join("|")})${NAMED_NUMBER}(${place})(?!\\S)`, "gu");
}

/** Takes places out of a folded text, such as "fach 12 platz 3", and notes them. */
export function extractShelfPosition(text: string, result: { shelf: string; position: string }): string {
  const shelf = takePhrases(foldText(text), SHELF);
  const position = takePhrases(shelf.rest, shelf.place === "" ? POSITION : POSITION_IN_SHELF);
  if (shelf.place !== "") result.shelf = shelf.place;
  if (position.place !== "") result.position = position.place;
  return foldText(position.rest);
}

export interface PlacedQuery {
  /** The folded query without the places. */
  query: string;
  shelf: string;
  position: string;
}

/** Takes places out of a query that is typed or was spoken. */
export function takeSpokenPlaces(query: string): PlacedQuery {
  const places = { shelf: "", position: "" };
  return { query: extractShelfPosition(spellOutAnd(bareName(query)), places), ...places };
}

function takePhrases(text: string, phrase: RegExp): { rest: string; place: string } {
  let last = "";
  const rest = text.replace(phrase, (_, place: string) => {
    last = place
      .split(/\s+/)
      .map((part) => numberWords.get(part) ?? part)
      .join("");
    return " ";
  });
  return { rest, place: last };
}
