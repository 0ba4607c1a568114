/** Turns a spoken question into a search. The names in the collection tell its titles and artists apart. */
import { foldText } from "../../../shared/text";
import type { MediaKind } from "./kinds";
import type { MediaRecord } from "./record";
import { isSmallTalk, stripRequest, stripSpokenFillers } from "./spoken-fillers";
import { parseSpokenMediaKind, withoutKind } from "./spoken-kinds";
import {
  findArtist,
  findPartOfArtist,
  gatherNames,
  isSaidByRecord,
  type KnownName,
  longestKnownName,
  removeNamePhrase,
  type SpokenNames,
} from "./spoken-names";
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

const byWords = words.wordPattern([...words.byWords, ...words.looseByWords]);
const looseByWords = new Set(words.looseByWords.map(foldText));
const leadingBy = new RegExp(`^${byWords}\\s+(?=\\S)`);
const albumCue = new RegExp(words.wordPattern(words.albumCues));
const songCue = new RegExp(words.wordPattern(words.songCues));
/** "From the album" leads to no artist. */
const albumNext = new RegExp(`^ (?:\\S+ )?${albumCue.source}`);

export function parseVoiceQuery(text: string, records: readonly MediaRecord[]): SpokenQuery {
  const asked = { ...nothing };
  const question = foldText(text);
  if (question === "" || question === "abbruch") return asked;
  const rest = stripRequest(extractShelfPosition(question, asked));
  const names = gatherNames(records);
  const titles = findTitles(rest, names);
  const knownArtist = longestKnownName(rest, names.artists, true);

  const known = [titles.track, titles.album, knownArtist]
    .filter((name) => name !== undefined)
    .sort((one, other) => other.length - one.length);
  // A word such as "record" may belong to a name.
  const unnamed = known.reduce((left, { value }) => removeNamePhrase(left, value), question);
  asked.kind = parseSpokenMediaKind(unnamed) ?? "all";
  const tidy = (part: string) => {
    const left = stripSpokenFillers(asked.kind === "all" ? part : withoutKind(part, asked.kind));
    const named = stripSpokenFillers(left.replace(leadingBy, ""));
    return isSmallTalk(named) ? "" : named;
  };

  const separator = findSeparator(rest, known, names.artists);
  const titlePart = separator ? rest.slice(0, separator.start) : rest;
  const { track, album } = separator ? findTitles(titlePart, names) : titles;
  if (separator) {
    const artistPart = rest.slice(separator.end);
    asked.artist = findArtist(artistPart, names.artists) ?? tidy(artistPart);
  } else if (knownArtist && !isWithin(knownArtist, track) && !isWithin(knownArtist, album)) {
    asked.artist = knownArtist.value;
  }

  const asksForAlbum = albumCue.test(rest);
  const asksForSong = songCue.test(rest);
  const takesTrack = asksForAlbum
    ? asksForSong && track?.value !== album?.value
    : asksForSong || !album || isMeantBefore(track, album, asked.artist, records);
  if (track && takesTrack) asked.track = track.value;
  if (album && (asksForAlbum || asked.track === "")) asked.album = album.value;

  const ofArtist = separator ? "" : asked.artist;
  const left = tidy([ofArtist, asked.track, asked.album].reduce(removeNamePhrase, titlePart));
  if (left !== "" && asked.track === "" && asked.album === "" && (asksForAlbum || asksForSong)) {
    asked[asksForAlbum ? "album" : "track"] = left;
  } else if (left !== "" || (!separator && isByChance(asked, records))) {
    askForAllWords(asked, { phrase: tidy(titlePart), hasSeparator: separator !== undefined, names, records });
  }

  const isEmpty = Object.entries(nothing).every(
    ([name, value]) => asked[name as keyof SpokenQuery] === value,
  );
  if (isEmpty) asked.query = stripSpokenFillers(question) || question;
  return asked;
}

function findTitles(text: string, { tracks, albums }: SpokenNames) {
  return { track: longestKnownName(text, tracks), album: longestKnownName(text, albums) };
}

/** The longer title is meant. Where a song is called like an album, it is the album, unless that is somebody else's. */
function isMeantBefore(
  track: KnownName | undefined,
  album: KnownName,
  artist: string,
  records: readonly MediaRecord[],
): boolean {
  if (!track || track.length !== album.length) return track !== undefined && track.length > album.length;
  const isOfArtist = (record: MediaRecord) => ` ${foldText(record.artist)} `.includes(` ${artist} `);
  return (
    artist !== "" && !records.some((record) => foldText(record.title) === album.value && isOfArtist(record))
  );
}

/** An artist and a title that were said without a word between them, and that no medium has together. */
function isByChance({ artist, track, album }: SpokenQuery, records: readonly MediaRecord[]): boolean {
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
function askForAllWords(asked: SpokenQuery, { phrase, hasSeparator, names, records }: Phrase): void {
  // Several words in their order are no chance, so the others mean nothing.
  const isCertain = `${asked.track}${asked.album}`.includes(" ");
  if (isCertain && !isSaidByRecord(phrase, records)) return;
  asked.track = "";
  asked.album = "";
  asked.query = phrase;
  if (hasSeparator) return;
  const artist = findPartOfArtist(phrase, names.artists) ?? phrase;
  // An artist in another case is found as the collection writes the name.
  asked.artist = artist === phrase ? "" : artist;
  if (asked.artist !== "") asked.query = "";
}

/** The last word that leads to the artist and is no part of a known name. */
function findSeparator(
  text: string,
  known: readonly KnownName[],
  artists: ReadonlySet<string>,
): { start: number; end: number } | undefined {
  for (const { 0: word, index: start } of [...text.matchAll(new RegExp(byWords, "g"))].reverse()) {
    const end = start + word.length;
    const following = stripSpokenFillers(text.slice(end));
    const isInside = known.some((name) => start >= name.start && start < name.start + name.length);
    if (isInside || isSmallTalk(following) || albumNext.test(text.slice(end))) continue;
    if ((start > 0 && !looseByWords.has(word)) || findArtist(following, artists)) return { start, end };
  }
  return undefined;
}

function isWithin(name: KnownName, other: KnownName | undefined): boolean {
  return (
    other !== undefined && name.start >= other.start && name.start + name.length <= other.start + other.length
  );
}
