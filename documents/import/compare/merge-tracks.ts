/** Adds the tracks of a file to those that a medium has. */
import type { MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { contentColumns } from "../../export/detail-sheets";
import { CLEARED, REPEATED_SONG, type TrackOrigin, type TrackOrigins } from "../candidate";
import { couldBecome } from "../understand/retyped-cells";
import { distance, songColumns } from "../understand/song-cells";
import { sameJson } from "./same-json";

const DIFFERENT_SONG = "Vorhandene Liedangaben weichen ab";
const AMBIGUOUS = "Liedzuordnung ist mehrdeutig";
/** The messages that mean that a song of the file is left out. */
export const leftOutTracks: ReadonlySet<string> = new Set([REPEATED_SONG, AMBIGUOUS]);

interface MergeOptions {
  /** The artist that is shown for a track, which may be its medium's. */
  artistOf?: (track: MediaTrack) => string;
  /** What the imported tracks were when the program wrote them. */
  origins?: TrackOrigins | undefined;
  /** The medium may have changed since. Then only what was edited in the file is news. */
  isFormer?: boolean;
  /** Though nobody can tell that for sure. */
  isUnsure?: boolean;
}

export const nameOf = ({ position, title }: Pick<MediaTrack, "position" | "title">) =>
  `${position}\0${title}`;

/**
 * The medium's tracks with the imported ones among them; what a person should know is added to the messages. Tracks
 * that it has already change only with `apply`.
 */
export function mergeTrackLists(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  issues: string[],
  apply: boolean,
  { artistOf = () => "", origins, isFormer = false, isUnsure = false }: MergeOptions = {},
): readonly MediaTrack[] {
  const { places, renamed, unclear } = findPlaces(existing, imported, origins);
  const merged = [...existing];
  const seen = new Set<string>();
  for (const [index, track] of imported.entries()) {
    const origin = origins?.[index];
    const place = places.get(index);
    if (!isValidTrack(track)) {
      issues.push("Ungültige Liedangaben");
      continue;
    }
    const key = track.id ? `id:${track.id}` : nameOf(track);
    if (place === undefined) {
      const isRepeated = seen.has(key);
      // Nobody has written anything there, and the medium has lost it since.
      if (!isRepeated && isFormer && origin?.edited.every((field) => !track[field])) {
        if (isUnsure) issues.push(DIFFERENT_SONG);
        continue;
      }
      if (isRepeated || unclear.has(index)) {
        issues.push(isRepeated ? REPEATED_SONG : AMBIGUOUS);
        continue;
      }
    }
    seen.add(key);
    const known = place === undefined ? undefined : merged[place];
    if (place === undefined || !known) {
      merged.push(origins && !origin ? withoutArtistOfMedium(track, artistOf) : track);
      continue;
    }
    nameKept(known, track, origin, issues);
    const changed = overlay(known, isFormer && origin ? pick(track, origin.edited) : track, artistOf);
    if (isUnsure && !sameJson(overlay(known, track, artistOf), changed)) issues.push(DIFFERENT_SONG);
    if (sameJson(changed, known)) continue;
    if (renamed.has(index) && changed.title !== known.title) {
      issues.push("Abweichender Liedtitel an derselben Position");
    }
    issues.push(DIFFERENT_SONG);
    if (apply) merged[place] = changed;
  }
  return merged.every((track, place) => track === existing[place]) ? existing : merged;
}

/** How a song may be known again, the surest way first. */
type Sign = (track: MediaTrack, origin?: TrackOrigin) => string | undefined;
const nameAndTime: Sign = (track, origin) => `${nameOf(origin ?? track)}\0${(origin ?? track).duration}`;
const signs: readonly Sign[] = [
  (track) => JSON.stringify(track),
  (track, origin) => (origin ?? track).id,
  // Most songs that are called the same take another time.
  nameAndTime,
  (track, origin) => nameOf(origin ?? track),
  // An edited file may have come in before.
  (track) => nameOf(track),
];

/**
 * Where each imported song stands in the medium, which of them only have its number in common with it, and which could be
 * one of several.
 */
function findPlaces(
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
      (lines, songs) => lines === 1 && songs === 1,
    );
  // What somebody has added, or copied from one of these songs, is none of the others.
  const signOf = (index: number) =>
    origins?.[index] && nameAndTime(imported[index] as MediaTrack, origins[index]);
  const found = new Set([undefined, ...Array.from(places.keys(), signOf)]);
  for (const index of open) if (origins && found.has(signOf(index))) open.delete(index);
  const renamed = new Set(open);
  const numberOf: Sign = (track, origin) => `${(origin ?? track).position}.`;
  // Who changes a song without a number may mean any that has none.
  const isSure = (number: string | undefined, origin?: TrackOrigin) =>
    number !== "." || !origin?.edited.length;
  for (const sign of [numberOf, (track: MediaTrack) => numberOf(track)]) {
    const sureNumber: Sign = (track, origin) => {
      const number = sign(track, origin);
      return isSure(number, origin) ? number : undefined;
    };
    pair(sureNumber, (_, songs) => songs === 1);
  }
  const numbers = Array.from(left, (place) => numberOf(existing[place] as MediaTrack));
  const isUnclear = (index: number) =>
    numbers.includes(numberOf(imported[index] as MediaTrack, origins?.[index]));
  return { places, renamed, unclear: new Set([...open].filter(isUnclear)) };
}

function pick(track: MediaTrack, fields: readonly (keyof MediaTrack)[]): Partial<MediaTrack> {
  return Object.fromEntries(fields.map((field) => [field, track[field]]));
}

/** Names what an import doesn't take from the medium. */
function nameKept(
  known: MediaTrack,
  track: MediaTrack,
  origin: TrackOrigin | undefined,
  issues: string[],
): void {
  if (known.id && track.id && known.id !== track.id) issues.push("Vorhandene Liedkennung bleibt erhalten");
  for (const field of origin?.edited ?? []) {
    if (!track[field] && known[field]) issues.push(CLEARED + namedColumns[field]);
  }
}

/** The column by which messages name each field. Cassettes have a sheet of their own, which shows more. */
export const namedColumns: Readonly<Record<string, string>> = { ...contentColumns, ...songColumns };

/** Tables show the medium's artist where a song has none of its own. */
function withoutArtistOfMedium(track: MediaTrack, artistOf: (track: MediaTrack) => string): MediaTrack {
  const { artist, ...others } = track;
  return artist && couldBecome(artistOf(others), artist) ? others : track;
}

/** The track with all that the imported one knows of it; its identity stays. */
function overlay(
  track: MediaTrack,
  imported: Partial<MediaTrack>,
  artistOf: (track: MediaTrack) => string,
): MediaTrack {
  const known = Object.entries(imported).filter(
    ([field, value]) =>
      value !== undefined &&
      value !== null &&
      value !== "" &&
      // Who gives the medium another artist doesn't mean that its songs keep the old one.
      !(field === "artist" && couldBecome(artistOf(track), value as string)),
  );
  return { ...track, ...Object.fromEntries(known), ...(track.id && { id: track.id }) };
}
