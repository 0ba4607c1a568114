import { bareName, foldText } from "../../../shared/text";

/** "12", "b 12" or "12 a 3". */
const NUMBER = "[a-z]?\\s*\\d+(?:\\s*[a-z]\\s*\\d+)?";
const SHELF = placePhrase("regalfach|fach|shelf|vak|casier|estante|полка|ραφι");
const POSITION = placePhrase("platznummer|platz|position|slot|plaats|позиция|θεση");

function placePhrase(words: string): RegExp {
  return new RegExp(`(?<!\\S)(?:${words})\\s*(${NUMBER})`, "g");
}

export interface PlacedQuery {
  /** The folded query without the places. */
  query: string;
  shelf: string;
  position: string;
}

/** Takes places out of a query, such as "Fach 12 Platz 3". */
export function takeSpokenPlaces(query: string): PlacedQuery {
  const shelf = takePhrases(foldText(bareName(query)), SHELF);
  const position = takePhrases(shelf.rest, POSITION);
  return { query: foldText(position.rest), shelf: shelf.number, position: position.number };
}

function takePhrases(query: string, phrase: RegExp): { rest: string; number: string } {
  let last = "";
  const rest = query.replace(phrase, (_, number: string) => {
    last = number.replace(/\s/g, "");
    return " ";
  });
  return { rest, number: last };
}
