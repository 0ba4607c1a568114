import { derived } from "./derived";
import type { MediaRecord, MediaTrack } from "./record";

/** One row of a list: a medium, or one of its tracks. */
export interface ListRow {
  id: string;
  album: MediaRecord;
  track: MediaTrack | null;
  trackIndex: number | null;
}

export const albumRow = derived(
  (album: MediaRecord): ListRow => ({
    id: JSON.stringify([album.id, "album"]),
    album,
    track: null,
    trackIndex: null,
  }),
);

export function trackRow(album: MediaRecord, track: MediaTrack, trackIndex: number): ListRow {
  // Written by hand, since a list may hold a million rows.
  return { id: `[${JSON.stringify(album.id)},"track",${trackIndex}]`, album, track, trackIndex };
}
