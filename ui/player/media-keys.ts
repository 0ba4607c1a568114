/** The keyboard's media keys. Left to itself, the browser would stop the sound without the player's knowledge. */
import type { PlayerFacade1500 } from "./use-music-player";

/** Hears the keys until the returned function is called. */
export function followMediaKeys(player: PlayerFacade1500): () => void {
  const { mediaSession } = navigator;
  const commands = {
    play: player.play,
    pause: player.pause,
    stop: player.stop,
    previoustrack: player.previous,
    nexttrack: player.next,
  };
  const names = Object.keys(commands) as (keyof typeof commands)[];
  for (const name of names) mediaSession.setActionHandler(name, () => void commands[name]());
  return () => {
    for (const name of names) mediaSession.setActionHandler(name, null);
  };
}
