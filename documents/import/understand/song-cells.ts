/** Reads the song of a line, and what somebody has changed in it since the program wrote it. */
import { type ArtistFields, trackArtist } from "../../../records/display";
import type { MediaTrack } from "../../../records/record";
import { isPlainRecord } from "../../../shared/json";
import type { contentColumns } from "../../export/detail-sheets";
import type { TrackOrigin } from "../candidate";
import { parseStrictJson } from "../read/strict-json";
import type { ImportField } from "./fields";
import { couldBecome, isCutOff, sameTextIn } from "./retyped-cells";
import { isCellTime, LONG_TIME, typedTime } from "./retyped-times";
import type { TableLine, TableTexts } from "./table-line";

export const INVALID_TRACKS = "Ungültige Inhaltsdaten";

/** The column of each of a song's texts. */
export const songColumns = {
  position: "trackPosition",
  title: "trackTitle",
  artist: "trackArtist",
  duration: "duration",
  group: "group",
  side: "side",
  counter: "counter",
  year: "trackYear",
  id: "trackId",
} as const satisfies Partial<Record<keyof MediaTrack, ImportField>>;

/** Cassettes have a sheet of their own, which shows more. */
export type SongField = keyof typeof songColumns | keyof typeof contentColumns;
/** What the cells of a line say of its song. A field without a column is absent. */
export type SongCells = Partial<Record<SongField, string>>;

export function songCells(line: TableLine): SongCells {
  const cells = Object.entries(songColumns).map(([field, column]) => [field, line.value(column)] as const);
  return Object.fromEntries(cells.filter(([, text]) => text !== undefined));
}

export interface SongLine {
  cells: SongCells;
  /** The song as the program wrote it there. Absent: somebody has added it, or the file doesn't tell. */
  stored?: MediaTrack | undefined;
}

export interface Song {
  /** Not yet checked. */
  track: MediaTrack;
  /** Absent for a song that somebody has added. */
  origin?: TrackOrigin;
}

export function readStoredSong(text: string): MediaTrack {
  // Covers stand at the end of a track and are all that can be too long for a cell.
  const track = parseStrictJson(isCutOff(text) ? text.replace(/,"cover.*$/s, "}") : text);
  if (!isPlainRecord(track)) throw new Error(INVALID_TRACKS);
  return track as unknown as MediaTrack;
}

interface SongTexts extends TableTexts {
  /** The table shows the artist of this medium where a song has none of its own. */
  artistsOf?: ArtistFields | undefined;
}

export function readSong({ cells, stored }: SongLine, texts: SongTexts): Song {
  const isSame = sameTextIn(texts);
  const track: MediaTrack = { title: "", position: "", duration: "", ...stored };
  const edited: SongField[] = [];
  for (const [cell, text] of Object.entries(cells) as [SongField, string][]) {
    const isArtist = cell === "artist" && texts.artistsOf !== undefined;
    // Tables for all media show who plays the lead in a film as its artist.
    const field = isArtist && stored?.video_kind === "film" ? "lead_actor" : cell;
    const before = stored?.[field] ?? "";
    const shown = isArtist && texts.artistsOf ? trackArtist(texts.artistsOf, stored ?? track) : before;
    const isTime = field === "duration" || field === "counter";
    const isTyped = isTime && (texts.isRetyped || isCellTime(text));
    if ((isTyped ? couldBecome : isSame)(shown, text) || (text === "" && !before)) continue;
    edited.push(field);
    const value = isTyped ? typedTime(text, timeLike(field, stored ?? cells, texts)) : text;
    if (value || Object.hasOwn(NAMED, field)) Object.assign(track, { [field]: value });
    else delete track[field];
  }
  if (!stored) return { track };
  const { position, title, duration, id } = stored;
  return { track, origin: { position, title, duration, ...(id && { id }), edited } };
}

/** Each song has these, if only as an empty text. */
const NAMED = { title: "", position: "", duration: "" };

/** Films take hours, songs minutes. */
function timeLike(field: SongField, song: MediaTrack | SongCells, { typedTimes }: TableTexts): string {
  const isLong = song.video_kind !== undefined && song.video_kind !== "clip";
  const before = isLong || field === "counter" ? song[field] : "";
  return before || (isLong ? LONG_TIME : typedTimes);
}

/** How far a line has gone from the song that it was made of. Whoever copies one gives it another title first. */
export function distance(origin: TrackOrigin | undefined): number {
  const weights = { title: 20, position: 10 } as Partial<Record<keyof MediaTrack, number>>;
  return (origin?.edited ?? []).reduce((sum, field) => sum + (weights[field] ?? 1), 0);
}

/**
 * Of several lines that were made of one song the one that is still most like it is that song. The others are new, with what
 * people see of them, unless they say nothing else: those belong to a copy of the medium.
 */
export function separateCopies(songs: readonly Song[]): Song[] {
  const originals = new Map<string, Song>();
  for (const song of songs) {
    const { id = "" } = song.origin ?? {};
    const known = originals.get(id);
    if (!known || distance(song.origin) < distance(known.origin)) originals.set(id, song);
  }
  return songs.flatMap((song) => {
    if (!song.origin?.id || originals.get(song.origin.id) === song) return song;
    const { id, source_id, notes, digital_marked, ...track } = song.track;
    const { cover, cover_back, cover_source, cover_back_source, ...seen } = track;
    return distance(song.origin) > 0 ? { track: seen } : [];
  });
}
