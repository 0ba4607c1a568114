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

/** One row for each track. */
export const trackRows = derived((album: MediaRecord): readonly ListRow[] => {
  const id = JSON.stringify([album.id, "track"]).slice(0, -1);
  return album.tracks.map((track, trackIndex) => ({ id: `${id},${trackIndex}]`, album, track, trackIndex }));
});
