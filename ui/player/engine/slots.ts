/** The two audio elements that take turns. */
import { registerSpectrumSource1605 } from "../../../extras/spectrum/engine";
import { CodedError } from "../../../shared/errors";
import { createPlayedTitleCounter } from "./played-time";
import {
  cancelledError,
  type MusicPlayerState1500,
  type Player,
  type PlayerSlot1500,
  seconds,
} from "./player";

const POSITION_INTERVAL_MS = 200;
/** A seek never lands on the very end. */
const END_MARGIN_SECONDS = 0.02;

export interface SlotOperations {
  clearSlot(slot: PlayerSlot1500): void;
  /** Waits for at most the limit; the slot's next wait, a clearing or a command ends it. */
  race<Value>(slot: PlayerSlot1500, work: Promise<Value>, limit: number): Promise<Value>;
  /** Gives the position that it went to. */
  seekAudio(slot: PlayerSlot1500, position: number): number;
  /** Publishes the current title's position, now and then unless forced. */
  publishPosition(force?: boolean): void;
  durationOf(slot: PlayerSlot1500): number;
  /** What the state shows of the file that a slot plays. */
  sourceFields(slot: PlayerSlot1500): Pick<MusicPlayerState1500, "source" | "usingFallback">;
}

/** All that belongs to the title that a slot holds. */
function noTitle(): Omit<PlayerSlot1500, "audio" | "token"> {
  return {
    recordId: null,
    index: -1,
    source: null,
    ready: false,
    inFlight: false,
    pendingSeek: null,
    cancelWait: null,
    bufferTimer: undefined,
    resolveAbort1970: null,
    historyId: "",
    historySent: false,
    playbackTime: createPlayedTitleCounter(),
    appliedLoudness1950: null,
    measurement1950: null,
    measurementTask1950: null,
    measurementAbort1950: null,
    measuring1950: false,
  };
}

export function createSlot(audio: HTMLAudioElement): PlayerSlot1500 {
  audio.preload = "auto";
  audio.volume = 0;
  return { audio, token: 0, ...noTitle() };
}

/** Hears the slot's element until the returned function is called. */
export function listenToSlot(player: Player, slot: PlayerSlot1500): () => void {
  const { audio } = slot;
  const ended = new AbortController();
  const on = (names: string[], react: () => void) => {
    for (const name of names) audio.addEventListener(name, react, { signal: ended.signal });
  };
  on(["loadedmetadata", "durationchange"], () => {
    if (slot.recordId !== null && slot.pendingSeek !== null && audio.readyState >= 1) {
      player.seekAudio(slot, slot.pendingSeek);
      slot.pendingSeek = null;
    }
    if (slot === player.active) player.publishPosition(true);
  });
  on(["seeking", "pause"], () => {
    // The end of a title pauses it too, and its last stretch was heard.
    if (!audio.ended) slot.playbackTime.suspend();
  });
  on(["timeupdate"], () => {
    // The news of the end comes behind this one, and what screens draw for it would delay the next title.
    if (audio.ended) player.ended(slot);
    if (slot === player.active) player.publishPosition();
    player.tick();
  });
  on(["canplay", "playing"], () => player.canPlay(slot));
  on(["waiting", "stalled"], () => player.buffering(slot));
  on(["ended"], () => player.ended(slot));
  on(["error"], () => player.failed(slot));
  const { playbackGain } = player.settings;
  const unregister = registerSpectrumSource1605(
    audio,
    () => player.spectrumWeight1902(audio),
    () => audio.volume * playbackGain.factor(audio),
    () => playbackGain.tap(audio),
  );
  return () => {
    ended.abort();
    unregister();
  };
}

export function createSlotOperations(player: Player): SlotOperations {
  const { settings } = player;
  let lastPosition = Number.NEGATIVE_INFINITY;

  function durationOf({ audio, source }: PlayerSlot1500): number {
    return seconds(audio.duration) || seconds(source?.durationSec);
  }

  return {
    durationOf,
    sourceFields: ({ source }) => ({
      source: source ?? undefined,
      usingFallback: source?.usingFallback === true,
    }),

    clearSlot(slot) {
      const { audio, source } = slot;
      slot.resolveAbort1970?.abort();
      slot.measurementAbort1950?.abort();
      settings.playbackGain.set(audio, null, false, true);
      slot.token += 1;
      slot.cancelWait?.();
      settings.clearTimeout(slot.bufferTimer);
      Object.assign(slot, noTitle());
      audio.pause();
      audio.volume = 0;
      // An empty address would count as an error.
      audio.removeAttribute("src");
      audio.load();
      source?.release1970?.();
    },

    race(slot, work, limit) {
      slot.cancelWait?.();
      return new Promise((resolve, reject) => {
        let isSettled = false;
        const end = (settle: () => void) => {
          if (isSettled) return;
          isSettled = true;
          settings.clearTimeout(timer);
          if (slot.cancelWait === cancel) slot.cancelWait = null;
          settle();
        };
        const cancel = () => end(() => reject(cancelledError()));
        const timer = settings.setTimeout(
          () => end(() => reject(new CodedError("timeout", "Audio source timed out"))),
          Math.max(1, limit),
        );
        slot.cancelWait = cancel;
        work.then(
          (value) => end(() => resolve(value)),
          (error) => end(() => reject(error)),
        );
      });
    },

    seekAudio(slot, position) {
      slot.playbackTime.suspend();
      const limit = durationOf(slot);
      const wanted = seconds(position);
      const target = limit > 0 ? Math.max(0, Math.min(wanted, limit - END_MARGIN_SECONDS)) : wanted;
      try {
        // After a jump the beginning of AAC is missing, also after one to where the element stands.
        if (slot.audio.currentTime !== target) slot.audio.currentTime = target;
      } catch {
        // The element isn't ready to seek; it starts where it is.
      }
      return target;
    },

    publishPosition(force = false) {
      const { active } = player;
      const now = settings.now();
      if (active.recordId === null || (!force && now - lastPosition < POSITION_INTERVAL_MS)) return;
      lastPosition = now;
      // An element without data stands at 0, wherever the title is to go on.
      const currentTime =
        active.audio.readyState === 0 ? player.state.currentTime : seconds(active.audio.currentTime);
      player.publish({ currentTime, duration: durationOf(active) });
    },
  };
}
