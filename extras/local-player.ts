/** The music player, as the radio knows it: the two share the speakers. */

export interface RadioReturnHandle1990 {
  valid(): boolean;
  volume(share: number): void;
  cancel(): void;
  commit(): void;
}

export interface LocalPlayer {
  getState(): { playing: boolean; source?: unknown; index: number; crossfade: number };
  pause(): void;
  setSourceGain1990(gain: number): void;
  prepareRadioReturn1990(index: number, signal: AbortSignal): Promise<RadioReturnHandle1990>;
}

let localPlayer: LocalPlayer | undefined;

/** Makes a player the one that the radio speaks to, until the returned function is called. */
export function registerLocalPlayer1990(player: LocalPlayer): () => void {
  localPlayer = player;
  return () => {
    if (localPlayer === player) localPlayer = undefined;
  };
}

export const currentLocalPlayer1990 = (): LocalPlayer | undefined => localPlayer;
