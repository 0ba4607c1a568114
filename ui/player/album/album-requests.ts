/** Which recordings belong to a physical medium: asked of the music library, which also keeps the user's choices. */

import { displayTitle, recordArtist, trackArtist } from "../../../records/display";
import { audioKinds } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { AlbumDescriptor1600, AlbumResolution1600 } from "../../../shared/music";
import { normalizeAlbumTitle } from "../../../shared/text";
import { requestMusic1500 } from "../request";

export function albumDescriptor1600(record: MediaRecord): AlbumDescriptor1600 {
  return {
    id: record.id,
    artist: recordArtist(record),
    title: displayTitle(record),
    tracks: record.tracks.map((track) => ({ ...track, artist: trackArtist(record, track) })),
  };
}

export const resolveAlbumPlayback1600 = (album: AlbumDescriptor1600, signal?: AbortSignal) =>
  requestMusic1500("albumPlayback", { operation: "resolve", album }, signal);

export const confirmAlbumSlot1600 = (
  album: AlbumDescriptor1600,
  slotKey: string,
  recordId: string,
  signal?: AbortSignal,
) => requestMusic1500("albumPlayback", { operation: "confirm", album, slotKey, recordId }, signal);

export const clearAlbumSlot1600 = (album: AlbumDescriptor1600, slotKey: string, signal?: AbortSignal) =>
  requestMusic1500("albumPlayback", { operation: "clear", album, slotKey }, signal);

export const setAlbumTracklistSource1600 = (
  album: AlbumDescriptor1600,
  source: AlbumDescriptor1600,
  signal?: AbortSignal,
) => requestMusic1500("albumPlayback", { operation: "setTracklistSource", album, source }, signal);

export const clearAlbumTracklistSource1600 = (album: AlbumDescriptor1600, signal?: AbortSignal) =>
  requestMusic1500("albumPlayback", { operation: "clearTracklistSource", album }, signal);

/** The slots that can be played, in the medium's order. */
export function playableSlots({ slots }: AlbumResolution1600) {
  return slots.filter(({ availability, recordId, status }) => {
    return status === "matched" && availability !== "offline" && Boolean(recordId);
  });
}

export function playableAlbumRecordIds1600(resolution: AlbumResolution1600): string[] {
  return playableSlots(resolution).map(({ recordId = "" }) => recordId);
}

/** Other media of the artist whose track list this one could borrow, other editions of the album first. */
export function sameArtistAlbums(
  record: MediaRecord,
  collection: readonly MediaRecord[],
  locale?: string,
): MediaRecord[] {
  const artistKey = (other: MediaRecord) => recordArtist(other).trim().toLowerCase();
  const titleKey = (other: MediaRecord) => normalizeAlbumTitle(displayTitle(other));
  const [artist, title] = [artistKey(record), titleKey(record)];
  if (artist === "") return [];
  const isOther = (other: MediaRecord) => (titleKey(other) === title ? 0 : 1);
  return collection
    .filter(
      (other) =>
        other.id !== record.id &&
        audioKinds.includes(other.kind) &&
        artistKey(other) === artist &&
        other.tracks.some((track) => track.title.trim() !== ""),
    )
    .sort((a, b) => isOther(a) - isOther(b) || displayTitle(a).localeCompare(displayTitle(b), locale));
}
