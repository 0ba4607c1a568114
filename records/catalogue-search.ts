/** Finds releases of the stored Discogs catalogue, and the media that a release may belong to. */
import { foldPlain } from "../shared/text";
import type { CatalogRow } from "./catalogue-kinds";
import { derived } from "./derived";
import type { MediaRecord, MediaTrack } from "./record";

const MOST_CANDIDATES = 15;

/** The media that are linked to each release, by its number. */
export const mediaByRelease = derived((items: readonly MediaRecord[]) => {
  const media = new Map<number, MediaRecord[]>();
  for (const item of items) {
    if (!item.discogs_id) continue;
    const linked = media.get(item.discogs_id);
    if (linked) linked.push(item);
    else media.set(item.discogs_id, [item]);
  }
  return media;
});

interface CatalogueFilter {
  search: string;
  hideAssigned: boolean;
}

/** The rows in which all words stand, or all of them in a row and one of its tracks together. */
export function filterCatalogue(
  rows: readonly CatalogRow[],
  items: readonly MediaRecord[],
  { search, hideAssigned }: CatalogueFilter,
): readonly CatalogRow[] {
  const words = wordsOf(search);
  const linked = mediaByRelease(items);
  return rows.filter((row) => {
    if (hideAssigned && linked.has(Number(row.release_id))) return false;
    // One long text is folded far sooner than many short ones, and most rows end here.
    if (!holdsAll(wholeText(row), words)) return false;
    const text = rowText(row);
    return (
      holdsAll(text, words) || row.tracks.some((track) => holdsAll(`${text} ${trackText(row, track)}`, words))
    );
  });
}

/** The first media whose artist, title and place hold every word. */
export function findForAssignment(
  items: readonly MediaRecord[],
  search: string,
  most = MOST_CANDIDATES,
): MediaRecord[] {
  const words = wordsOf(search);
  const found: MediaRecord[] = [];
  if (words.length === 0) return found;
  for (const item of items) {
    if (holdsAll(mediumText(item), words) && found.push(item) === most) break;
  }
  return found;
}

const mediumText = derived(({ artist, title, shelf, position }: MediaRecord) =>
  foldPlain([artist, title, shelf, position].join(" ")),
);
const rowText = derived((row: CatalogRow) => foldPlain(partsOfRow(row).join(" ")));
const wholeText = derived((row: CatalogRow) =>
  foldPlain([...partsOfRow(row), ...row.tracks.flatMap((track) => partsOfTrack(row, track))].join(" ")),
);

function partsOfRow(row: CatalogRow): unknown[] {
  return [row.Artist, row.Title, row.Format, row.Released, row.Label, row["Catalog#"]];
}

function partsOfTrack(row: CatalogRow, track: MediaTrack): unknown[] {
  return [track.title, track.artist || row.Artist, track.group];
}

function trackText(row: CatalogRow, track: MediaTrack): string {
  return foldPlain(partsOfTrack(row, track).join(" "));
}

function wordsOf(search: string): string[] {
  return foldPlain(search).split(" ").filter(Boolean);
}

function holdsAll(text: string, words: readonly string[]): boolean {
  return words.every((word) => text.includes(word));
}
