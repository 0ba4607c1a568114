/** Takes the years that somebody asks for out of a question. */
import { foldPlain } from "../../shared/text";
import { isSmallTalk, stripRequest, stripSmallTalk } from "./fillers";
import { longestKnownName, type SpokenNames } from "./names";
import {
  articleWords,
  decadePhrases,
  spanPairs,
  spanWords,
  timeWords,
  wordPattern,
  yearWords,
} from "./words";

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

const wrappedYear = `(?:${wordPattern([...timeWords, ...articleWords, ...yearWords])}\\s+)*(${YEAR})(?!\\S)`;
const yearWord = `(?:\\s+${wordPattern(yearWords)})?`;
const spans = [
  ...spanPairs.map(([before, amid]) => ({
    pattern: `${wordPattern(before)}\\s+${wrappedYear}${yearWord}\\s+${wordPattern(amid)}\\s+${wrappedYear}${yearWord}`,
    first: 0,
    last: 0,
  })),
  ...spanWords.map(({ words, ...span }) => ({
    ...span,
    pattern: `${wordPattern(words)}\\s+${wrappedYear}${yearWord}`,
  })),
].map((span) => ({ ...span, pattern: new RegExp(span.pattern) }));

interface Years {
  yearFrom: string;
  yearTo: string;
}

interface TimedQuestion {
  /** The folded question without its time. */
  rest: string;
  /** One year, as a word to look for: a title may have it too. */
  year: string;
  /** Several years, such as a decade. */
  years?: Years;
}

export function takeTimes(
  question: string,
  names: SpokenNames,
  isSaid: (words: string) => boolean,
): TimedQuestion {
  const timeless = { rest: question, year: "" };
  const time = findYears(question);
  const found = time?.found ?? year.exec(question);
  if (!found || isInName(found, names)) return timeless;
  const { 0: said, index } = found;
  const rest = foldPlain(`${question.slice(0, index)} ${question.slice(index + said.length)}`);
  if (!time) return { rest, year: said };
  // "The hits of the 80s" may be a part of a title.
  const isTitle = !isSmallTalk(rest) && isSaid(stripSmallTalk(stripRequest(question)));
  return isTitle ? timeless : { ...timeless, rest, years: time.years };
}

/** The years before, after or between others, or else a decade. */
function findYears(question: string): { found: RegExpExecArray; years: Years } | undefined {
  for (const { pattern, first, last } of spans) {
    const found = pattern.exec(question);
    if (!found) continue;
    const [, start, end = start] = found;
    const yearAt = (year: string | undefined, distance: number | undefined) =>
      distance === undefined ? "" : `${Number(year) + distance}`;
    return { found, years: { yearFrom: yearAt(start, first), yearTo: yearAt(end, last) } };
  }
  const found = decade.exec(question);
  const first = found && firstYears.get(found[0]);
  return first ? { found, years: { yearFrom: `${first}`, yearTo: `${first + 9}` } } : undefined;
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
