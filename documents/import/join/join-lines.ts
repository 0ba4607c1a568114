/**
 * Decides which lines of a table describe one medium. The program writes one for each of its songs, all with its id, and
 * what it stores of the medium beside the first of them. So what stands there twice was copied.
 */
import { padLocation } from "../../export/cells";
import { CONTRARY_LINES, REPEATED_SONG } from "../candidate";
import type { TableLine } from "../understand/table-line";

/** What tells to which medium a line belongs. */
export interface Line {
  /** The first one of a table is the one with its headers. */
  row: number;
  texts: readonly string[];
  cells: TableLine;
  id: string;
  /** Where people see its medium stand, and what it is called. */
  place: string;
  title: string;
  /** Where the medium stood when the program wrote the line; empty if somebody has typed it. */
  home: string;
  /** What the program stores of the medium, in one of its lines. */
  archive: string;
  /** All that the program stores of the song. */
  rawSong: string;
  hasSong: boolean;
}

/** One medium of a table. */
export interface JoinedLines {
  lines: readonly [Line, ...Line[]];
  errors: readonly string[];
  /**
   * What all media with its id are called, where only that tells copies from the one that they were made of. Nothing for a
   * copy that somebody has given another place.
   */
  namesakes?: readonly string[];
}

interface Place {
  shelf?: string | undefined;
  position?: string | undefined;
}

/** Numbers have two digits for people. */
export const placeOf = ({ shelf = "", position = "" }: Place) =>
  shelf === "" && position === "" ? "" : `${padLocation(shelf)}\0${padLocation(position)}`;

/** `isOwn`: the program wrote the table. Then copies of a medium may have its id. */
export function joinLines(lines: readonly Line[], isOwn: boolean): JoinedLines[] {
  // A list of other people may use a number twice, but for songs.
  const media = Map.groupBy(lines, ({ id, row, hasSong }) => (id && (isOwn || hasSong) ? id : row));
  return [...media.values()]
    .flatMap((same): JoinedLines[] => (isOwn ? separateCopies(same) : [{ lines: same as Lines, errors: [] }]))
    .sort((one, other) => one.lines[0].row - other.lines[0].row);
}

type Lines = [Line, ...Line[]];

function isMoved(lines: readonly Line[]): boolean {
  const written = lines.find(({ home }) => home !== "");
  return written !== undefined && written.home !== written.place;
}
const songOf = ({ rawSong, cells }: Line) =>
  rawSong || `${cells.value("trackPosition")}\0${cells.value("trackTitle")}`;

interface Medium {
  lines: Lines;
  songs: Set<string>;
}

/** The first line of a medium has what the program stores of it. A copy of other lines says nothing of new songs. */
function isCopy(part: readonly Line[], { lines, songs }: Medium): boolean {
  const hasArchive = ({ archive }: Line) => archive !== "";
  return part.some(hasArchive) ? lines.some(hasArchive) : part.every((line) => songs.has(songOf(line)));
}

/** People correct a place or a title in only some lines of a medium, or in all those that they have copied. */
function separateCopies(lines: readonly Line[]): JoinedLines[] {
  const parts = [...Map.groupBy(lines, ({ place, title }) => `${place}\0${title}`).values()] as Lines[];
  // What has moved may be a copy of what stands there still, and what somebody has typed belongs to either.
  const orderOf = (part: Lines) => (part.every(({ home }) => home === "") ? 2 : Number(isMoved(part)));
  parts.sort((one, other) => orderOf(one) - orderOf(other));
  const media: Lines[] = [];
  const byPlace = new Map<string, Medium>();
  let own: Medium | undefined;
  for (const part of parts) {
    const [{ place }] = part;
    const known = byPlace.get(place) ?? own;
    if (known && !isCopy(part, known)) {
      known.lines.push(...part);
      for (const line of part) known.songs.add(songOf(line));
    } else {
      const medium = { lines: part, songs: new Set(part.map(songOf)) };
      own ??= medium;
      if (!byPlace.has(place)) byPlace.set(place, medium);
      media.push(part);
    }
  }
  const isApart = (medium: Lines) => medium !== media[0] && isMoved(medium);
  const titles = media.flatMap((medium) => (isApart(medium) ? [] : medium[0].title));
  return media.map((medium) => ({
    errors: findFaults(medium),
    ...(isApart(medium) ? { namesakes: [] } : titles.length > 1 && { namesakes: titles }),
    lines: medium.sort((one, other) => one.row - other.row),
  }));
}

/** The program stores one state of a medium, and one place. Others come from another medium, or from another export. */
function findFaults(lines: readonly Line[]): readonly string[] {
  const stored = lines.filter(({ archive }) => archive !== "");
  const homes = new Set(lines.flatMap(({ home }) => home || []));
  if (homes.size > 1 || new Set(stored.map(({ archive }) => archive)).size > 1) return [CONTRARY_LINES];
  return new Set(stored.map(({ texts }) => texts.join("\0"))).size < stored.length ? [REPEATED_SONG] : [];
}
