/** The panel with the volume's slider closes by itself when nobody touches it any more. */
import type { MusicPage } from "./state";

const OPEN_MS = 5000;

export interface VolumePanel {
  toggleVolume(): void;
  /** The panel stays open for as long as it is held. */
  holdVolume(): void;
  releaseVolume(): void;
}

export function createVolumePanel(page: MusicPage): VolumePanel {
  const { state } = page;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const holdVolume = () => clearTimeout(timer);
  const releaseVolume = () => {
    holdVolume();
    timer = setTimeout(() => state.set({ volumeOpen: false }), OPEN_MS);
  };
  return {
    holdVolume,
    releaseVolume,
    toggleVolume() {
      const volumeOpen = !state.get().volumeOpen;
      state.set({ volumeOpen });
      if (volumeOpen) releaseVolume();
      else holdVolume();
    },
  };
}
