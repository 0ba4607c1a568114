/** What the rows of a list need to know of those around them. */
import type { MusicRecord1500 } from "../../../shared/music";

type Song = Pick<MusicRecord1500, "album" | "artist" | "id" | "trackNumber">;

export function isSameAlbum(a: Song | undefined, b: Song | undefined): boolean {
  return a?.album === b?.album && a?.artist === b?.artist;
}

/** The numbers that songs have on their albums; where a file tells none, the song's place among the others. */
export function numbersOnAlbums(records: readonly Song[]): number[] {
  let place = 0;
  return records.map((record, index) => {
    place = isSameAlbum(record, records[index - 1]) ? place + 1 : 1;
    const own = Number.parseInt(String(record.trackNumber), 10);
    return own > 0 ? own : place;
  });
}

/** The songs from the one that was chosen last to the given one, which ends them. */
export function rangeFromLast(records: readonly Song[], chosen: ReadonlySet<string>, id: string): string[] {
  const last = [...chosen].at(-1);
  const [from, to] = [last, id].map((wanted) => records.findIndex((record) => record.id === wanted));
  if (from === undefined || to === undefined || from < 0 || to < 0) return [id];
  const range = records.slice(Math.min(from, to), Math.max(from, to) + 1).map((record) => record.id);
  return from > to ? range.reverse() : range;
}
