import { derived } from "./derived";
import type { MediaRecord, MediaTrack } from "./record";
import { type FieldLines, fieldLines } from "./search-texts";

/** One row of a list: a medium, or one of its tracks. */
export class ListRow {
  #lines: FieldLines | undefined;

  constructor(
    readonly id: string,
    readonly album: MediaRecord,
    readonly track: MediaTrack | null = null,
    readonly trackIndex: number | null = null,
  ) {}

  /** `fieldLines` of the album, at hand because each keystroke asks for those of all rows. */
  get lines(): FieldLines {
    this.#lines ??= fieldLines(this.album);
    return this.#lines;
  }
}

export const albumRow = derived(
  (album: MediaRecord) => new ListRow(JSON.stringify([album.id, "album"]), album),
);

/** One row for each record, the same list for the same records. */
export const albumRows = derived((records: readonly MediaRecord[]): readonly ListRow[] =>
  records.map(albumRow),
);

/** One row for each track. */
export const trackRows = derived((album: MediaRecord): readonly ListRow[] => {
  const id = JSON.stringify([album.id, "track"]).slice(0, -1);
  return album.tracks.map((track, index) => new ListRow(`${id},${index}]`, album, track, index));
});
