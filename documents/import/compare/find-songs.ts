/** Knows songs again: those of a file in a medium, or the lines of a workbook in what the program had written there. */
import type { MediaTrack } from "../../../records/record";
import type { TrackOrigin, TrackOrigins } from "../candidate";
import { distance } from "../understand/song-cells";

export const nameOf = ({ position, title }: Partial<Pick<MediaTrack, "position" | "title">>) =>
  `${position}\0${title}`;

/** How a song may be known again, the surest way first. */
type Sign = (track: MediaTrack, origin?: TrackOrigin) => string | undefined;
const nameAndTime: Sign = (track, origin) => `${nameOf(origin ?? track)}\0${(origin ?? track).duration}`;
const signs: readonly Sign[] = [
  (track) => JSON.stringify(track),
  (track, origin) => (origin ?? track).id,
  // Most songs that are called the same take another time.
  nameAndTime,
  // Without an origin it may have got another number since.
  ({ title, duration }, origin) => (origin || !duration ? undefined : `${title}\0${duration}`),
];

/**
 * Where each imported song stands in the medium, which of them only have its number in common with it, and which could be
 * one of several.
 */
export function findSongs(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  origins: TrackOrigins | undefined,
) {
  const places = new Map<number, number>();
  const left = new Set(existing.keys());
  const open = new Set(imported.keys());
  const take = (index: number, place: number) => {
    places.set(index, place);
    open.delete(index);
    left.delete(place);
  };
  const pair = (sign: Sign, isClear: (lines: number, songs: number) => boolean) => {
    const songs = Map.groupBy(left, (place) => sign(existing[place] as MediaTrack));
    for (const [text, lines] of Map.groupBy(open, (index) =>
      sign(imported[index] as MediaTrack, origins?.[index]),
    )) {
      const found = text ? (songs.get(text) ?? []) : [];
      if (!isClear(lines.length, found.length)) continue;
      for (const index of mostAlike(lines, found.length)) {
        const place = found.shift();
        if (place !== undefined) take(index, place);
      }
    }
  };
  /** Of several lines that were made of one song the one that still says the same. */
  const mostAlike = (lines: readonly number[], songs: number) =>
    lines.length > songs
      ? lines.toSorted((one, other) => distance(origins?.[one]) - distance(origins?.[other]))
      : lines;
  for (const sign of signs) {
    if (open.size === 0) break;
    // Without an origin nobody can tell which of several songs is meant.
    pair(sign, (lines, songs) => origins !== undefined || songs <= lines || sign === signs[0]);
  }
  // Who numbers songs anew means the same songs.
  if (open.size > 0)
    pair(
      ({ title }) => title,
      (lines, songs) => lines === songs,
    );
  const renamed = new Set(open);
  const numberOf: Sign = (track, origin) => `${(origin ?? track).position}.`;
  // An edited file may have come in before.
  for (const sign of [numberOf, (track: MediaTrack) => numberOf(track)])
    pair(sign, (_, songs) => songs === 1);
  const numbers = Array.from(left, (place) => numberOf(existing[place] as MediaTrack));
  const isUnclear = (index: number) =>
    numbers.includes(numberOf(imported[index] as MediaTrack, origins?.[index]));
  return { places, renamed, unclear: new Set([...open].filter(isUnclear)) };
}
