/** The titles and artists of the collection, as a person says them. */
import { isAnd } from "../../shared/and-words";
import { type Steps, takeAllSteps } from "../../shared/steps";
import { foldPlain } from "../../shared/text";
import { derived } from "../derived";
import type { MediaRecord } from "../record";
import { isSmallTalk, stripClosing, stripSmallTalk } from "./fillers";
import { articleWords, neverNames, wordPattern } from "./words";

export interface KnownName {
  /** As it was found, folded. */
  value: string;
  /** Its place in the folded text. */
  start: number;
  length: number;
}

/** Folded, each once. */
export interface SpokenNames {
  tracks: ReadonlySet<string>;
  albums: ReadonlySet<string>;
  /** Whole names. */
  people: ReadonlySet<string>;
  /** The same in all ways to say them. */
  artists: ReadonlySet<string>;
}

const article = new RegExp(`^${wordPattern(articleWords)}\\s+`);
const refused = new Set(neverNames.map(foldPlain));

/** What a question may name of a medium, folded. */
const namesOf = derived(({ title, artist, book, tracks }: MediaRecord) => {
  const people = [artist, book?.author, book?.editor];
  for (const track of tracks) people.push(track.artist, track.lead_actor);
  return {
    album: foldPlain(title),
    tracks: tracks.map((track) => foldPlain(track.title)),
    people: [...new Set(people.filter(Boolean))].map(foldPlain),
  };
});

/** All that a medium says of itself, as words between spaces. */
const wordsSaidBy = derived((record: MediaRecord) => {
  const { album, tracks } = namesOf(record);
  return ` ${[album, foldPlain(record.artist), ...tracks].join(" ")} `;
});

const gathered = new WeakMap<readonly MediaRecord[], SpokenNames>();

export function gatherNames(records: readonly MediaRecord[]): SpokenNames {
  return gathered.get(records) ?? takeAllSteps(gatherStepwise(records));
}

function* gatherStepwise(records: readonly MediaRecord[]): Steps<SpokenNames> {
  const [tracks, albums, people, artists] = Array.from({ length: 4 }, () => new Set<string>());
  const names = { tracks, albums, people, artists } as Record<keyof SpokenNames, Set<string>>;
  for (const record of records) {
    const said = namesOf(record);
    names.albums.add(said.album);
    for (const track of said.tracks) names.tracks.add(track);
    for (const person of said.people) {
      names.people.add(person);
      for (const spelling of spellings(person)) names.artists.add(spelling);
    }
    yield;
  }
  gathered.set(records, names);
  return names;
}

/** Works out what the answer to a question needs, while the person is still asking it. */
export function* prepareQuestion(records: readonly MediaRecord[]): Generator<unknown, void> {
  if (!gathered.has(records)) yield* gatherStepwise(records);
  for (const record of records) yield wordsSaidBy(record);
}

/** An artist is also known without the article. */
function spellings(name: string): string[] {
  return [name, name === "creedence clearwater revival" ? "ccr" : name.replace(article, "")];
}

/** The longest of the names that a folded text says in whole words. */
export function longestKnownName(text: string, names: ReadonlySet<string>): KnownName | undefined {
  const words = text.split(" ");
  let best: KnownName | undefined;
  let start = 0;
  for (const [first, word] of words.entries()) {
    for (let end = words.length; end > first; end--) {
      const value = words.slice(first, end).join(" ");
      if (value.length < 2 || value.length <= (best?.length ?? 0)) break;
      if (!names.has(value) || refused.has(value) || isSmallTalk(value)) continue;
      best = { value, start, length: value.length };
    }
    start += word.length + 1;
  }
  return best;
}

/*
 * Some names have only words of questions, such as "Something" or "The Who". They count where a name is expected, and
 * nothing else is said there.
 */

/**
 * Such a name at the end of a question: whatever asks for it stands before. Only a name of several words can be told from
 * the question when more follows, as in "Is So What here?".
 */
export function findLastSmallName(question: string, names: ReadonlySet<string>): string | undefined {
  const words = stripClosing(question).split(" ");
  const isName = (name: string) => names.has(name) && !refused.has(name);
  const endings = words.map((_, place) => words.slice(place));
  const beginnings = endings.flatMap((said) => said.slice(2).map((_, more) => said.slice(0, -1 - more)));
  return [...endings, ...beginnings].map((said) => said.join(" ")).find(isName);
}

/** Such a name behind a word that leads to an artist. */
export function findFirstSmallName(text: string, names: ReadonlySet<string>): string | undefined {
  const words = text.split(" ");
  for (let end = words.length; end > 0; end--) {
    const name = words.slice(0, end).join(" ");
    if (names.has(name) && !refused.has(name) && words.slice(end).every(isSmallTalk)) return name;
  }
  return undefined;
}

/** The artist whose whole name is said, or else the part of a name that is. */
export function findArtist(text: string, names: SpokenNames): string | undefined {
  return (
    longestKnownName(text, names.artists)?.value ??
    findFirstSmallName(text, names.artists) ??
    findPartOfArtist(text, names)
  );
}

/** The words of somebody's name that make up the text, as the collection writes them. */
export function findPartOfArtist(text: string, { people }: SpokenNames): string | undefined {
  const words = stripSmallTalk(text);
  if (words === "") return undefined;
  const said = words.split(" ");
  for (const artist of people) {
    const name = artist.split(" ");
    const parts = said.map((word) => name.find((part) => isSameWord(word, part)));
    if (parts.every((part) => part !== undefined)) return parts.join(" ");
  }
  return undefined;
}

/** Russian and Greek names have other endings after "of". */
function isSameWord(said: string, word: string): boolean {
  if (said === word) return true;
  const stem = Math.max(said.length, word.length) - 3;
  return (
    stem > 3 && /^[\p{Script=Greek}\p{Script=Cyrillic}]/u.test(word) && said.startsWith(word.slice(0, stem))
  );
}

/** Whether some medium says all words of a folded text. */
export function isSaidByRecord(text: string, records: readonly MediaRecord[]): boolean {
  const words = text.split(" ").map((word) => ` ${word} `);
  return records.some((record) => words.every((word) => wordsSaidBy(record).includes(word)));
}

/**
 * A folded question as the collection writes its names: with "&", of which folding leaves nothing, in place of a word for
 * it, and without the ending of "Lindenbergs".
 */
export function writeNames(question: string, records: readonly MediaRecord[]): string {
  const isSaid = (phrase: string) => records.some((record) => wordsSaidBy(record).includes(` ${phrase} `));
  const words = question.split(" ").filter((word, place, all) => {
    const [before, after] = [all[place - 1], all[place + 1]];
    return !isAnd(word, place, all) || isSaid(`${before} ${word} ${after}`) || !isSaid(`${before} ${after}`);
  });
  const isEnded = (word: string) =>
    word.length > 4 && word.endsWith("s") && !isSmallTalk(word) && !isSaid(word) && isSaid(word.slice(0, -1));
  return words.map((word) => (isEnded(word) ? word.slice(0, -1) : word)).join(" ");
}

/** Takes a name out of a folded text where it stands first. */
export function removeNamePhrase(text: string, name: string): string {
  return name === "" ? text : ` ${text} `.replace(` ${name} `, " ").trim();
}
