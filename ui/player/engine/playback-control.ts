/** What the user's buttons do, and what happens when a title stalls or fails. */
import { errorCode } from "../../../shared/errors";
import { canPlayAhead, isRefused, type Player, type PlayerSlot1500, seconds } from "./player";

/** Before this the button "previous" goes to the title before; after it, to the beginning. */
const RESTART_SECONDS = 3;
/** Failures that the user is told apart from others. */
const shownCodes = ["timeout", "unavailable", "recording_too_long"] as const;

interface StartOptions {
  position?: number;
  /** Whether it begins to sound, or waits where it is. */
  plays?: boolean;
  /** Begins a new playback, for which the title's files that failed are tried again. */
  fresh?: boolean;
}

export interface PlaybackControl {
  play(): Promise<void>;
  pause(): void;
  stop(): void;
  seek(position: number): void;
  previous(): Promise<void>;
  playIndex(index: number): Promise<void>;
  /** After the audio cache was repaired: whatever failed may be tried again. */
  retryPrepared1970(): void;
  setSources3000(enabled: Readonly<Record<string, unknown>>): void;
  /** Plays a title of the queue. */
  start(index: number, options?: StartOptions): Promise<void>;
  /** Shows how the start of a loaded title ends. */
  followStart(slot: PlayerSlot1500, epoch: number, starting: Promise<void>): Promise<void>;
  canPlay(slot: PlayerSlot1500): void;
  buffering(slot: PlayerSlot1500): void;
  failed(slot: PlayerSlot1500): void;
  /** Stops and shows the failure. */
  problem(error: unknown): void;
}

