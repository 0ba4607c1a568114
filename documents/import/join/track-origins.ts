/**
 * The program's own tables know what each song was called when they were written. So a song stays the same one, whatever
 * somebody has made of its number and title since.
 */
import type { MediaTrack } from "../../../records/record";
import { contentColumns } from "../../export/detail-sheets";
import type { TrackName, TrackOrigin, TrackOrigins } from "../candidate";
import type { ImportField } from "../understand/fields";

export const nameOf = ({ position, title }: TrackName) => `${position}\0${title}`;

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
} as const satisfies Partial<Record<keyof MediaTrack, ImportField>>;

export const songFields = Object.keys(songColumns) as (keyof typeof songColumns)[];

/** Cassettes have a sheet of their own, which shows more. */
export type SongField = keyof typeof songColumns | keyof typeof contentColumns;

/** The column by which messages name each field. */
export const namedColumns: Readonly<Record<SongField, string>> = { ...contentColumns, ...songColumns };

/** `empty`: the fields that have a column where nothing stands. */
export function originOf(stored: Partial<MediaTrack>, empty: readonly SongField[]): TrackOrigin {
  const { title = "", position = "", id } = stored;
  const emptied = empty.filter((field) => stored[field]);
  return { title, position, ...(id && { id }), ...(emptied.length > 0 && { emptied }) };
}

/**
 * Finds the songs of which the lines of a file were made, and takes them from those that are left. Who copies a line and
 * gives it another title adds a song, as does who writes a new one.
 */
export function followOrigins(
  existing: readonly MediaTrack[],
  left: Set<number>,
  imported: readonly MediaTrack[],
  settled: ReadonlyMap<MediaTrack, number>,
  origins: TrackOrigins | undefined,
) {
  const found = new Map<MediaTrack, number>();
  const added = new Set<MediaTrack>();
  const names = new Map<MediaTrack, TrackName>();
  for (const [index, track] of imported.entries()) {
    if (!origins || settled.has(track)) continue;
    const origin = origins[index];
    if (origin) names.set(track, origin);
    else added.add(track);
  }
  const ids = new Map(existing.flatMap(({ id }, place) => (id ? [[id, place] as const] : [])));
  const places = Map.groupBy(existing.keys(), (place) => nameOf(existing[place] as MediaTrack));
  const lines = Map.groupBy(names.keys(), (track) => {
    const { id, ...name } = names.get(track) as TrackName;
    return (id ? ids.get(id) : undefined) ?? nameOf(name);
  });
  for (const [origin, tracks] of lines) {
    const known = typeof origin === "number" ? [origin] : (places.get(origin) ?? []);
    const free = known.filter((place) => left.has(place));
    // Most that are called the same take another time, and stand in any order once somebody has sorted them.
    const durations = Map.groupBy(free, (place) => existing[place]?.duration);
    const nearness = (track: MediaTrack) =>
      likeness(track, names.get(track)) * 2 + Number(durations.has(track.duration));
    const nearest = nearestFirst(tracks, free.length, nearness);
    const songs = nearest.slice(0, free.length);
    if (known.length > 0) for (const track of nearest.slice(free.length)) added.add(track);
    const take = (track: MediaTrack, place: number | undefined) => {
      if (place === undefined) return;
      found.set(track, place);
      left.delete(place);
    };
    for (const track of songs) take(track, durations.get(track.duration)?.shift());
    const others = free.filter((place) => left.has(place));
    for (const track of songs) if (!found.has(track)) take(track, others.shift());
  }
  return { found, isAdded: (track: MediaTrack) => added.has(track) };
}

/** Of several lines that were made of one song the one that is still called like it is that song. */
export function likeness({ title, position }: MediaTrack, origin: TrackName | undefined): number {
  return Number(title === origin?.title) * 2 + Number(position === origin?.position);
}

/** Lines that are called the same stand in one order, unless there are more of them than songs. */
export function nearestFirst<Line>(lines: readonly Line[], songs: number, nearness: (line: Line) => number) {
  return lines.length > songs ? lines.toSorted((one, other) => nearness(other) - nearness(one)) : lines;
}

/** The others with its id are songs that somebody has added. */
export function addCopiedTracks(tracks: MediaTrack[], origins: (TrackOrigin | undefined)[]): void {
  const byId = Map.groupBy(tracks.keys(), (index) => tracks[index]?.id ?? "");
  byId.delete("");
  for (const same of byId.values()) {
    const names = new Set(same.map((index) => nameOf(tracks[index] as MediaTrack)));
    if (names.size < same.length) continue;
    const [, ...copies] = nearestFirst(same, 1, (index) =>
      likeness(tracks[index] as MediaTrack, origins[index]),
    );
    for (const index of copies) {
      tracks[index] = asAdded(tracks[index] as MediaTrack);
      origins[index] = undefined;
    }
  }
}

/** With what people see of it. */
export function asAdded({ id, source_id, notes, digital_marked, ...track }: MediaTrack): MediaTrack {
  const { cover, cover_back, cover_source, cover_back_source, ...shown } = track;
  return shown;
}
