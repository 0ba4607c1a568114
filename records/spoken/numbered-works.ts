/** "Beethoven's Ninth" is written "Symphony No. 9". */
import { foldPlain } from "../../shared/text";
import type { MediaRecord } from "../record";
import { isSmallTalk } from "./fillers";
import { findPartOfArtist, type SpokenNames } from "./names";
import { ordinals } from "./words";

const numbers = new Map(
  ordinals.flatMap((ofLanguage) => ofLanguage.map((word, index) => [foldPlain(word), `${index + 1}`])),
);

/** What to look for when a folded question names somebody and a number. */
export function findNumberedWork(
  question: string,
  names: SpokenNames,
  records: readonly MediaRecord[],
): { query: string } | { artist: string; album: string } | undefined {
  const words = question.split(" ").filter((word) => !isSmallTalk(word));
  const number = words.map((word) => numbers.get(word)).find((found) => found !== undefined);
  const artist = number && findPartOfArtist(words.filter((word) => !numbers.has(word)).join(" "), names);
  if (!artist) return undefined;
  const titles = records
    .filter((record) => ` ${foldPlain(record.artist)} `.includes(` ${artist} `))
    .map((record) => foldPlain(record.title).split(" "))
    .filter((title) => title.includes(number));
  const [first = [], ...others] = titles;
  const shared = first.filter((word) => others.every((title) => title.includes(word)));
  if (shared.length > 1) return { artist, album: shared.join(" ") };
  // A digit alone would be the beginning of a title.
  return titles.length > 0 ? { query: `${artist} ${number}` } : undefined;
}
