/** Tells the spectrum what plays, whatever page the user is on. */
import { radioStore1980 } from "../../../extras/radio/radio-store";
import { setSpectrumPlayback1605 } from "../../../extras/spectrum/engine";
import type { SpectrumPlayback1605 } from "../../../shared/spectrum";
import { radioTexts1980 } from "../../../texts/music/radio";
import { keyedText } from "../../../texts/read";
import type { MusicPage } from "./state";

/** Goes on until the returned function is called. */
export function followNowPlaying(page: MusicPage): () => void {
  const { player, state } = page;
  // The last state told, as JSON. No JSON text is empty, so the first call always tells.
  let told = "";

  function playback(): SpectrumPlayback1605 {
    const radio = radioStore1980.get();
    const music = player.getState();
    const active = { playing: radio.playing || music.playing, loading: radio.loading || music.loading };
    // The radio goes before a title that is still loaded in the player; a station has no record
    // and no length.
    if (radio.playing) {
      const title = keyedText(radioTexts1980, page.language(), radio.station);
      return { recordId: null, title, artist: "", elapsed: 0, duration: 0, ...active, radio: true };
    }
    // A title that the page doesn't know yet goes out without a name. Once `addRecords` brings it,
    // the state changes and `tell` runs again.
    const { title = "", artist = "" } = page.recordOf(music.recordId) ?? {};
    const { currentTime: elapsed, duration, recordId } = music;
    // A length that isn't a number yet becomes 0.
    return { recordId, title, artist, elapsed, duration: duration || 0, ...active, radio: false };
  }
  function tell(): void {
    const now = playback();
    // `playback` makes a new object each time, so only its content can show whether something
    // changed.
    const text = JSON.stringify(now);
    if (text === told) return;
    told = text;
    setSpectrumPlayback1605(now);
  }

  const ends = [player.subscribe(tell), state.subscribe(tell), radioStore1980.subscribe(tell)];
  tell();
  return () => {
    for (const end of ends) end();
    // Comes after the subscriptions end, so no late change can tell a title again.
    setSpectrumPlayback1605(undefined);
  };
}
