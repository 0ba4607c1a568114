import { normalizeSearchText } from "../../../shared/text";

/** `start`: some name begins with the query. `text`: every word of the query occurs as a word. */
export type MatchMode = "start" | "text";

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
  return foldedMatch(
    candidates.map((candidate) => normalizeSearchText(candidate, nameMode)),
    foldQuery(query, mode, nameMode),
  );
}

export function nameMatches(name: unknown, query: string, mode?: MatchMode): boolean {
  return queryMatches([name], query, mode, true);
}

/** A query, folded once for any number of texts. */
export interface FoldedQuery {
  readonly text: string;
  readonly words: readonly string[];
  readonly mode: MatchMode;
}

export function foldQuery(query: string, mode?: MatchMode, nameMode = false): FoldedQuery {
  const text = normalizeSearchText(query, nameMode);
  return { text, words: text.split(" "), mode: queryMode(text, mode) };
}

/** `queryMatches` for texts that are folded already. The words may come from different candidates. */
export function foldedMatch(candidates: readonly string[], { text, words, mode }: FoldedQuery): boolean {
  if (text === "") return true;
  if (mode === "start") return candidates.some((candidate) => candidate.startsWith(text));
  return words.every((word) => candidates.some((candidate) => hasWord(candidate, word)));
}

export interface NameMatch {
  /** 0: some name is the query; 1: one begins with it; 2: they hold its words; 3: none of these. */
  rank: 0 | 1 | 2 | 3;
  /** The name that fits, as it is written. */
  name: string;
}

export function rankNameMatch(names: readonly unknown[], query: string, nameMode = false): NameMatch {
  return rankFoldedNames(
    names.map((name) => ({ name: String(name ?? ""), folded: normalizeSearchText(name, nameMode) })),
    foldQuery(query, undefined, nameMode),
  );
}

export interface FoldedName {
  readonly name: string;
  readonly folded: string;
}

/** `rankNameMatch` for names that are folded already. */
export function rankFoldedNames(names: readonly FoldedName[], { text, words }: FoldedQuery): NameMatch {
  if (text === "") return { rank: 0, name: "" };
  const same = names.find(({ folded }) => folded === text);
  if (same) return { rank: 0, name: same.name };
  const longer = names.find(({ folded }) => folded.startsWith(text));
  if (longer) return { rank: 1, name: longer.name };
  const holding = names.find(({ folded }) => words.every((word) => hasWord(folded, word)));
  if (holding) return { rank: 2, name: holding.name };
  if (words.every((word) => names.some(({ folded }) => hasWord(folded, word)))) {
    return { rank: 2, name: names.find(({ folded }) => folded !== "")?.name ?? "" };
  }
  return { rank: 3, name: "" };
}

/** Whether a query means the beginning of a name or a word inside the text. */
export interface MatchReport {
  mode: MatchMode;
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

/** Folded texts hold single spaces and nothing else between their words. */
function hasWord(text: string, word: string): boolean {
  for (let start = text.indexOf(word); start >= 0; start = text.indexOf(word, start + 1)) {
    const end = start + word.length;
    if ((start === 0 || text[start - 1] === " ") && (end === text.length || text[end] === " ")) return true;
  }
  return false;
}
