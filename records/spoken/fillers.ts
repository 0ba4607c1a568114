/** Tells what is asked for from how it is asked. */
import { foldPlain } from "../../shared/text";
import * as words from "./words";

const { wordPattern } = words;
const beginning = (phrases: readonly string[]) => new RegExp(`^${wordPattern(phrases)}\\s+(?=\\S)`);
const folded = (phrases: readonly string[]) => new Set(phrases.map(foldPlain));

const request = new RegExp(`^(?:${words.requestPhrases.join("|")})\\s+(?=\\S)`);
const leadIn = beginning(words.leadIns);
const opening = beginning([...words.fillerWords, ...words.looseWords]);
const closing = new RegExp(`(?<=\\S)\\s+${wordPattern([...words.closingPhrases, ...words.looseWords])}$`);
const emptyWords = folded(words.emptyWords);
const smallWords = folded(
  [
    ...words.questionWords,
    ...words.looseWords,
    ...words.fillerWords,
    ...words.byWords,
    ...words.looseByWords,
    ...words.shelfWords,
    ...words.timeWords,
    ...words.yearWords,
    ...words.closingPhrases,
    ...words.leadIns,
    ...Object.values(words.spokenMediaKinds).flat(),
    ...words.looseKinds.flatMap((loose) => loose.words),
  ].flatMap((phrase) => phrase.split(" ")),
);

/** Whether a folded text has only words of questions, by which no medium is looked for. */
export function isSmallTalk(text: string): boolean {
  return text.split(" ").every((word) => smallWords.has(word));
}

/** Takes away the words at both ends that name nothing. */
export function stripSmallTalk(text: string): string {
  const words = text.split(" ");
  const first = words.findIndex((word) => !smallWords.has(word));
  return first < 0
    ? ""
    : words.slice(first, words.findLastIndex((word) => !smallWords.has(word)) + 1).join(" ");
}

/** Takes away how a folded question ends. */
export function stripClosing(text: string): string {
  const shorter = text.replace(closing, "");
  return shorter === text ? text : stripClosing(shorter);
}

/** Takes away how a folded question begins, and what was said before that. */
export function stripRequest(text: string): string {
  const begun = text.replace(request, "");
  if (begun !== text) return begun;
  const shorter = leadIn.test(text) ? text.replace(leadIn, "") : text.replace(opening, "");
  return shorter === text ? text : stripRequest(shorter);
}

/** Leaves of a question what is asked for. */
export function stripSpokenFillers(text: string): string {
  let rest = foldPlain(text);
  for (let last = ""; rest !== last; ) {
    last = rest;
    rest = rest.replace(request, "").replace(opening, "").replace(closing, "").trim();
  }
  return emptyWords.has(rest) ? "" : rest;
}
