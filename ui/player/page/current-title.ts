/** The title that plays, on whatever page the user is. */
import type { MusicRecord1500 } from "../../../shared/music";
import { fetchMusicRecord1500 } from "../request";
import type { MusicPage } from "./state";

/** The system's display loads no address of the program's own, but the picture itself. */
async function loadPicture(address: string): Promise<string> {
  if (!address.startsWith(location.origin)) return address;
  const response = await fetch(address);
  if (!response.ok) throw new Error("No picture");
  return URL.createObjectURL(await response.blob());
}

/**
 * Looks the title up where no list has shown it yet, and shows it on the system's media display, until the end.
 * `coverAddress` is empty for a title without a picture.
 */
export function followCurrentTitle(
  page: MusicPage,
  coverAddress: (record: MusicRecord1500) => string = () => "",
): () => void {
  const { player, state } = page;
  let asked: string | null = null;
  let named: MusicRecord1500 | undefined;
  let picture = "";

  async function name(record: MusicRecord1500 | undefined): Promise<void> {
    const { mediaSession } = navigator;
    named = record;
    URL.revokeObjectURL(picture);
    picture = "";
    if (!record) {
      mediaSession.metadata = null;
      return;
    }
    const { album, artist, title } = record;
    mediaSession.metadata = new MediaMetadata({ title, artist, album });
    const address = coverAddress(record);
    const src = address && (await loadPicture(address).catch(() => ""));
    if (src === "") return;
    if (named !== record) {
      URL.revokeObjectURL(src);
      return;
    }
    picture = src;
    mediaSession.metadata = new MediaMetadata({ title, artist, album, artwork: [{ src }] });
  }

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
    if (record !== named) void name(record);
  }

  const ends = [player.subscribe(follow), state.subscribe(follow)];
  follow();
  return () => {
    for (const end of ends) end();
    void name(undefined);
  };
}
