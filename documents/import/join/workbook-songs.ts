/** Puts the songs of a medium together from a workbook's list of songs and its sheet for cassettes. */
import type { MediaTrack } from "../../../records/record";
import { CONTRARY_LINES } from "../candidate";
import { namedColumns, nameOf } from "../compare/merge-tracks";
import { LONG_TIME, SHORT_TIME } from "../understand/retyped-times";
import { asAdded, readSong, type Song, type SongCells, separateCopies } from "../understand/song-cells";
import type { TableTexts } from "../understand/table-line";
import type { StoredMedium } from "./data-sheet";
import { type DetailLine, readContentCells } from "./detail-sheets";

/** A line about a song, and the mark that tells which one it was. */
export interface SongLine {
  cells: SongCells;
  mark: string;
}

type StoredMedia = ReadonlyMap<string, StoredMedium>;

function findStored(data: StoredMedia, mark: string): MediaTrack | undefined {
  const end = mark.lastIndexOf("#");
  return data.get(mark.slice(0, end))?.tracks?.[Number(mark.slice(end + 1)) - 1];
}

/** For workbooks of earlier versions, which have no marks. Most songs are still called the same. */
export function markByName(lines: readonly SongLine[], id: string, data: StoredMedia): SongLine[] {
  const left = new Map((data.get(id)?.tracks ?? []).map((track, place) => [place, track]));
  return lines.map((line) => {
    const { id: songId, position = "", title = "" } = line.cells;
    const isSame = (track: MediaTrack) =>
      songId ? track.id === songId : nameOf(track) === nameOf({ position, title });
    const [place] = [...left].find(([, track]) => isSame(track)) ?? [];
    if (place === undefined) return line;
    left.delete(place);
    return { ...line, mark: `${id}#${place + 1}` };
  });
}

interface MediumSongs {
  songs: Song[];
  errors: Set<string>;
  /** Columns with words that aren't understood, or that belong to no song. */
  unread: Set<string>;
}

/** `id`: that of the medium that the lines are for. */
export function readSongs(
  id: string,
  lines: readonly SongLine[],
  contents: readonly DetailLine[],
  data: StoredMedia,
  texts: TableTexts,
): MediumSongs {
  const listed = lines.map(({ cells, mark }): Song => {
    const song = readSong(cells, findStored(data, mark), texts);
    // Who gives a line to another medium adds its song there.
    return mark.startsWith(`${id}#`) ? song : { track: asAdded(song.track) };
  });
  const songs = separateCopies(listed, (_, index) => lines[index]?.mark);
  const medium: MediumSongs = { songs, errors: new Set(), unread: new Set() };
  addContents(medium, lines, contents, data, texts);
  return medium;
}

function addContents(
  { songs, errors, unread }: MediumSongs,
  lines: readonly SongLine[],
  contents: readonly DetailLine[],
  data: StoredMedia,
  texts: TableTexts,
): void {
  const read = contents.map(({ content = {}, mark }): Song => {
    const stored = findStored(data, mark);
    const { video_kind, ...cells } = readContentCells(content, unread);
    const isClip = video_kind === "clip" && !stored?.video_kind;
    const isLong = video_kind !== undefined && video_kind !== "clip";
    const all = video_kind === undefined || isClip ? cells : { ...cells, video_kind };
    return readSong(all, stored, { ...texts, typedTimes: isLong ? LONG_TIME : SHORT_TIME });
  });
  const apart = separateCopies(read, (_, index) => contents[index]?.mark);
  const byMark = new Map(songs.flatMap((song, index) => (song.origin ? [[lines[index]?.mark, song]] : [])));
  const names = new Set(songs.map(({ track }) => nameOf(track)));
  for (const [index, { track, origin }] of apart.entries()) {
    const { content = {}, mark } = contents[index] as DetailLine;
    if (!origin) {
      if (!track.title) {
        for (const field of Object.keys(content))
          if (content[field]) unread.add(namedColumns[field] ?? field);
      } else if (!names.has(nameOf(track))) songs.push({ track });
      continue;
    }
    const song = byMark.get(mark);
    if (!song?.origin) continue;
    for (const field of origin.edited) {
      if (song.origin.edited.includes(field) && song.track[field] !== track[field])
        errors.add(CONTRARY_LINES);
      song.track = { ...song.track, [field]: track[field] };
    }
    song.origin = { ...origin, edited: [...new Set([...song.origin.edited, ...origin.edited])] };
  }
}
