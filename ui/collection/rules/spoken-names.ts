/** The titles and artists of the collection, as a person says them. */
import { foldText } from "../../../shared/text";
import type { MediaRecord } from "./record";
import { isSmallTalk, stripSpokenFillers } from "./spoken-fillers";
import { articleWords, neverNames, wordPattern } from "./spoken-words";

export interface KnownName {
  /** As it was found, folded. */
  value: string;
  /** Its place in the folded text. */
  start: number;
  length: number;
}

export interface SpokenNames {
  tracks: ReadonlySet<string>;
  albums: ReadonlySet<string>;
  artists: ReadonlySet<string>;
}

const article = new RegExp(`^${wordPattern(articleWords)}\\s+`);
const refused = new Set(neverNames.map(foldText));

export function gatherNames(records: readonly MediaRecord[]): SpokenNames {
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
      if (value.length < 2 || value.length <= (best?.length ?? 0) || refused.has(value)) continue;
      const start = padded.indexOf(` ${value} `);
      if (start >= 0 && !isSmallTalk(value)) best = { value, start, length: value.length };
    }
  }
  return best;
}

function spellings(name: string, artistMode: boolean): string[] {
  if (!artistMode) return [name];
  const short = name === "creedence clearwater revival" ? "ccr" : name.replace(article, "");
  return short === name ? [name] : [name, short];
}

/** The artist whose whole name is said, or else the part of a name that is. */
export function findArtist(text: string, artists: ReadonlySet<string>): string | undefined {
  return longestKnownName(text, artists, true)?.value ?? findPartOfArtist(text, artists);
}

/** The words of somebody's name that make up the text, as the collection writes them. */
export function findPartOfArtist(text: string, artists: ReadonlySet<string>): string | undefined {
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

/** Whether some medium says all words of a folded text. */
export function isSaidByRecord(text: string, records: readonly MediaRecord[]): boolean {
  const words = text.split(" ").map((word) => ` ${word} `);
  return records.some(({ title, artist, tracks }) => {
    const names = ` ${foldText([title, artist, ...tracks.map((track) => track.title)].join(" "))} `;
    return words.every((word) => names.includes(word));
  });
}

/** Takes a name out of a folded text where it stands first. */
export function removeNamePhrase(text: string, name: string): string {
  return name === "" ? text : ` ${text} `.replace(` ${name} `, " ").trim();
}
