/** How the contents of a video cassette change. Every change gives a new record. */
import type { MediaRecord, MediaTrack } from "../../../records/record";

/** Puts a content in the place of an older one, or at the end. Then at least a part of the cassette is listed. */
export function storeContent(record: MediaRecord, content: MediaTrack, place?: number): MediaRecord {
  const { tracks, video } = record;
  const state = video?.contents_state ?? "detailed";
  return {
    ...record,
    tracks: place === undefined ? [...tracks, content] : tracks.with(place, content),
    video: { ...video, contents_state: state === "not_itemized" ? "partial" : state },
  };
}

/** Changes places with the neighbour, and numbers all contents anew. */
export function moveContent(record: MediaRecord, place: number, direction: -1 | 1): MediaRecord {
  const moved = record.tracks[place];
  if (!moved) return record;
  const tracks = record.tracks.toSpliced(place, 1).toSpliced(place + direction, 0, moved);
  return { ...record, tracks: tracks.map((track, index) => ({ ...track, position: String(index + 1) })) };
}

export function deleteContent(record: MediaRecord, place: number): MediaRecord {
  return { ...record, tracks: record.tracks.toSpliced(place, 1) };
}

/** Whether a title or a name holds the text that was typed. */
export function contentMatches(content: MediaTrack, text: string, locale: string): boolean {
  const { title, artist, lead_actor } = content;
  return [title, artist, lead_actor]
    .join(" ")
    .toLocaleLowerCase(locale)
    .includes(text.toLocaleLowerCase(locale));
}
