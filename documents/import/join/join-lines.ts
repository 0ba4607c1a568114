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
  /** As the program wrote it, else as somebody has typed it. */
  song: string;
  /** All that the program stores of the song. */
  rawSong: string;
  hasSong: boolean;
  /** Somebody has taken it from another medium for its song. */
  isGuest?: boolean;
}

export interface JoinedLines {
  lines: Line[];
  errors: readonly string[];
  /**
   * What all media with its id are called, where only that tells copies from the one that they were made of. Nothing for a
   * copy that somebody has given another place.
   */
  namesakes?: readonly string[];
}

/** Numbers have two digits for people. */
export const placeOf = ({ shelf = "", position = "" }: { shelf?: string; position?: string }) =>
  shelf === "" && position === "" ? "" : `${padLocation(shelf)}\0${padLocation(position)}`;

/** `isOwn`: the program wrote the table. Then copies of a medium may have its id. */
export function joinLines(lines: readonly Line[], isOwn: boolean): JoinedLines[] {
  const media: JoinedLines[] = [];
  for (const [id, same] of Map.groupBy(lines, ({ id }) => id)) {
    // A list of other people may use a number twice, but for songs.
    const isApart = (line: Line) => id === "" || !(isOwn || line.hasSong);
    for (const line of same.filter(isApart)) media.push({ lines: [line], errors: [] });
    const others = same.filter((line) => !isApart(line));
    if (others.length > 0) media.push(...(isOwn ? separateCopies(others) : [{ lines: others, errors: [] }]));
  }
  const rowOf = ({ lines: [first] }: JoinedLines) => first?.row ?? 0;
  return media.sort((one, other) => rowOf(one) - rowOf(other));
}

/** Lines that have come together. */
interface Medium {
  /** Tells where the medium stands and what it is called. */
  first: Line;
  lines: Line[];
  songs: Set<string>;
  hasArchive: boolean;
}

const isMoved = ({ home, place }: Line) => home !== "" && home !== place;

function separateCopies(all: readonly Line[]): JoinedLines[] {
  const once = leaveOutRepeated(all);
  const lines = markGuests(once.lines);
  if (!lines) return [{ lines: [...all], errors: [CONTRARY_LINES] }];
  const isTyped = ({ archive, rawSong, isGuest }: Line) => isGuest || (archive === "" && rawSong === "");
  const written = lines.filter((line) => !isTyped(line));
  const media = joinWritten(written.length > 0 ? written : lines);
  const [original] = media;
  // Whoever types a song may leave out where its medium stands.
  for (const line of written.length > 0 ? lines.filter(isTyped) : []) {
    const isOf = ({ first: { place, title } }: Medium) =>
      (line.place === "" || line.place === place) && (line.title === "" || line.title === title);
    (media.find(isOf) ?? original)?.lines.push(line);
  }
  const isApart = (medium: Medium) => medium !== original && isMoved(medium.first);
  const titles = media.flatMap((medium) => (isApart(medium) ? [] : medium.first.title));
  return media.map((medium) => ({
    lines: medium.lines.sort((one, other) => one.row - other.row),
    errors: [...once.errors, ...findFaults(medium)],
    ...(isApart(medium) ? { namesakes: [] } : titles.length > 1 && { namesakes: titles }),
  }));
}

/** People correct a place or a title in only some lines of a medium, or in all those that they have copied. */
function joinWritten(lines: readonly Line[]): Medium[] {
  const groups = [...Map.groupBy(lines, ({ place, title }) => `${place}\0${title}`).values()] as [
    Line,
    ...Line[],
  ][];
  // What has moved may be a copy of what stands there still.
  groups.sort(([one], [other]) => Number(isMoved(one)) - Number(isMoved(other)));
  const media: Medium[] = [];
  const byPlace = new Map<string, Medium[]>();
  for (const group of groups) {
    const [first] = group;
    const near = byPlace.get(first.place) ?? [];
    let medium = [...near, ...media.slice(0, 1)].find((known) => !isCopy(group, known));
    if (!medium) {
      medium = { first, lines: [], songs: new Set(), hasArchive: false };
      media.push(medium);
      byPlace.set(first.place, [...near, medium]);
    }
    for (const line of group) {
      medium.lines.push(line);
      medium.songs.add(line.song);
      medium.hasArchive ||= line.archive !== "";
    }
  }
  return media;
}

/**
 * Lines that were corrected say something new of their medium; those of a copy are all there already. Songs may be alike, but
 * who copies single lines for another medium gives it a place or a song of its own.
 */
function isCopy(lines: readonly Line[], medium: Medium): boolean {
  if (lines.some(({ archive }) => archive !== "")) return medium.hasArchive;
  const isOwnSong = ({ cells, rawSong }: Line) =>
    !rawSong.includes(`"title":${JSON.stringify(cells.value("trackTitle"))}`);
  const isOther = lines.some((line) => isMoved(line) || isOwnSong(line));
  return isOther && lines.every(({ song }) => medium.songs.has(song));
}

const textOf = ({ texts }: Line) => texts.join("\0");

/** Who puts several exports together has most lines as often. Of others nobody can tell which one counts. */
function leaveOutRepeated(lines: readonly Line[]): { lines: readonly Line[]; errors: readonly string[] } {
  const stored = lines.filter(({ archive }) => archive !== "");
  const exports =
    stored.length > 1 ? stored.filter((line) => textOf(line) === textOf(stored[0] as Line)).length : 1;
  if (exports === 1) return { lines, errors: [] };
  const same = [...Map.groupBy(lines, textOf).values()];
  const isEdited = same.some((group) => group[0]?.rawSong && group.length % exports > 0);
  const kept = same.flatMap((group) => group.filter((_, index) => index % exports === 0));
  return { lines: kept, errors: isEdited ? [REPEATED_SONG] : [] };
}

/** What is stored of a medium tells where it stood. Lines that stood elsewhere come from other media, if that is clear. */
function markGuests(lines: readonly Line[]): readonly Line[] | undefined {
  const homes = new Set(lines.flatMap(({ home }) => home || []));
  if (homes.size < 2) return lines;
  const [home, ...others] = new Set(lines.flatMap((line) => (line.archive ? line.home : [])));
  if (home === undefined || others.length > 0) return undefined;
  return lines.map((line) => (line.home && line.home !== home ? { ...line, isGuest: true } : line));
}

/** The program stores one state of a medium in each export. */
function findFaults({ lines }: Medium): readonly string[] {
  const archives = new Set(lines.flatMap(({ archive }) => archive || []));
  return archives.size > 1 ? [CONTRARY_LINES] : [];
}
