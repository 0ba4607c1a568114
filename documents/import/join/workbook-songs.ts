/** Puts the songs of a medium together from a workbook's list of songs and its sheet for cassettes. */
import type { MediaTrack } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { AMBIGUOUS_SONG, CONTRARY_LINES } from "../candidate";
import { findSongs, nameOf } from "../compare/find-songs";
import { namedColumns } from "../compare/merge-tracks";
import { plainText } from "../understand/retyped-cells";
import type { SongCells, SongField, SongLine } from "../understand/song-cells";
import { type DetailLine, readContentCells } from "./detail-sheets";

interface MediumSongs {
  songs: readonly SongLine[];
  errors: readonly string[];
  /** Columns with words that aren't understood, or that belong to no song. */
  unread: readonly string[];
}

/** `stored`: the songs of the medium as the program wrote them. */
export function readSongLines(
  lines: readonly SongCells[],
  contents: readonly DetailLine[],
  stored: readonly MediaTrack[],
): MediumSongs {
  const errors = new Set<string>();
  const unread = new Set<string>();
  const songs = findSources(lines, stored, errors);
  const shown = stored.map((track): MediaTrack => ({ ...track, video_kind: track.video_kind ?? "clip" }));
  const cells = contents.flatMap(({ content }) => (content ? readContentCells(content, unread) : []));
  for (const line of findSources(cells, shown, errors)) {
    const source = line.stored && stored[shown.indexOf(line.stored)];
    if (source) addEdits(line, songs.find((song) => song.stored === source)?.cells, errors);
    else addContent(line.cells, songs, unread);
  }
  return { songs, errors: [...errors], unread: [...unread] };
}

/** Both sheets show a song. What somebody has written on one of them counts. */
function addEdits({ cells, stored }: SongLine, song: SongCells | undefined, errors: Set<string>): void {
  const isEdited = (field: SongField, text = "") => plainText(stored?.[field] ?? "") !== plainText(text);
  for (const [field, text] of Object.entries(cells) as [SongField, string][]) {
    if (!song || !isEdited(field, text)) continue;
    const other = song[field];
    if (other !== undefined && other !== text && isEdited(field, other)) errors.add(CONTRARY_LINES);
    song[field] = text;
  }
}

function addContent(line: SongCells, songs: SongLine[], unread: Set<string>): void {
  // Nobody has to say of a clip that it is one.
  const { video_kind, ...others } = line;
  const cells = video_kind === "clip" ? others : line;
  if (!line.title) {
    for (const [field, text] of Object.entries(line)) if (text) unread.add(namedColumns[field] ?? field);
  } else if (!songs.some((song) => nameOf(song.cells) === nameOf(line))) songs.push({ cells });
}

/** Which stored song each line was. Lines that only repeat another one say nothing. */
function findSources(
  lines: readonly SongCells[],
  stored: readonly MediaTrack[],
  errors: Set<string>,
): SongLine[] {
  const written = new Set(lines.map(({ id }) => id));
  const ids = new Set(stored.flatMap(({ id }) => (id && written.has(id) ? id : [])));
  const idOf = ({ id = "" }: SongCells | MediaTrack) => (ids.has(id) ? id : "");
  const songsOf = Map.groupBy(stored, idOf);
  const sources = new Map<SongCells, MediaTrack>();
  for (const [id, own] of Map.groupBy(lines, idOf)) {
    if (pairLines(own, songsOf.get(id) ?? [], sources)) errors.add(AMBIGUOUS_SONG);
  }
  const known = [...sources.keys()];
  return lines.flatMap((line): SongLine[] => {
    const source = sources.get(line);
    if (source) return [{ cells: { ...line }, stored: source }];
    // The id is that of the song from whose line it was copied.
    const { id, ...cells } = line;
    return known.some((other) => sameValue(other, line)) ? [] : [{ cells }];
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
