/** What a track's title says: which song it is, and in which version. */
import { normalize } from "./normalize";

const VERSION_WORDS =
  /\b(?:live|remix|mix|extended|acoustic|instrumental|karaoke|demo|rerecorded|re recorded|remastered|remaster|radio edit|single edit|album version|mono|stereo)\b/g;

const sameWords: ReadonlyMap<string, string> = new Map([
  ["remastered", "remaster"],
  ["re recorded", "rerecorded"],
]);

/** The words of a text that tell versions of a song apart, in one fixed form. */
export function versions(text: string): string {
  const words = normalize(text).match(VERSION_WORDS) ?? [];
  return [...new Set(words.map((word) => sameWords.get(word) ?? word))].sort().join("|");
}

/** The song's own title, without what names its version in brackets or after a dash. */
export function core(title: string): string {
  const withoutGroup = dropVersion(title.trim(), /[([]([^)\]]*)[)\]]$/);
  return normalize(dropVersion(withoutGroup, /\s[-–—]\s(.*)$/s));
}

function dropVersion(title: string, ending: RegExp): string {
  const match = ending.exec(title);
  return match && versions(match[1] ?? "") !== "" ? title.slice(0, match.index) : title;
}
