/** The title that plays, on whatever page the user is. */
import type { MusicRecord1500 } from "../../../shared/music";
import { fetchMusicRecord1500 } from "../request";
import type { MusicPage } from "./state";

/** Looks the title up where no list has shown it yet, and names it to the system's media display, until the end. */
export function followCurrentTitle(page: MusicPage): () => void {
  const { player, state } = page;
  let asked: string | null = null;
  let named: MusicRecord1500 | undefined;

  function follow(): void {
    const { recordId } = player.getState();
    const record = page.recordOf(recordId);
    if (recordId && !record && recordId !== asked && page.isReady()) {
      asked = recordId;
      fetchMusicRecord1500(recordId).then(
        ({ record: found }) => found && page.addRecords([found]),
        () => undefined,
      );
    }
    if (record === named) return;
    named = record;
    const { mediaSession } = navigator;
    mediaSession.metadata = record
      ? new MediaMetadata({ title: record.title, artist: record.artist, album: record.album })
      : null;
  }

  const ends = [player.subscribe(follow), state.subscribe(follow)];
  follow();
  return () => {
    for (const end of ends) end();
  };
}
