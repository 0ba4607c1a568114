/** The pictures of music files: what the shelf holds of an album shows what it looks like. */

import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import type { MusicRecord1500 } from "../../../shared/music";
import { albumName, mediumName } from "../management/metadata";

/** By the ids of the media, and by artist and title. */
const coversOf = derived((media: readonly MediaRecord[]) => {
  const covers = new Map<string, string>();
  for (const medium of media) {
    if (!medium.cover) continue;
    covers.set(medium.id, medium.cover);
    covers.set(mediumName(medium), medium.cover);
  }
  return covers;
});

/** The address of a recording's picture; empty when none is known. */
export function coverOf(
  record: Pick<MusicRecord1500, "album" | "albumIds" | "artist" | "artwork6800">,
  media: readonly MediaRecord[],
): string {
  const covers = coversOf(media);
  const linked = record.albumIds.find((id) => covers.has(id));
  return record.artwork6800?.url ?? covers.get(linked ?? albumName(record) ?? "") ?? "";
}
