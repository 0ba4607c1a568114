import { createRecord, type MediaRecord } from "../record";

/** A valid medium with a place of its own. */
export function medium(id: string, change: Partial<MediaRecord> = {}): MediaRecord {
  return { ...createRecord(), id, artist: "Anna", shelf: "1", position: id, ...change };
}
