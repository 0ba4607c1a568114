/** Takes the years that somebody asks for out of a question. */
import { foldPlain } from "../../../../shared/text";
import { isSmallTalk, stripRequest, stripSmallTalk } from "./fillers";
import { longestKnownName, type SpokenNames } from "./names";
import { decadePhrases, timeWords, wordPattern, yearWords } from "./words";

const firstYears = new Map(
  decadePhrases.flatMap(({ phrases, names, first }) =>
    names.flatMap((name, place) =>
      phrases.map((phrase) => [foldPlain(phrase.replace("*", name)), first + place * 10] as const),
    ),
  ),
);
const decade = new RegExp(wordPattern([...firstYears.keys()]));
const YEAR = "(?:1[89]|20)\\d\\d";
/** A number alone may be a title as well. */
const year = new RegExp(
  `(?<=${wordPattern([...timeWords, ...yearWords])}\\s+)${YEAR}(?!\\S)|(?<!\\S)${YEAR}(?=\\s+${wordPattern(yearWords)})`,
);

export interface TimedQuestion {
  /** The folded question without its time. */
  rest: string;
  /** One year, as a word to look for: a title may have it too. */
  year: string;
  /** A decade. */
  years?: { yearFrom: string; yearTo: string };
}

export function takeTimes(
  question: string,
  names: SpokenNames,
  isSaid: (words: string) => boolean,
): TimedQuestion {
  const timeless = { rest: question, year: "" };
  const found = decade.exec(question) ?? year.exec(question);
  if (!found || isInName(found, names)) return timeless;
  const { 0: said, index } = found;
  const rest = foldPlain(`${question.slice(0, index)} ${question.slice(index + said.length)}`);
  const first = firstYears.get(said);
  if (first === undefined) return { rest, year: said };
  // "The hits of the 80s" may be a part of a title.
  const isTitle = !isSmallTalk(rest) && isSaid(stripSmallTalk(stripRequest(question)));
  return isTitle ? timeless : { ...timeless, rest, years: { yearFrom: `${first}`, yearTo: `${first + 9}` } };
}

/** A title that is nothing but the year is found by the year as well. */
function isInName(
  { 0: said, index, input }: RegExpExecArray,
  { tracks, albums, artists }: SpokenNames,
): boolean {
  return [tracks, albums, artists].some((known) => {
    const name = longestKnownName(input, known);
    const isMore = name !== undefined && (known === artists || name.length > said.length);
    return isMore && name.start <= index && name.start + name.length >= index + said.length;
  });
}
