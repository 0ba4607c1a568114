/** Turns a spoken question into a search. The names in the collection tell its titles and artists apart. */
import { foldPlain } from "../../shared/text";
import type { MediaKind } from "../kinds";
import type { MediaRecord } from "../record";
import { isSmallTalk, stripRequest, stripSmallTalk, stripSpokenFillers } from "./fillers";
import { parseSpokenMediaKind, withoutKind } from "./kinds";
import {
  findArtist,
  findFirstSmallName,
  findLastSmallName,
  findPartOfArtist,
  gatherNames,
  isSaidByRecord,
  type KnownName,
  longestKnownName,
  removeNamePhrase,
  type SpokenNames,
  writeNames,
} from "./names";
import { findNumberedWork } from "./numbered-works";
import { extractShelfPosition } from "./places";
import { takeTimes } from "./times";
import * as words from "./words";

export interface SpokenQuery {
  query: string;
  artist: string;
  track: string;
  album: string;
  kind: MediaKind | "all";
  shelf: string;
  position: string;
  /** Only where a decade was named. */
  yearFrom?: string;
  yearTo?: string;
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

const byWords = words.wordPattern([...words.byWords, ...words.looseByWords]);
const looseByWords = new Set(words.looseByWords.map(foldPlain));
const leadingBy = new RegExp(`^${byWords}\\s+(?=\\S)`);
const albumCue = new RegExp(words.wordPattern(words.albumCues));
const songCue = new RegExp(words.wordPattern(words.songCues));
/** "Which album is it on" asks for what holds a song, and names no album. */
const unknownAlbum = new RegExp(`${words.wordPattern(words.whichWords)} ${albumCue.source}`);
const unknownMedium = new RegExp(`${words.wordPattern(words.whichWords)} (\\S+)`);
/** "From the album" leads to no artist. */
const albumNext = new RegExp(`^ (?:\\S+ )?${albumCue.source}`);

export function parseVoiceQuery(text: string, records: readonly MediaRecord[]): SpokenQuery {
  const question = writeNames(foldPlain(text), records);
  if (question === "" || question === "abbruch") return { ...nothing };
  const names = gatherNames(records);
  const asked = { ...nothing };
  // A shelf is a key.
  const placeless = writeNames(foldPlain(extractShelfPosition(text, asked)), records);
  const { year, years, ...timeless } = takeTimes(placeless, names, (words) => isSaidByRecord(words, records));
  const rest = stripRequest(timeless.rest);
  const collection = { names, records };
  const work = findNumberedWork(rest, names, records);
  let named: Named = work
    ? { ...noName, ...work, kind: parseSpokenMediaKind(question) ?? "all" }
    : findNamed(question, keepTelling(rest, text, records), collection);
  // Words that no medium says may be all that was asked for.
  if (year === "" && !years && !isNamed(named)) named = findNamed(question, rest, collection);
  Object.assign(asked, named, years);
  if (asked.kind === "all") asked.kind = findLooseKind(question, named, records);
  asked.query = [asked.query, year].filter(Boolean).join(" ");
  const isEmpty = Object.keys(asked).every(
    (name) => asked[name as keyof SpokenQuery] === nothing[name as keyof SpokenQuery],
  );
  if (isEmpty) asked.query = stripSpokenFillers(question) || question;
  return asked;
}

const looseKinds = words.looseKinds.map(({ words: said, kinds }) => ({
  pattern: new RegExp(words.wordPattern(said)),
  kinds,
}));

/** "Which films do I have" means a kind; "the film Titanic" may as well be a song of that name. */
function findLooseKind(
  question: string,
  { query, artist, track, album }: Named,
  records: readonly MediaRecord[],
): SpokenQuery["kind"] {
  const kinds = looseKinds.find(({ pattern }) => pattern.test(question))?.kinds;
  if (!kinds) return "all";
  const title = [query, artist, track, album].filter(Boolean).join(" ");
  const found = kinds.find((kind) => {
    const ofKind = records.filter((record) => record.kind === kind);
    return title === "" ? ofKind.length > 0 : isSaidByRecord(title, ofKind);
  });
  return found ?? (title === "" ? kinds[0] : "all");
}

type Named = Pick<SpokenQuery, "query" | "artist" | "track" | "album" | "kind">;

const noName: Named = { query: "", artist: "", track: "", album: "", kind: "all" };

interface Collection {
  names: SpokenNames;
  records: readonly MediaRecord[];
}

function isNamed({ query, artist, track, album }: Named): boolean {
  return `${query}${artist}${track}${album}` !== "";
}

/** Leaves out what no medium says, such as an unusual verb. What a dictation writes with a capital may be a name. */
function keepTelling(rest: string, text: string, records: readonly MediaRecord[]): string {
  const [, ...others] = text.trim().split(/\s+/);
  const capitals = new Set(
    others.filter((word) => /\p{Lu}/u.test(word)).flatMap((word) => foldPlain(word).split(" ")),
  );
  return rest
    .split(" ")
    .filter((word) => capitals.has(word) || isSmallTalk(word) || isSaidByRecord(word, records))
    .join(" ");
}

/** What a question says apart from places and times. */
function findNamed(question: string, rest: string, { names, records }: Collection): Named {
  const asked: Named = { ...noName };
  const titles = findTitles(rest, names);
  const knownArtist = longestKnownName(rest, names.artists);

  const known = [titles.track, titles.album, knownArtist]
    .filter((name) => name !== undefined)
    .sort((one, other) => other.length - one.length);
  // A word such as "record" may belong to a name.
  const unnamed = known.reduce((left, { value }) => removeNamePhrase(left, value), question);
  asked.kind = parseSpokenMediaKind(unnamed) ?? "all";
  const tidy = (part: string) => {
    const left = stripSpokenFillers(asked.kind === "all" ? part : withoutKind(part, asked.kind));
    const named = stripSpokenFillers(left.replace(leadingBy, ""));
    return stripSmallTalk(named);
  };

  const separator = findSeparator(rest, known, names);
  const titlePart = separator ? rest.slice(0, separator.start) : rest;
  const { track, album } = separator ? findTitles(titlePart, names) : titles;
  if (separator) {
    const artistPart = rest.slice(separator.end).trim();
    asked.artist = findArtist(artistPart, names) ?? tidy(artistPart);
  } else if (knownArtist && !isWithin(knownArtist, track) && !isWithin(knownArtist, album)) {
    asked.artist = knownArtist.value;
  }

  const asksForAlbum = albumCue.test(rest) && !unknownAlbum.test(question);
  const asksForSong = songCue.test(rest);
  const takesTrack = asksForAlbum
    ? asksForSong && track?.value !== album?.value
    : asksForSong || !album || isMeantBefore(track, album, asked.artist, records);
  if (track && takesTrack) asked.track = track.value;
  if (album && (asksForAlbum || asked.track === "")) asked.album = album.value;

  const ofArtist = separator ? "" : asked.artist;
  const left = tidy([ofArtist, asked.track, asked.album].reduce(removeNamePhrase, titlePart));
  if (left !== "" && asked.track === "" && asked.album === "" && (asksForAlbum || asksForSong)) {
    // "My Lindenberg albums" names no title.
    const titles = [...(asksForAlbum ? names.albums : names.tracks)];
    const isTitle = asked.artist !== "" || titles.some((title) => ` ${title} `.includes(` ${left} `));
    const artist = isTitle ? undefined : findPartOfArtist(left, names);
    if (artist) asked.artist = artist;
    else asked[asksForAlbum ? "album" : "track"] = left;
  } else if (left !== "" || (!separator && isByChance(asked, records))) {
    askForAllWords(asked, { phrase: tidy(titlePart), hasSeparator: separator !== undefined, names, records });
  }

  if (left === "" && asked.track === "" && asked.album === "") {
    const text = asked.kind === "all" ? titlePart : withoutKind(titlePart, asked.kind);
    takeSmallName(asked, { text, question, asksForAlbum, asksForSong, names, records });
  }
  // "Which record is it on" doesn't know that it is a CD.
  const [, medium = ""] = unknownMedium.exec(question) ?? [];
  const title = asked.track || asked.album;
  const mayBeElsewhere = title !== "" && parseSpokenMediaKind(medium) === asked.kind;
  const ofKind = records.filter(({ kind }) => kind === asked.kind);
  if (mayBeElsewhere && !isSaidByRecord(title, ofKind)) asked.kind = "all";
  return asked;
}

function findTitles(text: string, { tracks, albums }: SpokenNames) {
  return { track: longestKnownName(text, tracks), album: longestKnownName(text, albums) };
}

interface SmallNameText extends Collection {
  /** Where the name may stand. */
  text: string;
  question: string;
  asksForAlbum: boolean;
  asksForSong: boolean;
}

/** Nothing but words of questions is left, and some names are such words. */
function takeSmallName(asked: Named, { text, question, names, records, ...asksFor }: SmallNameText): void {
  const { artist } = asked;
  const fields = [
    ["album", names.albums, !asksFor.asksForSong],
    ["track", names.tracks, !asksFor.asksForAlbum],
    ["artist", names.artists, artist === ""],
  ] as const;
  const [longest] = fields
    .map(([field, known, isPossible]) => ({
      field,
      name: (isPossible && findLastSmallName(text, known)) || "",
    }))
    .sort((one, other) => other.name.length - one.name.length);
  if (!longest?.name) return;
  const { field, name } = longest;
  // "Everything by Springsteen" means no song, and "What do I have" none that is called "What".
  const isMeant = artist
    ? isSaidByRecord(`${artist} ${name}`, records)
    : name === question || !question.startsWith(`${name} `);
  if (isMeant) asked[field] = name;
}

/** The longer title is meant. Where a song is called like an album, it is the album, unless that is somebody else's. */
function isMeantBefore(
  track: KnownName | undefined,
  album: KnownName,
  artist: string,
  records: readonly MediaRecord[],
): boolean {
  if (!track || track.length !== album.length) return track !== undefined && track.length > album.length;
  const isOfArtist = (record: MediaRecord) => ` ${foldPlain(record.artist)} `.includes(` ${artist} `);
  return (
    artist !== "" && !records.some((record) => foldPlain(record.title) === album.value && isOfArtist(record))
  );
}

/** An artist and a title that were said without a word between them, and that no medium has together. */
function isByChance({ artist, track, album }: Named, records: readonly MediaRecord[]): boolean {
  const title = track || album;
  return artist !== "" && title !== "" && !isSaidByRecord(`${artist} ${title}`, records);
}

interface Phrase {
  /** All that is left of the question but an artist that was named apart. */
  phrase: string;
  hasSeparator: boolean;
  names: SpokenNames;
  records: readonly MediaRecord[];
}

/**
 * More was said than a name that is known. That name may be a word of another one, of which only a part was said, and
 * all words together find both.
 */
function askForAllWords(asked: Named, { phrase, hasSeparator, names, records }: Phrase): void {
  // Several words in their order are no chance, so the others mean nothing.
  const isCertain = `${asked.track}${asked.album}`.includes(" ");
  if (isCertain && !isSaidByRecord(phrase, records)) return;
  asked.track = "";
  asked.album = "";
  asked.query = phrase;
  if (hasSeparator) return;
  const artist = findPartOfArtist(phrase, names) ?? phrase;
  // An artist in another case is found as the collection writes the name.
  asked.artist = artist === phrase ? "" : artist;
  if (asked.artist !== "") asked.query = "";
}

/** The last word that leads to the artist and is no part of a known name. */
function findSeparator(
  text: string,
  known: readonly KnownName[],
  names: SpokenNames,
): { start: number; end: number } | undefined {
  for (const { 0: word, index: start } of [...text.matchAll(new RegExp(byWords, "g"))].reverse()) {
    const end = start + word.length;
    const following = text.slice(end).trim();
    const isInside = known.some((name) => start >= name.start && start < name.start + name.length);
    const isNothing = isSmallTalk(following) && !findFirstSmallName(following, names.artists);
    if (isInside || isNothing || albumNext.test(text.slice(end))) continue;
    if ((start > 0 && !looseByWords.has(word)) || findArtist(following, names)) return { start, end };
  }
  return undefined;
}

function isWithin(name: KnownName, other: KnownName | undefined): boolean {
  return (
    other !== undefined && name.start >= other.start && name.start + name.length <= other.start + other.length
  );
}
