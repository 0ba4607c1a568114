/** Turns a spoken question into a search. The names in the collection tell its titles and artists apart. */
import { foldText } from "../../../shared/text";
import type { MediaKind } from "./kinds";
import type { MediaRecord } from "./record";
import { parseSpokenMediaKind, withoutKind } from "./spoken-kinds";
import { extractShelfPosition } from "./spoken-places";
import * as words from "./spoken-words";

export interface SpokenQuery {
  query: string;
  artist: string;
  track: string;
  album: string;
  kind: MediaKind | "all";
  shelf: string;
  position: string;
}

const nothing: SpokenQuery = {
  query: "",
  artist: "",
  track: "",
  album: "",
  kind: "all",
  shelf: "all",
  position: "",
};

const pattern = (phrases: readonly string[]) => new RegExp(words.wordPattern(phrases), "g");
const folded = (phrases: readonly string[]) => new Set(phrases.map(foldText));

const request = new RegExp(`^(?:${words.requestPhrases.join("|")})\\s+(?=\\S)`);
const opening = new RegExp(`^${words.wordPattern([...words.fillerWords, ...words.looseWords])}\\s+(?=\\S)`);
const closing = new RegExp(
  `(?<=\\S)\\s+${words.wordPattern([...words.closingPhrases, ...words.looseWords])}$`,
);
const article = new RegExp(`^${words.wordPattern(words.articleWords)}\\s+`);
const separators = pattern([...words.byWords, ...words.looseByWords]);
const leadingBy = new RegExp(`^${words.wordPattern([...words.byWords, ...words.looseByWords])}\\s+(?=\\S)`);
const albumCue = new RegExp(words.wordPattern(words.albumCues));
const songCue = new RegExp(words.wordPattern(words.songCues));
const looseByWords = folded(words.looseByWords);
const emptyWords = folded(words.emptyWords);
const neverNames = folded(words.neverNames);
/** None of them, nor all together, is what a medium is looked for by. */
const smallWords = folded([
  ...words.questionWords,
  ...words.looseWords,
  ...words.fillerWords,
  ...words.byWords,
  ...words.looseByWords,
  ...words.closingPhrases.flatMap((phrase) => phrase.split(" ")),
  ...Object.values(words.spokenMediaKinds).flat(),
]);
const isSmall = (text: string) => text.split(" ").every((word) => smallWords.has(word));

export interface KnownName {
  /** As it was found, folded. */
  value: string;
  /** Its place in the folded text. */
  start: number;
  length: number;
}

/** The longest of the names that a text says in whole words. An artist is also known without the article. */
export function longestKnownName(
  text: string,
  names: Iterable<string>,
  artistMode = false,
): KnownName | undefined {
  const padded = ` ${foldText(text)} `;
  let best: KnownName | undefined;
  for (const name of names) {
    for (const value of spellings(foldText(name), artistMode)) {
      if (value.length < 2 || value.length <= (best?.length ?? 0) || neverNames.has(value)) continue;
      const start = padded.indexOf(` ${value} `);
      if (start >= 0 && !isSmall(value)) best = { value, start, length: value.length };
    }
  }
  return best;
}

function spellings(name: string, artistMode: boolean): string[] {
  if (!artistMode) return [name];
  const short = name === "creedence clearwater revival" ? "ccr" : name.replace(article, "");
  return short === name ? [name] : [name, short];
}

/** Leaves of a question what is asked for. */
export function stripSpokenFillers(text: string): string {
  let rest = foldText(text);
  for (let last = ""; rest !== last; ) {
    last = rest;
    rest = rest.replace(request, "").replace(opening, "").replace(closing, "").trim();
  }
  return emptyWords.has(rest) ? "" : rest;
}

