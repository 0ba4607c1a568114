/**
 * How far the saved queue was played. To save the queue is to write the whole library, so that waits for a change or for
 * the exit; this note is small enough for every title, and outlives a shutdown that asks nobody.
 */
import type { MusicPlaylist1500 } from "../../../shared/music";
import { readStored, writeStored } from "../../shell/base/storage";
import type { PlayerFacade1500 } from "../use-music-player";

const KEY = "kf-music-queue-place";

/** Notes each title that becomes the current one, until the returned function is called. */
export function followQueuePlace(player: PlayerFacade1500): () => void {
  let noted = "";
  return player.subscribe(() => {
    const { index, loading, playing, queue, recordId } = player.getState();
    // A queue that only waits hasn't moved on: it may lack titles that are out of reach today.
    if (!recordId || !(playing || loading)) return;
    // Counted from the end: what was played leaves the saved queue at its beginning.
    const place = JSON.stringify({ recordId, left: queue.length - index });
    if (place !== noted && writeStored(KEY, place)) noted = place;
  });
}

/** What is left of the saved queue; all of it when it doesn't hold the noted title. */
export function restOfQueue({ albumMode, recordIds }: MusicPlaylist1500): readonly string[] {
  let noted: { recordId?: unknown; left?: unknown } | null;
  try {
    noted = JSON.parse(readStored(KEY) ?? "null");
  } catch {
    return recordIds;
  }
  const { left, recordId } = noted ?? {};
  if (typeof recordId !== "string") return recordIds;
  // An album may hold a title twice, and titles after it may have been excluded since.
  const latest = albumMode ? Math.max(0, recordIds.length - Number(left)) : recordIds.length;
  return recordIds.slice(Math.max(0, recordIds.lastIndexOf(recordId, latest)));
}
