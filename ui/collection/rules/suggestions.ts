/** What inputs offer to complete, the most frequent value first. */
import { collatorFor } from "../../../shared/collate";
import { type Steps, takeAllSteps } from "../../../shared/steps";
import type { CatalogRow } from "./catalogue-kinds";
import { derived } from "./derived";
import { isCompilation } from "./display";
import type { MediaRecord } from "./record";

/** A hundred thousand values take a second, so whoever draws at the same time ranks them in steps. */
export type RankingSteps = Steps<string[]>;

const VALUES_OF_STEP = 500;

/** The distinct texts as they stand: the most frequent first, equally frequent ones in the order of the language. */
export function rankSuggestions(values: Iterable<unknown>, locale?: string): string[] {
  return takeAllSteps(rankInSteps(values, locale));
}

function* rankInSteps(values: Iterable<unknown>, locale = "de-DE"): RankingSteps {
  const counts = new Map<string, number>();
  let seen = 0;
  for (const value of values) {
    seen += 1;
    if (seen % VALUES_OF_STEP === 0) yield;
    if (typeof value === "string" && /\S/.test(value) && !/[\r\n\t]/.test(value)) {
      counts.set(value, (counts.get(value) ?? 0) + 1);
    }
  }
  const { compare } = collatorFor(locale);
  const countOf = (value: string) => counts.get(value) ?? 0;
  const ranked = yield* sortInSteps(
    [...counts.keys()],
    (a, b) => countOf(b) - countOf(a) || compare(a, b) || (a < b ? -1 : 1),
  );
  yield* groupInSteps(ranked);
  return ranked;
}

function* sortInSteps(texts: string[], compare: (a: string, b: string) => number): RankingSteps {
  if (texts.length <= VALUES_OF_STEP) return texts.sort(compare);
  const middle = texts.length >> 1;
  const first = yield* sortInSteps(texts.slice(0, middle), compare);
  const second = yield* sortInSteps(texts.slice(middle), compare);
  yield;
  const merged: string[] = [];
  let [left, right] = [0, 0];
  while (left < first.length && right < second.length) {
    const [a, b] = [first[left] as string, second[right] as string];
    if (compare(a, b) < 0) {
      merged.push(a);
      left += 1;
    } else {
      merged.push(b);
      right += 1;
    }
    if (merged.length % VALUES_OF_STEP === 0) yield;
  }
  return merged.concat(first.slice(left), second.slice(right));
}

/** The lists that the collection offers; `mapping` finds a medium by whatever it is called. */
export interface SuggestionLists {
  artist: RankingSteps;
  album: RankingSteps;
  track: RankingSteps;
  mapping: RankingSteps;
}

/** Each list is worked out only as far as its steps are taken. */
export function suggestionLists(
  records: readonly MediaRecord[],
  compilationArtists: boolean,
  locale?: string,
): SuggestionLists {
  const rank = (valuesOf: (record: MediaRecord) => Iterable<unknown>) =>
    rankInSteps(eachValue(records, valuesOf), locale);
  return {
    artist: rank((record) => {
      if (!compilationArtists && isCompilation(record)) return [];
      // An artist counts once for each medium, however many of its tracks name them.
      return new Set([record.artist, ...record.tracks.map(({ artist }) => artist)]);
    }),
    album: rank(({ title, series }) => [title, series]),
    track: rank(({ tracks }) => tracks.flatMap(({ title, group }) => [title, group])),
    mapping: rank(({ artist, title }) => [artist, title]),
  };
}

/** What the search in the Discogs catalogue offers: all that its rows say. */
export function catalogSuggestions(rows: readonly CatalogRow[], locale?: string): RankingSteps {
  const values = eachValue(rows, (row) => [
    ...[row.Artist, row.Title, row.Format, row.Released, row.Label, row["Catalog#"]],
    ...row.tracks.flatMap(({ title, artist, group }) => [title, artist, group]),
  ]);
  return rankInSteps(values, locale);
}

function* eachValue<Item>(
  items: readonly Item[],
  valuesOf: (item: Item) => Iterable<unknown>,
): Iterable<unknown> {
  for (const item of items) yield* valuesOf(item);
}

/** The first option that goes on where the text ends; empty when there is none or the text is one itself. */
export function completeSuggestion(text: string, options: readonly string[], locale = "de-DE"): string {
  if (text.trim() === "") return "";
  const near = optionsLike(text, options).filter((option) => option.length >= text.length);
  // One long text is folded far sooner than many short ones.
  const starts = [text, ...near.map((option) => option.slice(0, text.length))].join("\n");
  const [typed, ...found] = foldCase(starts, locale).split("\n");
  const matches = near.filter((_, place) => found[place] === typed);
  return matches.some(({ length }) => length === text.length) ? "" : (matches[0] ?? "");
}

/** Each keystroke may meet a quarter of a million titles, most of which begin with another letter than the first. */
const optionsByLetter = derived((_options: readonly string[]) => new Map<string, string[]>());

function* groupInSteps(options: readonly string[]): Generator<undefined, void> {
  const groups = optionsByLetter(options);
  for (const [place, option] of options.entries()) {
    if (place % VALUES_OF_STEP === 0) yield;
    const letter = firstLetter(option);
    const group = groups.get(letter);
    if (group) group.push(option);
    else groups.set(letter, [option]);
  }
}

function optionsLike(text: string, options: readonly string[]): readonly string[] {
  const groups = optionsByLetter(options);
  // Only lists that were ranked here are grouped already.
  if (groups.size === 0) for (const _ of groupInSteps(options));
  return groups.get(firstLetter(text)) ?? [];
}

function firstLetter(text: string): string {
  return text.charAt(0).toUpperCase();
}

/** A half-typed Greek word may end in another sigma than the whole word has in that place. */
function foldCase(text: string, locale: string): string {
  return text.toLocaleLowerCase(locale).replaceAll("ς", "σ");
}
