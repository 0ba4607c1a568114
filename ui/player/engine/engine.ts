/** The music player: two audio elements that take turns, a queue, and one state that screens look at. */
import { createLoudnessAnalyzer } from "../loudness/analyzer";
import { createLoudnessGainGraph } from "../loudness/gain-graph";
import { createGapless } from "./gapless";
import { createLoading } from "./loading";
import { createLoudness } from "./loudness";
import { createManualFader } from "./manual-fader";
import { createPlaybackControl } from "./playback-control";
import {
  createTransition,
  initialPlayerState,
  type MusicPlayerOptions1500,
  type MusicPlayerState1500,
  type Player,
  type ResolveSource,
} from "./player";
import { createQueue } from "./queue";
import { createRadioReturn } from "./radio-return";
import { createSlot, createSlotOperations, listenToSlot } from "./slots";
import { createTransitions } from "./transitions";

const TICK_MS = 50;

/** What the player's own parts do for whoever has the engine. */
export const PLAYER_COMMANDS = [
  "play",
  "pause",
  "stop",
  "seek",
  "previous",
  "playIndex",
  "retryPrepared1970",
  "setSources3000",
  "setQueue",
  "setAlbumQueue",
  "addToQueue",
  "addNext1970",
  "removeFromQueue",
  "moveFuture110",
  "clearQueue",
  "excludeRecord1900",
  "invalidatePreparedSources",
  "next",
  "fadeNext",
  "setCrossfade",
  "setManualFade110",
  "setSourceGain1990",
  "prepareRadioReturn1990",
  "setLoudness1950",
  "setPlayedTitles",
] as const;

type Commands = Pick<Player, (typeof PLAYER_COMMANDS)[number]>;

export interface MusicPlayerEngine1500 extends Commands {
  getState(): MusicPlayerState1500;
  /** The listener is called after every change, until the returned function is. */
  subscribe(listener: () => void): () => void;
  setVolume(volume: number): void;
  resetPlayedTitles(): void;
  readonly outputVolume1990: number;
  dispose(): void;
}

function withDefaults(options: MusicPlayerOptions1500): Player["settings"] {
  return {
    now: () => performance.now(),
    setTimeout: (run, milliseconds) => window.setTimeout(run, milliseconds),
    clearTimeout: (timer) => window.clearTimeout(timer),
    setInterval: (run, milliseconds) => window.setInterval(run, milliseconds),
    clearInterval: (timer) => window.clearInterval(timer),
    loadTimeoutMs: 12_000,
    recoveryTimeoutMs: 45_000,
    createAudio: () => new Audio(),
    loudnessAnalysis: createLoudnessAnalyzer(),
    playbackGain: createLoudnessGainGraph(),
    ...options,
  };
}

export function createMusicPlayerEngine(
  resolve: ResolveSource,
  options: MusicPlayerOptions1500 = {},
): MusicPlayerEngine1500 {
  const settings = withDefaults(options);
  const { initialPlayedTitles: count = 0, onPlayedTitles } = options;
  const playedTitles = Number.isSafeInteger(count) && count > 0 ? count : 0;
  const listeners = new Set<() => void>();
  const slots = [createSlot(settings.createAudio()), createSlot(settings.createAudio())] as const;
  let ticker: number | undefined;

  /** The program lies open all day, and while nothing plays its clock rests. */
  function keepTime(): void {
    const { desiredPlaying, pendingExclusion1970: excluded, state } = player;
    const isNeeded = desiredPlaying || (excluded !== null && excluded !== state.recordId);
    if (isNeeded) ticker ??= settings.setInterval(() => player.tick(), TICK_MS);
    else stopClock();
  }
  function stopClock(): void {
    settings.clearInterval(ticker);
    ticker = undefined;
  }

  const player = {
    resolve,
    settings,
    slots,
    state: Object.freeze({ ...initialPlayerState, playedTitles }),
    active: slots[0],
    transition: createTransition(),
    desiredPlaying: false,
    finishedRecordId: null,
    epoch: 0,
    disposed: false,
    pendingExclusion1970: null,
    pendingExclusionFade1970: false,
    failedLocations: new Map(),
    enabledSources3000: {},
    sourceGain1990: 1,
    returnSlot1990: null,
    gainUnavailable1950: false,
    standby: () => (player.active === slots[0] ? slots[1] : slots[0]),
    still: (slot, epoch, token) => !player.disposed && player.epoch === epoch && slot.token === token,
    publish(patch) {
      if (player.disposed) return;
      player.state = { ...player.state, ...patch };
      player.state = Object.freeze({ ...player.state, ...player.loudnessFields(), ...player.faderFields() });
      keepTime();
      for (const listener of [...listeners]) listener();
    },
    setPlayedTitles(played) {
      if (played === player.state.playedTitles) return;
      player.publish({ playedTitles: played });
      onPlayedTitles?.(played);
    },
  } as Player;
  for (const create of [
    createSlotOperations,
    createLoading,
    createPlaybackControl,
    createQueue,
    createTransitions,
    createGapless,
    createManualFader,
    createRadioReturn,
    createLoudness,
  ]) {
    Object.defineProperties(player, Object.getOwnPropertyDescriptors(create(player)));
  }
  const unlisten = slots.map((slot) => listenToSlot(player, slot));

  return {
    getState: () => player.state,
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    setVolume(volume) {
      if (player.disposed || !Number.isFinite(volume)) return;
      player.publish({ volume: Math.max(0, Math.min(1, volume)) });
      player.applyVolumes();
    },
    resetPlayedTitles: () => player.setPlayedTitles(0),
    get outputVolume1990() {
      return player.outputVolume1990;
    },
    dispose() {
      if (player.disposed) return;
      player.epoch += 1;
      player.desiredPlaying = false;
      stopClock();
      player.transition.endFade();
      for (const slot of slots) player.clearSlot(slot);
      for (const stop of unlisten) stop();
      settings.playbackGain.close();
      listeners.clear();
      player.disposed = true;
    },
    play: player.play,
    pause: player.pause,
    stop: player.stop,
    seek: player.seek,
    previous: player.previous,
    playIndex: player.playIndex,
    retryPrepared1970: player.retryPrepared1970,
    setSources3000: player.setSources3000,
    setQueue: player.setQueue,
    setAlbumQueue: player.setAlbumQueue,
    addToQueue: player.addToQueue,
    addNext1970: player.addNext1970,
    removeFromQueue: player.removeFromQueue,
    moveFuture110: player.moveFuture110,
    clearQueue: player.clearQueue,
    excludeRecord1900: player.excludeRecord1900,
    invalidatePreparedSources: player.invalidatePreparedSources,
    next: player.next,
    fadeNext: player.fadeNext,
    setCrossfade: player.setCrossfade,
    setManualFade110: player.setManualFade110,
    setSourceGain1990: player.setSourceGain1990,
    prepareRadioReturn1990: player.prepareRadioReturn1990,
    setLoudness1950: player.setLoudness1950,
    setPlayedTitles: player.setPlayedTitles,
  };
}
