/** The keyboard's media keys. Left to itself, the browser would stop the sound without the player's knowledge. */
import { radioStore1980 } from "../../extras/radio/radio-store";
import type { PlayerFacade1500 } from "./use-music-player";

/** Hears the keys until the returned function is called. */
export function followMediaKeys(player: PlayerFacade1500): () => void {
  const { mediaSession } = navigator;
  /** Ends the radio where it plays, else the music. */
  const silence = (music: () => void) => () => (radioStore1980.owns() ? radioStore1980.stop() : music());
  const commands = {
    play: () => (radioStore1980.owns() ? undefined : player.play()),
    pause: silence(() => player.pause()),
    stop: silence(() => player.stop()),
    previoustrack: player.previous,
    nexttrack: player.next,
  };
  const names = Object.keys(commands) as (keyof typeof commands)[];
  for (const name of names) mediaSession.setActionHandler(name, () => void commands[name]());
  return () => {
    for (const name of names) mediaSession.setActionHandler(name, null);
  };
}
