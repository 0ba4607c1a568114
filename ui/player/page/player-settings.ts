/** Volume, crossfade and loudness, kept over restarts. */
import { readStored, writeStored } from "../../shell/base/storage";
import { LONGEST_CROSSFADE } from "../engine/transitions";
import type { PlayerFacade1500 } from "../use-music-player";

const KEY = "kf-music-player1500";

export function savePlayerSettings(player: PlayerFacade1500): void {
  const { crossfade, loudness1950 = false, volume } = player.getState();
  writeStored(KEY, JSON.stringify({ volume, crossfade, loudness1950 }));
}

export function applyPlayerSettings(player: PlayerFacade1500): void {
  let stored: { volume?: unknown; crossfade?: unknown; loudness1950?: unknown } | null;
  try {
    stored = JSON.parse(readStored(KEY) ?? "null");
  } catch {
    return;
  }
  const { crossfade, loudness1950, volume } = stored ?? {};
  if (loudness1950 === true) player.setLoudness1950(true);
  if (typeof volume === "number") player.setVolume(volume);
  const seconds = Number.isInteger(crossfade) ? Number(crossfade) : Number.NaN;
  if (seconds >= 0 && seconds <= LONGEST_CROSSFADE) player.setCrossfade(seconds);
}
