/** The title that plays, on whatever page the user is. */
import { radioStore1980 } from "../../../extras/radio/radio-store";
import type { MusicRecord1500 } from "../../../shared/music";
import { RADIO_STATIONS } from "../../../shared/service-addresses";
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
  /** A title, or a radio station by its name. */
  let named: MusicRecord1500 | string | undefined;
  let picture = "";

  async function name(record: typeof named): Promise<void> {
    const { mediaSession } = navigator;
    named = record;
    URL.revokeObjectURL(picture);
    picture = "";
    if (!record) {
      mediaSession.metadata = null;
      return;
    }
    if (typeof record === "string") {
      mediaSession.metadata = new MediaMetadata({ title: record });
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
    const { playing, station } = radioStore1980.get();
    const sounding = playing ? RADIO_STATIONS[station].name : record;
    if (sounding !== named) void name(sounding);
  }

  const ends = [player.subscribe(follow), state.subscribe(follow), radioStore1980.subscribe(follow)];
  follow();
  return () => {
    for (const end of ends) end();
    void name(undefined);
  };
}
