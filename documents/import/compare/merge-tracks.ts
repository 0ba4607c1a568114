/** Adds the tracks of a file to those that a medium has. */

import type { MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { sameValue } from "../../../shared/json";
import { contentColumns } from "../../export/detail-sheets";
import { AMBIGUOUS_SONG, CLEARED, REPEATED_SONG, type TrackOrigin, type TrackOrigins } from "../candidate";
import { couldBecome, type SameText } from "../understand/retyped-cells";
import { songColumns } from "../understand/song-cells";
import { findSongs, nameOf } from "./find-songs";

const DIFFERENT_SONG = "Vorhandene Liedangaben weichen ab";
/** The messages that mean that a song of the file is left out. */
export const leftOutTracks: ReadonlySet<string> = new Set([REPEATED_SONG, AMBIGUOUS_SONG]);

interface MergeOptions {
  /** Programs may have written the texts of the file anew. */
  isSame?: SameText;
  /** The artist that is shown for a track, which may be its medium's. */
  artistOf?: (track: MediaTrack) => string;
  /** What the imported tracks were when the program wrote them. */
  origins?: TrackOrigins | undefined;
  /** The medium may have changed since. Then only what was edited in the file is news. */
  isFormer?: boolean;
  /** Though nobody can tell that for sure. */
  isUnsure?: boolean;
}

/**
 * The medium's tracks with the imported ones among them; what a person should know is added to the messages. Tracks
 * that it has already change only with `apply`.
 */
export function mergeTrackLists(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  issues: string[],
  apply: boolean,
  { isSame = Object.is, artistOf = () => "", origins, isFormer = false, isUnsure = false }: MergeOptions = {},
): readonly MediaTrack[] {
  const { places, renamed, unclear } = findSongs(existing, imported, origins);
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
        issues.push(isRepeated ? REPEATED_SONG : AMBIGUOUS_SONG);
        continue;
      }
    }
    seen.add(key);
    const known = place === undefined ? undefined : merged[place];
    if (place === undefined || !known) {
      merged.push(track);
      continue;
    }
    nameKept(known, track, origin, issues);
    const changed = overlay(known, isFormer && origin ? pick(track, origin.edited) : track);
    if (isUnsure && !sameValue(overlay(known, track), changed)) issues.push(DIFFERENT_SONG);
    if (sameValue(changed, known)) continue;
    if (renamed.has(index) && changed.title !== known.title) {
      issues.push("Abweichender Liedtitel an derselben Position");
    }
    issues.push(DIFFERENT_SONG);
    if (apply) merged[place] = changed;
  }
  return merged.every((track, place) => track === existing[place]) ? existing : merged;

  /** The track with all that the imported one knows of it; its identity stays. */
  function overlay(track: MediaTrack, imported: Partial<MediaTrack>): MediaTrack {
    const news = Object.entries(imported).filter(([field, value]) => {
      const before = track[field as keyof MediaTrack];
      if (!value || (typeof before === "string" && isSame(before, String(value)))) return false;
      // Who gives the medium another artist doesn't mean that its songs keep the old one.
      return field !== "artist" || !couldBecome(artistOf(track), String(value));
    });
    return { ...track, ...Object.fromEntries(news), ...(track.id && { id: track.id }) };
  }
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
