/** Finds out which lines of a table describe one medium: the program writes one for each of its songs. */

import type { MediaTrack } from "../../../records/record";
import { collatorFor } from "../../../shared/collate";
import type { AlbumFields } from "../candidate";
import { placeOf } from "./copies";
import type { Draft } from "./join-lines";
import { leaveOutRepeated } from "./repeated-songs";
import { countExports, countRepeats, createPart, joinMedia, joinParts, type Part } from "./table-parts";
import { addCopiedTracks, nameOf } from "./track-origins";

/** What the program wrote into a line beside the cells for people. */
interface Written {
  /** Its song. */
  song?: string | undefined;
  /** What it stores of the medium, which stands in one of its lines. */
  hasArchive: boolean;
}

/** The lines with one id, by the place and title that they name. */
interface SameId {
  parts: Map<string, Part>;
  lastRow: number;
  hasArchive: boolean;
}

/**
 * `isOwn`: the program wrote the table. Then copies of a medium may have its id. `isOfCopy`: another table has a medium of its
 * own for the line.
 */
export function createDrafts(isOwn: boolean, isOfCopy: (album: AlbumFields) => boolean = () => false) {
  const candidates = new Set<Draft>();
  const byId = new Map<string, SameId>();
  /** Where each song stands, and what the program wrote of it. */
  const songs = new Map<MediaTrack, { row: number; text: string }>();
  const songOf = (track: MediaTrack) => songs.get(track)?.text ?? nameOf(track);
  const rowOf = (track: MediaTrack) => songs.get(track)?.row ?? 0;
  let isSorted = false;

  function add(line: Draft, id: string, { song, hasArchive }: Written): void {
    const [row = 0] = line.sourceRows;
    const [track] = line.tracks ?? [];
    if (track && isOwn) songs.set(track, { row, text: song ?? nameOf(track) });
    if (id === "" || !(isOwn || track)) {
      candidates.add(line);
      return;
    }
    const same: SameId = byId.get(id) ?? { parts: new Map(), lastRow: row, hasArchive };
    const key = isOwn ? `${placeOf(line.album)}\0${line.album.title}` : "";
    const known = same.parts.get(key);
    const part = createPart(line, song, hasArchive);
    // The program begins a medium with what is stored of it, and goes on with its next song.
    isSorted ||= hasArchive ? !same.hasArchive : known !== undefined && same.lastRow + 1 !== row;
    if (known) {
      joinParts(known, part);
    } else {
      same.parts.set(key, part);
      candidates.add(line);
    }
    byId.set(id, { ...same, lastRow: row, hasArchive: same.hasArchive || hasArchive });
  }

  function end(): Draft[] {
    const ids = [...byId.values()].map(({ parts }) => [...parts.values()]);
    const exports = countExports(ids);
    const findParts = (parts: readonly Part[]) => joinMedia(parts, exports, isOfCopy);
    for (const parts of ids) {
      // A copy with a place of its own has its own parts.
      const places = Map.groupBy(parts, ({ medium }) => placeOf(medium.album));
      const media = findParts(places.size > 1 ? [...places.values()].flatMap(findParts) : parts);
      const kept = new Set(media);
      for (const part of parts) if (!kept.has(part)) candidates.delete(part.medium);
      // What somebody has made of the first one stands there once.
      for (const [index, part] of media.entries()) {
        if (media.length < parts.length) orderSongs(part.medium, (one, other) => rowOf(one) - rowOf(other));
        leaveOutRepeated(part.medium, countRepeats(part, index === 0 ? exports : 1), songOf);
      }
    }
    const { compare } = collatorFor("de");
    for (const medium of candidates) {
      if (medium.tracks && medium.origins) addCopiedTracks(medium.tracks, medium.origins);
      // Who sorts a table means its lines, and not how the songs of an album follow each other.
      if (isOwn && isSorted && isNumbered(medium)) {
        orderSongs(medium, (one, other) => compare(one.position, other.position));
      }
      if (!medium.others) delete medium.confirmed;
    }
    return [...candidates];
  }

  /** The medium of which earlier lines had this id. */
  const find = (id: string): Draft | undefined => byId.get(id)?.parts.values().next().value?.medium;
  return { find, add, end };
}

function isNumbered({ tracks = [] }: Draft): boolean {
  const numbers = new Set(tracks.map(({ position }) => position));
  return !numbers.has("") && numbers.size === tracks.length;
}

function orderSongs(medium: Draft, compare: (one: MediaTrack, other: MediaTrack) => number): void {
  const { tracks, origins } = medium;
  if (!tracks) return;
  const songs = tracks.map((track, index) => ({ track, origin: origins?.[index] }));
  songs.sort((one, other) => compare(one.track, other.track));
  medium.tracks = songs.map(({ track }) => track);
  if (origins) medium.origins = songs.map(({ origin }) => origin);
}
