/** Puts the songs of a medium together from a workbook's list of songs and its sheet for cassettes. */
import type { MediaTrack } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { AMBIGUOUS_SONG, CONTRARY_LINES } from "../candidate";
import { findSongs, nameOf } from "../compare/find-songs";
import { namedColumns } from "../compare/merge-tracks";
import { LONG_TIME, SHORT_TIME } from "../understand/retyped-times";
import { asAdded, readSong, type Song, type SongCells, type SongField } from "../understand/song-cells";
import type { TableTexts } from "../understand/table-line";
import { type DetailLine, readContentCells } from "./detail-sheets";

interface MediumSongs {
  songs: Song[];
  errors: Set<string>;
  /** Columns with words that aren't understood, or that belong to no song. */
  unread: Set<string>;
}

/** `stored`: the songs of the medium as the program wrote them. Absent: that sheet is gone. */
export function readSongs(
  lines: readonly SongCells[],
  contents: readonly DetailLine[],
  stored: readonly MediaTrack[] | undefined,
  texts: TableTexts,
): MediumSongs {
  const medium: MediumSongs = { songs: [], errors: new Set(), unread: new Set() };
  const bySource = new Map<MediaTrack, Song>();
  for (const { cells, source } of findSources(lines, stored ?? [], medium.errors)) {
    const song = readSong(cells, source, texts);
    if (source) bySource.set(source, song);
    medium.songs.push(source || !stored ? song : { track: asAdded(song.track) });
  }
  addContents(medium, bySource, contents, stored ?? [], texts);
  return medium;
}

interface SourcedLine {
  cells: SongCells;
  /** Absent for a song that somebody has added. */
  source?: MediaTrack | undefined;
}

/** Which stored song each line was. Lines that only repeat another one say nothing. */
function findSources(
  lines: readonly SongCells[],
  stored: readonly MediaTrack[],
  errors: Set<string>,
): SourcedLine[] {
  const written = new Set(lines.map(({ id }) => id));
  const ids = new Set(stored.flatMap(({ id }) => (id && written.has(id) ? id : [])));
  const idOf = ({ id = "" }: SongCells | MediaTrack) => (ids.has(id) ? id : "");
  const songsOf = Map.groupBy(stored, idOf);
  const sources = new Map<SongCells, MediaTrack>();
  for (const [id, own] of Map.groupBy(lines, idOf)) {
    if (pairLines(own, songsOf.get(id) ?? [], sources)) errors.add(AMBIGUOUS_SONG);
  }
  const known = [...sources.keys()];
  return lines.flatMap((cells) => {
    const source = sources.get(cells);
    return !source && known.some((other) => sameValue(other, cells)) ? [] : { cells, source };
  });
}

/** Adds what is clear, and tells whether a line is left that may be new as well as a song that no other line is about. */
function pairLines(
  lines: readonly SongCells[],
  songs: readonly MediaTrack[],
  sources: Map<SongCells, MediaTrack>,
): boolean {
  const fields = [...new Set(lines.flatMap(Object.keys))].filter((field) => field !== "id") as SongField[];
  const shown = (song: SongCells | MediaTrack) =>
    Object.fromEntries(fields.map((field) => [field, song[field] ?? ""])) as unknown as MediaTrack;
  const [before, now] = [songs.map(shown), lines.map(shown)];
  // Songs without numbers have none in common.
  const found = [...findSongs(before, now, undefined).places].filter(
    ([at, place]) => now[at]?.position || now[at]?.title === before[place]?.title,
  );
  const places = new Map(found);
  const numbers = new Set(found.map(([at]) => now[at]?.position || undefined));
  const couldBe = (at: number, song: MediaTrack | undefined) => {
    const { id, position } = lines[at] as SongCells;
    return (id === undefined || id === (song?.id ?? "")) && !(position && numbers.has(position));
  };
  // Whoever has neither added, deleted nor sorted lines means the same song in each.
  const isInOrder =
    lines.length === songs.length &&
    found.every(([at, place]) => sameValue(before[at], before[place])) &&
    lines.every((line, at) => places.has(at) || (couldBe(at, songs[at]) && hasMore(line, songs[at])));
  const left = new Set(songs);
  for (const [at, cells] of lines.entries()) {
    const song = songs[(isInOrder ? at : places.get(at)) ?? -1];
    if (song && left.delete(song)) sources.set(cells, song);
  }
  return lines.some((cells, at) => !sources.has(cells) && [...left].some((song) => couldBe(at, song)));
}

/** Of a song that has got another title and number the rest is left. */
function hasMore({ title, ...cells }: SongCells, song: MediaTrack | undefined): boolean {
  const others = Object.entries(cells) as [SongField, string][];
  const isSame = ([field, text]: [SongField, string]) => text === (song?.[field] ?? "");
  return others.some((cell) => cell[1] !== "" && isSame(cell)) || others.every(isSame);
}

function addContents(
  { songs, errors, unread }: MediumSongs,
  bySource: ReadonlyMap<MediaTrack, Song>,
  contents: readonly DetailLine[],
  stored: readonly MediaTrack[],
  texts: TableTexts,
): void {
  const names = new Set(songs.map(({ track }) => nameOf(track)));
  const lines = contents.map(({ content = {} }) => readContentCells(content, unread));
  const known = stored.map((track) => ({ ...track, video_kind: track.video_kind ?? "clip" }) as MediaTrack);
  for (const { cells: all, source: shown } of findSources(lines, known, errors)) {
    const source = shown && stored[known.indexOf(shown)];
    const { video_kind, ...others } = all;
    const isClip = video_kind === "clip" && !source?.video_kind;
    const isLong = video_kind !== undefined && video_kind !== "clip";
    const cells = video_kind === undefined || isClip ? others : all;
    const { track, origin } = readSong(cells, source, {
      ...texts,
      typedTimes: isLong ? LONG_TIME : SHORT_TIME,
    });
    if (!(source && origin)) {
      if (!track.title) {
        for (const [field, text] of Object.entries(all)) if (text) unread.add(namedColumns[field] ?? field);
      } else if (!names.has(nameOf(track))) songs.push({ track });
      continue;
    }
    const song = bySource.get(source);
    if (!song?.origin) continue;
    for (const field of origin.edited) {
      if (song.origin.edited.includes(field) && song.track[field] !== track[field])
        errors.add(CONTRARY_LINES);
      song.track = { ...song.track, [field]: track[field] };
    }
    song.origin = { ...origin, edited: [...new Set([...song.origin.edited, ...origin.edited])] };
  }
}
