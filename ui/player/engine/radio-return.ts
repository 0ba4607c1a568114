/** How the music gives the speakers to the radio and takes them back. */
import type { RadioReturnHandle1990 } from "../../../extras/local-player";
import { hasCurrentData, type Player } from "./player";

export interface RadioReturn {
  setSourceGain1990(gain: number): void;
  /** Starts an entry silently beside the station. Every failure is "no_successor". */
  prepareRadioReturn1990(index: number, signal: AbortSignal): Promise<RadioReturnHandle1990>;
  /** How much one of the two elements counts in the spectrum. */
  spectrumWeight1902(audio: HTMLMediaElement): number;
}

const share = (value: number) => Math.max(0, Math.min(1, value));
const noSuccessor = () => new Error("no_successor");

export function createRadioReturn(player: Player): RadioReturn {
  return {
    setSourceGain1990(gain) {
      player.sourceGain1990 = share(gain);
      player.applyVolumes();
    },

    async prepareRadioReturn1990(index, signal) {
      const recordId = player.state.queue[index];
      if (recordId === undefined || player.disposed || signal.aborted) throw noSuccessor();
      player.stopTransition();
      player.desiredPlaying = false;
      const { epoch } = player;
      const slot = player.standby();
      const { audio } = slot;
      player.returnSlot1990 = slot;
      const isValid = () =>
        !player.disposed &&
        !signal.aborted &&
        player.returnSlot1990 === slot &&
        player.epoch === epoch &&
        player.state.queue[index] === recordId;
      const cancel = () => {
        signal.removeEventListener("abort", cancel);
        if (player.returnSlot1990 !== slot) return;
        player.returnSlot1990 = null;
        player.clearSlot(slot);
      };
      signal.addEventListener("abort", cancel);

      try {
        const loaded = await player.loadSlot({ slot, index, position: 0, plays: false, epoch });
        if (!loaded || !isValid()) throw noSuccessor();
        player.seekAudio(slot, 0);
        audio.volume = 0;
        player.applyLoudness(slot, epoch, slot.token);
        await player.race(slot, Promise.resolve(audio.play()), player.settings.loadTimeoutMs);
        if (!isValid() || audio.paused || !hasCurrentData(audio)) throw noSuccessor();
      } catch {
        cancel();
        throw noSuccessor();
      }

      return {
        valid: () => isValid() && !audio.paused,
        volume(value) {
          if (isValid()) audio.volume = player.state.volume * share(value);
        },
        cancel,
        commit() {
          if (!isValid() || audio.paused) throw noSuccessor();
          signal.removeEventListener("abort", cancel);
          player.returnSlot1990 = null;
          const before = player.active;
          player.active = slot;
          player.clearSlot(before);
          player.desiredPlaying = true;
          player.finishedRecordId = null;
          player.sourceGain1990 = 1;
          player.applyVolumes();
          slot.historySent = true;
          player.publish({
            index,
            recordId,
            ...player.sourceFields(slot),
            playing: true,
            loading: false,
            currentTime: audio.currentTime,
            duration: player.durationOf(slot),
            error: undefined,
            errorCode: undefined,
          });
          player.prepareSuccessor1605();
        },
      };
    },

    spectrumWeight1902(audio) {
      const { active, returnSlot1990, state } = player;
      const { fade } = player.transition;
      if (audio === returnSlot1990?.audio) return state.volume === 0 ? 0 : audio.volume / state.volume;
      if (!player.desiredPlaying) return 0;
      if (!fade) return audio === active.audio ? player.sourceGain1990 : 0;
      // What sounds has the volume that the fade had a moment ago.
      if (player.outputVolume1990 > 0) return audio.volume / player.outputVolume1990;
      return audio === fade.from.audio ? 1 - player.fadeProgress() : player.fadeProgress();
    },
  };
}
