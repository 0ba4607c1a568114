/** What comes before what, for everything that lists recordings. */
import type { MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { trackOrdinal } from "../values";

export type Compare<Item> = (a: Item, b: Item) => number;
export type Turn = () => Promise<void>;

/** Compares texts as lists show them. Neighbours are often equal, which is found out much faster by itself. */
export function compareTexts({ collator }: Library): Compare<string> {
  return (a, b) => (a === b ? 0 : collator.compare(a, b));
}

export function compareTracks(library: Library): Compare<MusicRecord1500> {
  const compare = compareTexts(library);
  return (a, b) => compare(a.artist, b.artist) || compare(a.title, b.title);
}

export function compareAlbums(library: Library): Compare<MusicRecord1500> {
  const compare = compareTexts(library);
  return (a, b) =>
    compare(a.album, b.album) ||
    compare(a.artist, b.artist) ||
    trackOrdinal(a.discNumber) - trackOrdinal(b.discNumber) ||
    trackOrdinal(a.trackNumber) - trackOrdinal(b.trackNumber) ||
    compare(a.title, b.title);
}
