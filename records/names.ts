import { andSpellings, soughtWords, spellOutAnd } from "../shared/and-words";
import { halfWordSpellings, normalizeSearchText } from "../shared/text";

const SPACE = 0x20;

/**
 * `start`: some name begins with the query. `text`: every word of the query occurs as a word. `half`: every word of the
 * query begins some word, as the words of somebody who is still typing do.
 */
export type MatchMode = "start" | "text" | "half";

/** A single typed letter always searches the beginnings of names. */
export function queryMode(query: string, mode?: MatchMode): MatchMode {
  return isOneCharacter(normalizeSearchText(query)) ? "start" : (mode ?? "text");
}

export function queryMatches(
  candidates: readonly unknown[],
  query: string,
  mode?: MatchMode,
  nameMode = false,
): boolean {
  return linesMatch([foldLines(candidates, nameMode)], foldQuery(query, mode, nameMode));
}

export function nameMatches(name: unknown, query: string, mode?: MatchMode): boolean {
  return queryMatches([name], query, mode, true);
}

/** A query, folded once for any number of texts. */
export interface FoldedQuery {
  readonly text: string;
  /** The text as a line of folded names begins with it; the first of them has no "and". */
  readonly beginnings: readonly [string, ...string[]];
  readonly words: readonly SoughtWord[];
  readonly mode: MatchMode;
}

interface SoughtWord {
  readonly text: string;
  /** How a word may begin that is only half there, with what stands before it; nothing for whole words. */
  readonly beginnings?: readonly string[];
}

export function foldQuery(query: string, mode?: MatchMode, nameMode = false): FoldedQuery {
  const text = normalizeSearchText(spellOutAnd(query), nameMode);
  const [first = "", ...others] = andSpellings(text).map((spelling) => `\n${spelling}`);
  const folded = { text, beginnings: [first, ...others], mode: queryMode(text, mode) } as const;
  if (folded.mode !== "half") return { ...folded, words: soughtWords(text).map((word) => ({ text: word })) };
  const halves = soughtWords(text).map((word, place, words) => {
    // On its way to a name that is folded into one word.
    const spellings = word === "d" && words[place - 1] === "ac" ? ["d", "acd"] : halfWordSpellings(word);
    return { text: word, beginnings: spellings.flatMap((spelling) => [` ${spelling}`, `\n${spelling}`]) };
  });
  return { ...folded, words: halves };
}

/**
 * Folded names as one text with a line end before and behind each. Such a text is searched much faster than a list, and
 * a collection has millions of names.
 */
export function foldLines(names: readonly unknown[], nameMode = false): string {
  return joinLines(names.map((name) => normalizeSearchText(name, nameMode)));
}

/** Text that is joined from a list takes less memory than text that is put together piece by piece. */
export function joinLines(lines: readonly string[]): string {
  return ["", ...lines, ""].join("\n");
}

/** `queryMatches` for names that are folded already. The words may come from different names. */
export function linesMatch(texts: readonly string[], query: FoldedQuery): boolean {
  const { text, beginnings, words, mode } = query;
  if (text === "") return true;
  if (mode === "start") {
    return texts.some((lines) => beginnings.some((beginning) => lines.includes(beginning)));
  }
  return words.every((word) => texts.some((lines) => hasWord(lines, word)));
}

export interface NameMatch {
  /** 0: some name is the query; 1: one begins with it; 2: they hold its words; 3: none of these. */
  rank: 0 | 1 | 2 | 3;
  /** The name that fits, as it is written. */
  name: string;
}

export function rankNameMatch(names: readonly unknown[], query: string, nameMode = false): NameMatch {
  return rankNames(names, foldQuery(query, undefined, nameMode), nameMode);
}

/** `rankNameMatch` for a query that is folded already. */
export function rankNames(names: readonly unknown[], query: FoldedQuery, nameMode = false): NameMatch {
  const { rank, line } = rankLines(foldLines(names, nameMode), query);
  return { rank, name: String(names[line] ?? "") };
}

/** `rankNameMatch` for names that are folded already; it gives the number of the line that fits, or -1. */
export function rankLines(
  lines: string,
  { text, beginnings, words }: FoldedQuery,
): { rank: NameMatch["rank"]; line: number } {
  if (text === "") return { rank: 0, line: -1 };
  let longer = -1;
  for (const beginning of beginnings) {
    const start = lines.indexOf(beginning);
    if (start < 0) continue;
    const same = lines.indexOf(`${beginning}\n`, start);
    if (same >= 0) return { rank: 0, line: lineAt(lines, same) };
    if (longer < 0) longer = start;
  }
  if (longer >= 0) return { rank: 1, line: lineAt(lines, longer) };
  if (!words.every((word) => hasWord(lines, word))) return { rank: 3, line: -1 };
  // The line end before the first name counts too.
  const [first] = words;
  if (first && words.length === 1) return { rank: 2, line: lineAt(lines, findWord(lines, first)) - 1 };
  const names = lines.slice(1, -1).split("\n");
  const holding = names.findIndex((name) => words.every((word) => hasWord(`\n${name}\n`, word)));
  return { rank: 2, line: holding >= 0 ? holding : names.findIndex((name) => name !== "") };
}

function lineAt(lines: string, index: number): number {
  let line = 0;
  for (let end = lines.indexOf("\n"); end < index; end = lines.indexOf("\n", end + 1)) line++;
  return line;
}

/** Whether a query means the beginning of a name or a word inside the text. */
export interface MatchReport {
  mode: Exclude<MatchMode, "half">;
  /** Both modes find something, and not the same: the user is asked. */
  ambiguous: boolean;
  startCount: number;
  textCount: number;
}

export function buildMatchReport(
  query: string,
  startHits: readonly string[],
  textHits: readonly string[],
  startCount: number = startHits.length,
  textCount: number = textHits.length,
): MatchReport {
  const folded = normalizeSearchText(query);
  if (isOneCharacter(folded)) return { mode: "start", ambiguous: false, startCount, textCount };
  const [starts, texts] = [new Set(startHits), new Set(textHits)];
  const differ =
    startCount !== textCount || starts.size !== texts.size || startHits.some((hit) => !texts.has(hit));
  return {
    mode: startCount > 0 && textCount === 0 ? "start" : "text",
    ambiguous: folded !== "" && startCount > 0 && textCount > 0 && differ,
    startCount,
    textCount,
  };
}

function isOneCharacter(text: string): boolean {
  return text.length <= 2 && [...text].length === 1;
}

/** Where the word stands first, or -1. Between words of folded lines are single spaces and line ends, nothing else. */
function findWord(lines: string, { text: word, beginnings }: SoughtWord): number {
  if (beginnings) {
    const found = beginnings.map((beginning) => lines.indexOf(beginning)).filter((index) => index >= 0);
    return found.length > 0 ? Math.min(...found) + 1 : -1;
  }
  let start = lines.indexOf(word);
  while (start >= 0) {
    if (lines.charCodeAt(start - 1) <= SPACE && lines.charCodeAt(start + word.length) <= SPACE) break;
    start = lines.indexOf(word, start + 1);
  }
  return start;
}

function hasWord(lines: string, word: SoughtWord): boolean {
  if (word.beginnings) return word.beginnings.some((beginning) => lines.includes(beginning));
  return findWord(lines, word) >= 0;
}
