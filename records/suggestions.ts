/** What inputs offer to complete, the most frequent value first. */
import { collatorFor } from "../shared/collate";
import { type Steps, takeAllSteps } from "../shared/steps";
import type { CatalogRow } from "./catalogue-kinds";
import { derived } from "./derived";
import { isCompilation } from "./display";
import type { MediaRecord } from "./record";

/** A hundred thousand values take a second, so whoever draws at the same time ranks them in steps. */
type RankingSteps = Steps<string[]>;

const VALUES_OF_STEP = 500;

/** The distinct texts as they stand: the most frequent first, equally frequent ones in the order of the language. */
export function rankSuggestions(values: Iterable<unknown>, locale?: string): string[] {
  return takeAllSteps(rankInSteps(values, locale));
}

/** Values in their order, and how often each of them occurs. */
interface Ranking {
  values: readonly string[];
  counts: Uint32Array;
}

/** A change of the collection leaves almost all values as frequent as they were, and so in the same order. */
const newestRankings = new Map<string, Ranking>();

/** With a name, the ranking is kept for the next one of that name. */
function* rankInSteps(values: Iterable<unknown>, locale = "de-DE", name?: string): RankingSteps {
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
  const countOf = (value: string) => Math.abs(counts.get(value) ?? 0);
  const compareValues = (a: string, b: string) =>
    countOf(b) - countOf(a) || compare(a, b) || (a < b ? -1 : 1);
  const { kept, others } = yield* splitInSteps(counts, newestRankings.get(name ?? ""));
  const sorted = yield* sortInSteps(others, compareValues);
  const ranked = yield* insertInSteps(kept, sorted, compareValues);
  if (name) {
    const ranking = { values: ranked, counts: new Uint32Array(ranked.length) };
    for (const [place, value] of ranked.entries()) {
      if (place % VALUES_OF_STEP === 0) yield;
      ranking.counts[place] = countOf(value);
    }
    newestRankings.set(name, ranking);
  }
  yield* groupInSteps(ranked);
  return ranked;
}

/** The values that keep their order, and all others. */
function* splitInSteps(
  counts: Map<string, number>,
  newest: Ranking = { values: [], counts: new Uint32Array() },
): Steps<{ kept: string[]; others: string[] }> {
  const kept: string[] = [];
  for (const [place, value] of newest.values.entries()) {
    if (place % VALUES_OF_STEP === 0) yield;
    const count = newest.counts[place] ?? 0;
    if (counts.get(value) !== count) continue;
    kept.push(value);
    // Its sign says that it has its place. Another set of so many texts would take longer than all the rest.
    counts.set(value, -count);
  }
  const others: string[] = [];
  let seen = 0;
  for (const [value, count] of counts) {
    seen += 1;
    if (seen % VALUES_OF_STEP === 0) yield;
    if (count > 0) others.push(value);
  }
  return { kept, others };
}

/** Puts sorted texts among others, with few comparisons when they are few. */
function* insertInSteps(
  texts: string[],
  inserted: string[],
  compare: (a: string, b: string) => number,
): RankingSteps {
  if (texts.length === 0) return inserted;
  const all: string[] = [];
  let next = 0;
  for (const text of inserted) {
    let [low, high] = [next, texts.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (compare(texts[middle] as string, text) < 0) low = middle + 1;
      else high = middle;
    }
    for (; next < low; next++) {
      all.push(texts[next] as string);
      if (next % VALUES_OF_STEP === 0) yield;
    }
    all.push(text);
  }
  return all.concat(texts.slice(next));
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
  const rank = (name: string, valuesOf: (record: MediaRecord) => Iterable<unknown>) =>
    rankInSteps(eachValue(records, valuesOf), locale, `${name} ${compilationArtists} ${locale}`);
  return {
    artist: rank("artist", (record) => {
      if (!compilationArtists && isCompilation(record)) return [];
      // An artist counts once for each medium, however many of its tracks name them.
      return new Set([record.artist, ...record.tracks.map(({ artist }) => artist)]);
    }),
    album: rank("album", ({ title, series }) => [title, series]),
    track: rank("track", ({ tracks }) => tracks.flatMap(({ title, group }) => [title, group])),
    mapping: rank("mapping", ({ artist, title }) => [artist, title]),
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
  const near = optionsLike(text, options);
  const equallyLong = near.filter(({ length }) => length === text.length);
  if (optionsFrom(text, equallyLong, locale).length > 0) return "";
  // Mostly one of the first will do.
  for (let place = 0; place < near.length; place += VALUES_OF_STEP) {
    const [first] = optionsFrom(text, near.slice(place, place + VALUES_OF_STEP), locale);
    if (first !== undefined) return first;
  }
  return "";
}

/** Those that begin with the text. */
function optionsFrom(text: string, options: readonly string[], locale: string): string[] {
  const long = options.filter((option) => option.length >= text.length);
  // One long text is folded far sooner than many short ones.
  const starts = [text, ...long.map((option) => option.slice(0, text.length))].join("\n");
  const [typed, ...found] = foldCase(starts, locale).split("\n");
  return long.filter((_, place) => found[place] === typed);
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