export function createPlaybackControl(player: Player): PlaybackControl {
  const { settings } = player;

  async function start(
    index: number,
    { position = 0, plays = true, fresh = false }: StartOptions = {},
  ): Promise<void> {
    const recordId = player.state.queue[index];
    if (player.disposed || recordId === undefined) return;
    const { active: slot } = player;
    const continues = !fresh && slot.recordId === recordId && slot.index === index;
    const { historyId } = slot;
    player.finishedRecordId = null;
    player.epoch += 1;
    const { epoch } = player;
    slot.cancelWait?.();
    player.stopTransition();
    player.desiredPlaying = plays;
    if (fresh) player.failedLocations.delete(recordId);
    player.publish({
      index,
      recordId,
      playing: false,
      loading: true,
      currentTime: position,
      duration: 0,
      error: undefined,
      errorCode: undefined,
      source: undefined,
      usingFallback: false,
    });
    try {
      const loaded = await player.loadSlot({
        slot,
        index,
        position,
        plays,
        epoch,
        fresh,
        ...(continues && { historyId }),
      });
      if (!loaded || player.epoch !== epoch) return;
      slot.audio.volume = player.outputVolume1990;
      player.publish({
        loading: false,
        playing: player.desiredPlaying && !slot.audio.paused,
        currentTime: seconds(slot.audio.currentTime),
        duration: player.durationOf(slot),
        ...player.sourceFields(slot),
      });
      player.prepareSuccessor1605();
    } catch (error) {
      if (player.epoch === epoch) problem(error);
    }
  }

  async function play(): Promise<void> {
    const { state } = player;
    if (player.disposed || state.queue.length === 0) return;
    if (player.finishedRecordId !== null && player.finishedRecordId === state.recordId) {
      const next = state.index + 1 < state.queue.length ? state.index + 1 : state.index;
      return start(next, { fresh: true });
    }
    player.finishedRecordId = null;
    player.desiredPlaying = true;
    const { active: slot } = player;
    // A start that is under way gives its file back when it is overtaken.
    const isLoaded = slot.source && player.sourceAllowed3000(slot.source) && slot.ready && !slot.inFlight;
    if (!isLoaded || slot.recordId !== state.recordId) {
      // After an error every file may be tried again, or the only one would stay excluded.
      return start(Math.max(0, state.index), {
        position: state.currentTime,
        fresh: state.error !== undefined,
      });
    }
    const { epoch } = player;
    player.publish({ error: undefined, errorCode: undefined, loading: true });
    await followStart(slot, epoch, player.playAudio(slot, epoch, slot.token));
  }

  async function followStart(slot: PlayerSlot1500, epoch: number, starting: Promise<void>): Promise<void> {
    const { token } = slot;
    try {
      await starting;
      if (!player.still(slot, epoch, token)) return;
      player.publish({ playing: !slot.audio.paused, loading: false });
      player.prepareSuccessor1605();
    } catch (error) {
      if (!player.still(slot, epoch, token) || errorCode(error) === "cancelled") return;
      if (isRefused(error)) problem(error);
      else failed(slot);
    }
  }

  function pause(): void {
    if (player.disposed) return;
    const { active: slot } = player;
    player.desiredPlaying = false;
    player.epoch += 1;
    slot.measurementAbort1950?.abort();
    slot.cancelWait?.();
    slot.inFlight = false;
    settings.clearTimeout(slot.bufferTimer);
    player.stopTransition(true);
    slot.audio.pause();
    const currentTime = seconds(slot.audio.currentTime) || player.state.currentTime;
    player.publish({ playing: false, loading: false, currentTime });
  }

  function problem(error: unknown): void {
    player.desiredPlaying = false;
    player.active.audio.pause();
    player.stopTransition();
    const code = shownCodes.find((shown) => shown === errorCode(error)) ?? "playback";
    player.publish({
      playing: false,
      loading: false,
      error: error instanceof Error ? error.message : String(error),
      errorCode: code,
    });
  }

  function failed(slot: PlayerSlot1500): void {
    const { recordId, source } = slot;
    if (player.disposed || recordId === null || slot.inFlight) return;
    const position = seconds(slot.audio.currentTime);
    // Behind a new address the same file plays on.
    const isOutdated = source?.isOutdated?.() === true;
    if (source?.locationId && !isOutdated) player.failureSet(recordId).add(source.locationId);
    slot.ready = false;
    if (slot === player.active) {
      void start(player.state.index, { position, plays: player.desiredPlaying });
    } else if (slot.index === player.state.index + 1) {
      player.dropFade();
      slot.audio.pause();
      player.transition.preloadTask = null;
      player.transition.preloadBlockedIndex = -1;
      player.preload(position);
    }
  }

  return {
    start,
    followStart,
    play,
    pause,
    problem,
    failed,

    stop() {
      if (player.disposed) return;
      pause();
      player.finishedRecordId = null;
      player.clearSlot(player.active);
      player.publish({
        playing: false,
        loading: false,
        currentTime: 0,
        source: undefined,
        usingFallback: false,
        error: undefined,
        errorCode: undefined,
      });
    },

    seek(position) {
      const { active: slot, state } = player;
      if (player.disposed || state.recordId === null) return;
      const wantsSound = player.desiredPlaying;
      player.epoch += 1;
      slot.cancelWait?.();
      settings.clearTimeout(slot.bufferTimer);
      player.stopTransition(true);
      player.finishedRecordId = null;
      const target = player.seekAudio(slot, position);
      player.publish({ currentTime: target, error: undefined, errorCode: undefined, loading: false });
      if (!slot.ready) void start(state.index, { position: target, plays: wantsSound });
      else if (wantsSound) void play();
    },

    async previous() {
      const { currentTime, index } = player.state;
      await start(currentTime > RESTART_SECONDS ? index : Math.max(0, index - 1), { fresh: true });
    },

    playIndex: (index) => start(Math.trunc(index), { fresh: true }),

    retryPrepared1970() {
      if (player.disposed) return;
      player.pendingExclusionFade1970 = false;
      player.failedLocations.clear();
      player.transition.preloadBlockedIndex = -1;
      const { currentTime, error, index, loading, playing, recordId } = player.state;
      if (error !== undefined && !playing && !loading && recordId !== null) {
        void start(index, { position: currentTime, fresh: true });
        return;
      }
      player.invalidatePreparedSources();
      player.prepareSuccessor1605();
    },

    setSources3000(given) {
      if (player.disposed) return;
      const enabled: Record<string, boolean> = {};
      for (const id of Object.keys(player.enabledSources3000)) if (!(id in given)) enabled[id] = false;
      for (const [id, isOn] of Object.entries(given)) if (typeof isOn === "boolean") enabled[id] = isOn;
      if (JSON.stringify(enabled) === JSON.stringify(player.enabledSources3000)) return;
      player.enabledSources3000 = enabled;
      player.failedLocations.clear();
      if (player.transition.fade) return;
      player.stopTransition();
      player.prepareSuccessor1605();
    },

    canPlay(slot) {
      settings.clearTimeout(slot.bufferTimer);
      const { audio } = slot;
      if (slot.recordId !== null) slot.ready = canPlayAhead(audio);
      if (slot !== player.active) {
        player.refreshManualReady();
        return;
      }
      if (slot.recordId === null || slot.inFlight) return;
      player.publish({
        loading: false,
        playing: player.desiredPlaying && !audio.paused,
        ...player.sourceFields(slot),
      });
      if (player.desiredPlaying && audio.paused && !audio.ended) void play();
    },

    buffering(slot) {
      const { audio } = slot;
      // "stalled" also comes while there is enough to play on, and then nothing says that all is well.
      if (slot.recordId === null || slot.inFlight || !player.desiredPlaying || canPlayAhead(audio)) return;
      if (slot === player.transition.fade?.from) {
        player.commitFade();
        return;
      }
      if (slot === player.transition.fade?.to) {
        player.dropFade();
        audio.pause();
      }
      slot.ready = false;
      if (slot === player.active) {
        player.waitForEnd();
        player.publish({ loading: true });
      }
      settings.clearTimeout(slot.bufferTimer);
      const { epoch } = player;
      const { token } = slot;
      slot.bufferTimer = settings.setTimeout(() => {
        if (player.still(slot, epoch, token)) failed(slot);
      }, settings.loadTimeoutMs);
    },
  };
}