export function parseVoiceQuery(text: string, records: readonly MediaRecord[]): SpokenQuery {
  const asked = { ...nothing };
  const question = foldText(text);
  if (question === "" || question === "abbruch") return asked;
  const rest = stripRequest(extractShelfPosition(question, asked));
  const names = gatherNames(records);
  const title = findTitles(rest, names);
  const knownArtist = longestKnownName(rest, names.artists, true);

  const spans = [title.track, title.album, knownArtist].filter((name) => name !== undefined);
  asked.kind = parseSpokenMediaKind(spans.reduce(withoutName, question)) ?? "all";
  const separator = findSeparator(rest, spans, names.artists);
  const titlePart = separator ? rest.slice(0, separator.start) : rest;
  const artistPart = separator ? rest.slice(separator.end) : "";
  const { track, album } = separator ? findTitles(titlePart, names) : title;

  const tidy = (part: string) => {
    const left = stripSpokenFillers(asked.kind === "all" ? part : withoutKind(part, asked.kind));
    const named = stripSpokenFillers(left.replace(leadingBy, ""));
    return isSmall(named) ? "" : named;
  };
  if (separator) {
    asked.artist = findArtist(artistPart, names.artists) ?? tidy(artistPart);
  } else if (knownArtist && !isWithin(knownArtist, track) && !isWithin(knownArtist, album)) {
    asked.artist = knownArtist.value;
  }

  const asksForAlbum = albumCue.test(rest);
  const asksForSong = songCue.test(rest);
  if (asksForAlbum) {
    asked.album = album?.value ?? "";
    if (asksForSong && track && track.value !== album?.value) asked.track = track.value;
  } else if (track && (asksForSong || track.length >= (album?.length ?? 0))) {
    asked.track = track.value;
  } else {
    asked.album = album?.value ?? "";
  }

  const ofArtist = separator ? "" : asked.artist;
  const left = tidy([ofArtist, asked.track, asked.album].reduce(removeNamePhrase, titlePart));
  const onlyArtist = asked.track === "" && asked.album === "";
  if (left !== "" && onlyArtist && asksForAlbum) {
    asked.album = left;
  } else if (left !== "" && onlyArtist && asksForSong) {
    asked.track = left;
  } else if (left !== "") {
    // More was said than the name that is known, which may be a word of another one. All words together find both.
    asked.query = tidy(titlePart);
    asked.track = "";
    asked.album = "";
    if (!separator) {
      const artist = findPartOfArtist(asked.query, names.artists) ?? asked.query;
      // As it is written in the collection it is found among all words.
      asked.artist = artist === asked.query ? "" : artist;
      if (asked.artist !== "") asked.query = "";
    }
  }

  const isEmpty = Object.entries(nothing).every(
    ([name, value]) => asked[name as keyof SpokenQuery] === value,
  );
  if (isEmpty) asked.query = stripSpokenFillers(question) || question;
  return asked;
}

/** Takes away how the question begins, and what was said before that. */
function stripRequest(text: string): string {
  const begun = text.replace(request, "");
  if (begun !== text) return begun;
  const calm = text.replace(opening, "");
  return calm === text ? text : stripRequest(calm);
}

interface Names {
  tracks: ReadonlySet<string>;
  albums: ReadonlySet<string>;
  artists: ReadonlySet<string>;
}

function gatherNames(records: readonly MediaRecord[]): Names {
  const names = { tracks: new Set<string>(), albums: new Set<string>(), artists: new Set<string>() };
  for (const { title, artist, book, tracks } of records) {
    names.albums.add(title);
    names.artists.add(artist);
    for (const person of [book?.author, book?.editor]) if (person) names.artists.add(person);
    for (const track of tracks) {
      names.tracks.add(track.title);
      for (const person of [track.artist, track.lead_actor]) if (person) names.artists.add(person);
    }
  }
  return names;
}

function findTitles(text: string, { tracks, albums }: Names) {
  return { track: longestKnownName(text, tracks), album: longestKnownName(text, albums) };
}

/** The last word that leads to the artist and is no part of a known name. */
function findSeparator(
  text: string,
  spans: readonly KnownName[],
  artists: ReadonlySet<string>,
): { start: number; end: number } | undefined {
  for (const { 0: word, index: start } of [...text.matchAll(separators)].reverse()) {
    const end = start + word.length;
    const following = stripSpokenFillers(text.slice(end));
    const isInside = spans.some((span) => start >= span.start && start < span.start + span.length);
    // "From the album" leads to no artist.
    if (isInside || isSmall(following) || new RegExp(`^ (?:\\S+ )?${albumCue.source}`).test(text.slice(end)))
      continue;
    if ((start > 0 && !looseByWords.has(word)) || findArtist(following, artists)) return { start, end };
  }
  return undefined;
}

/** The artist whose whole name is said, or else the part of a name that is. */
function findArtist(text: string, artists: ReadonlySet<string>): string | undefined {
  return longestKnownName(text, artists, true)?.value ?? findPartOfArtist(text, artists);
}

function findPartOfArtist(text: string, artists: ReadonlySet<string>): string | undefined {
  const said = stripSpokenFillers(text).split(" ");
  for (const artist of artists) {
    const name = foldText(artist).split(" ");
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

function isWithin(name: KnownName, other: KnownName | undefined): boolean {
  return (
    other !== undefined && name.start >= other.start && name.start + name.length <= other.start + other.length
  );
}

function withoutName(text: string, { value }: KnownName): string {
  return removeNamePhrase(text, value);
}

function removeNamePhrase(text: string, name: string): string {
  return name === "" ? text : ` ${text} `.replace(` ${name} `, " ").trim();
}
