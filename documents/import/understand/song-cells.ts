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

export interface Song {
  /** Not yet checked. */
  track: MediaTrack;
  /** Absent for a song that somebody has added. */
  origin?: TrackOrigin;
}

export function readStoredSong(text: string): MediaTrack {
  const track = parseStrictJson(isCutOff(text) ? endObject(text) : text);
  if (!isPlainRecord(track)) throw new Error(INVALID_TRACKS);
  return track as unknown as MediaTrack;
}

/** Covers stand at the end of a track and are all that can be too long for a cell. */
function endObject(text: string): string {
  for (let end = text.length, object = text; end > 0; ) {
    try {
      JSON.parse(object);
      return object;
    } catch {
      end = text.lastIndexOf(',"', end - 1);
      object = `${text.slice(0, end)}}`;
    }
  }
  return text;
}

interface SongTexts extends TableTexts {
  /** The table shows the artist of this medium where a song has none of its own. */
  artistsOf?: ArtistFields;
}

/** `stored`: the song as the program wrote it. */
export function readSong(cells: SongCells, stored: MediaTrack | undefined, texts: SongTexts): Song {
  const isSame = sameTextIn(texts);
  const track: Record<string, unknown> = { title: "", position: "", duration: "", ...stored };
  const edited: SongField[] = [];
  for (const [cell, text] of Object.entries(cells) as [SongField, string][]) {
    // Tables for all media show who plays the lead in a film as its artist.
    const field = cell === "artist" && texts.artistsOf && stored?.video_kind === "film" ? "lead_actor" : cell;
    const before = stored?.[field] ?? "";
    const shown =
      cell === "artist" && texts.artistsOf && stored ? trackArtist(texts.artistsOf, stored) : before;
    const isTime = field === "duration" || field === "counter";
    const isTyped = isTime && (texts.hasRetypedTimes || isCellTime(text));
    if ((isTyped ? couldBecome : isSame)(shown, text) || (text === "" && !before)) continue;
    edited.push(field);
    const value = isTyped ? readTime(field, text, stored, texts) : text;
    if (value || Object.hasOwn(NAMED, field)) track[field] = value;
    else delete track[field];
  }
  const song = track as unknown as MediaTrack;
  if (!stored) return { track: song };
  const { position, title, duration, id } = stored;
  return { track: song, origin: { position, title, duration, ...(id && { id }), edited } };
}

/** Each song has these, if only as an empty text. */
const NAMED = { title: "", position: "", duration: "" };

function readTime(
  field: "duration" | "counter",
  text: string,
  stored: MediaTrack | undefined,
  { typedTimes }: TableTexts,
): string {
  const before = stored?.[field];
  const isLong = stored?.video_kind !== undefined && stored.video_kind !== "clip";
  if (isLong) return typedTime(text, before || LONG_TIME);
  return typedTime(text, (field === "counter" && before) || typedTimes);
}

/** With what people see of it. */
export function asAdded({ id, source_id, notes, digital_marked, ...track }: MediaTrack): MediaTrack {
  const { cover, cover_back, cover_source, cover_back_source, ...shown } = track;
  return shown;
}

/** How far a line has gone from the song that it was made of. Whoever copies one gives it another title first. */
export function distance(origin: TrackOrigin | undefined): number {
  const weights = { title: 20, position: 10 } as Partial<Record<keyof MediaTrack, number>>;
  return (origin?.edited ?? []).reduce((sum, field) => sum + (weights[field] ?? 1), 0);
}

/**
 * Of several lines that were made of one song the one that is still most like it is that song. The others are new, unless
 * they say nothing else: those belong to a copy of the medium.
 */
export function separateCopies(
  songs: readonly Song[],
  markOf: (song: Song, index: number) => string | undefined,
): Song[] {
  const copies = new Set<number>();
  const byMark = Map.groupBy(songs.keys(), (index) => markOf(songs[index] as Song, index) ?? "");
  byMark.delete("");
  const editsOf = (index: number) => distance(songs[index]?.origin);
  for (const same of byMark.values()) {
    const [, ...others] =
      same.length > 1 ? same.toSorted((one, other) => editsOf(one) - editsOf(other)) : same;
    for (const index of others) copies.add(index);
  }
  if (copies.size === 0) return [...songs];
  return songs.flatMap((song, index) => {
    if (!copies.has(index)) return song;
    return editsOf(index) > 0 || !song.origin ? { track: asAdded(song.track) } : [];
  });
}
