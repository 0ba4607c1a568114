/**
 * The lines of a table with one id, place and title are a part of a medium, which may have several: people correct a title in
 * only some lines. Or they copy lines for another medium, where its songs then stand twice. They also put two exports
 * together, where all songs do.
 */
import type { AlbumFields } from "../candidate";
import { isAtPlaceOf, placeOf } from "./copies";
import { type Draft, join } from "./join-lines";
import { nameOf } from "./track-origins";

export interface Part {
  medium: Draft;
  /** How many lines have what the program stores of the medium, which each export says once. */
  archives: number;
  /** Those of them whose song is called as it was: others may have been copied for a further song. */
  untouched: number;
  /** By what the program wrote of them. */
  songs: Map<string, SameSong>;
}

interface SameSong {
  lines: number;
  /** Those of them without what the program stores of the medium. */
  plain: number;
  /** No other song of the medium can be meant, however many are called the same. */
  isCertain: boolean;
  /** Somebody has added it by hand. */
  isTyped: boolean;
}

/** `song`: as the program wrote it. */
export function createPart(line: Draft, song: string | undefined, hasArchive: boolean): Part {
  const [track] = line.tracks ?? [];
  const [origin = track] = line.origins ?? [];
  const isUntouched = !track || !origin || nameOf(origin) === nameOf(track);
  const same = {
    lines: 1,
    plain: Number(!hasArchive),
    isCertain: !isUntouched || Boolean(origin?.position),
    isTyped: song === undefined,
  };
  return {
    medium: line,
    archives: Number(hasArchive),
    untouched: Number(hasArchive && isUntouched),
    songs: new Map(track && [[song ?? nameOf(track), same]]),
  };
}

export function joinParts(part: Part, other: Part): void {
  join(part.medium, other.medium);
  part.archives += other.archives;
  part.untouched += other.untouched;
  for (const [song, added] of other.songs) {
    const known = part.songs.get(song);
    const isCertain = added.isCertain || known?.isCertain === true;
    const [lines, plain] = [(known?.lines ?? 0) + added.lines, (known?.plain ?? 0) + added.plain];
    part.songs.set(song, { ...added, isCertain, lines, plain });
  }
}

/**
 * Copies mostly have another place, and stand there only once where somebody has put exports together. What is added by hand
 * may not say which medium it belongs to.
 */
function originalsFirst(parts: readonly Part[]): Part[] {
  const order = (part: Part) =>
    [isVague(part), part.medium.isMoved ?? false, -part.untouched, -part.archives].map(Number);
  return parts.toSorted((one, other) => {
    const others = order(other);
    return order(one).reduce((found, value, index) => found || value - (others[index] ?? 0), 0);
  });
}

function isVague({ medium: { album }, archives, songs }: Part): boolean {
  const isTyped = archives === 0 && [...songs.values()].every((song) => song.isTyped);
  return !album.title || (isTyped && !hasPlace(album));
}

/** How many exports somebody has put together: so often most media stand there. */
export function countExports(ids: readonly (readonly Part[])[]): number {
  return medianOf(ids.map((parts) => parts.reduce((most, part) => Math.max(most, countWhole(part)), 1)));
}

/** How often each song of a medium has a line, without those that were added by hand. */
const countLines = ({ songs }: Part) =>
  [...songs.values()].flatMap(({ lines, isTyped }) => (isTyped ? [] : lines));

/** How often all lines of a medium stand there. Who copies a line for a further song has only that one twice. */
function countWhole(part: Part): number {
  const counts = countLines(part);
  // Where all songs are alike, nobody can tell.
  return counts.length === 0 || Math.min(...counts) === part.untouched ? part.untouched : 1;
}

/** In how many of the exports a medium stands. */
export function countRepeats(part: Part, exports: number): number {
  const counts = countLines(part);
  const isSingle = counts.length === 1;
  // The only song of a medium may have been copied for a further one.
  if (exports === 1) return isSingle ? 1 : countWhole(part);
  const usual = isSingle ? part.archives : medianOf(counts);
  return Math.max(countWhole(part), Math.min(exports, Math.max(part.untouched, usual)));
}

function medianOf(counts: readonly number[]): number {
  return counts.toSorted((one, other) => one - other)[Math.floor(counts.length / 2)] ?? 1;
}

/** Joins the parts of each medium, and leaves copies of it apart. */
export function joinMedia(
  parts: readonly Part[],
  exports: number,
  isOfCopy: (album: AlbumFields) => boolean,
): Part[] {
  const media: Part[] = [];
  /** Of thousands of lines with one id each may stand at a place of its own. */
  const byPlace = new Map<string, Part[]>();
  const withGap: Part[] = [];
  for (const part of originalsFirst(parts)) {
    const { album } = part.medium;
    const place = placeOf(album);
    const isPlaced = hasPlace(album);
    const near = isPlaced ? [byPlace.get(place) ?? [], withGap] : [media];
    const medium = isOfCopy(album) ? undefined : findMedium(part, media[0], near, exports);
    if (medium) {
      joinParts(medium, part);
      continue;
    }
    media.push(part);
    if (!isPlaced) withGap.push(part);
    else if (!byPlace.get(place)?.push(part)) byPlace.set(place, [part]);
  }
  return media;
}

const hasPlace = ({ shelf, position }: AlbumFields) => Boolean(shelf && position);

/** `near`: the media that may stand at the place of the part. */
function findMedium(
  part: Part,
  original: Part | undefined,
  near: readonly (readonly Part[])[],
  exports: number,
): Part | undefined {
  const { title } = part.medium.album;
  const isMeant = (medium: Part) =>
    isAtPlaceOf(medium.medium, part.medium) &&
    (!title || medium.medium.album.title === title) &&
    !isCopy(part, medium, exports);
  const named = isVague(part) ? near.map((media) => media.find(isMeant)).find(Boolean) : undefined;
  return named ?? (original && !isCopy(part, original, exports) ? original : undefined);
}

function isCopy(part: Part, medium: Part, exports: number): boolean {
  // Nobody means a medium without a name.
  if (part.songs.size === 0 && !part.medium.album.title) return false;
  const archives = medium.archives + part.archives;
  // Only the program counts versions: the medium has changed between two exports.
  const isOfOtherTime =
    part.archives > 0 && medium.archives > 0 && part.medium.album.version !== medium.medium.album.version;
  const most = isOfOtherTime ? archives : exports;
  if (part.archives > 0 && medium.archives === 0) return false;
  if (part.archives > 0 && archives > most) return true;
  // A line without a song speaks of its medium alone.
  if (part.songs.size === 0) return part.archives === 0;
  const isThere = isAtPlaceOf(medium.medium, part.medium);
  const songs = [...part.songs];
  const written = songs.filter(([, { isTyped }]) => !isTyped);
  const isThereToo = ([song, { lines, plain, isCertain }]: (typeof songs)[number]) => {
    const known = medium.songs.get(song);
    // A plain line isn't made of one that has more.
    if (!known || (known.plain === 0 && plain === lines)) return false;
    return known.lines + lines > most && (isCertain || !isThere);
  };
  // Where lines were copied, those that they were made of still stand there.
  return (written.length > 0 ? written : songs).every(isThereToo);
}
