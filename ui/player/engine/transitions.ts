/** The next title: loaded ahead, then played without a gap or faded in. */
import {
  hasCurrentData,
  isRefused,
  type MusicPlayerState1500,
  type Player,
  type PlayerSlot1500,
  seconds,
} from "./player";

const SHORTEST_FADE_SECONDS = 0.05;
/** As much of a title may go by while it is faded in; the rest has to last until the next one is there. */
const LONGEST_FADED_PART = 0.5;
/** A fade that the user asks for while the automatic one is off. */
const FADE_NOW_SECONDS = 3;
/** In seconds. */
export const LONGEST_CROSSFADE = 10;

export interface Transitions {
  readonly outputVolume1990: number;
  next(): Promise<void>;
  fadeNext(): Promise<void>;
  setCrossfade(length: number): void;
  /** Loads the next title ahead, beginning at the position. */
  preload(position?: number): void;
  /** Loads ahead as soon as the current title sounds undisturbed. */
  prepareSuccessor1605(): void;
  ended(slot: PlayerSlot1500): void;
  commitFade(): void;
  fadeProgress(): number;
  applyVolumes(): void;
  /** Ends every transition; a title that is prepared may stay so. */
  stopTransition(keepPrepared?: boolean): void;
  /** The current title alone sounds again; the next one stays loaded. */
  dropFade(): void;
  /** Whether the slot holds the entry after the current one. */
  holdsSuccessor(slot: PlayerSlot1500): boolean;
  tick(): void;
}

export function createTransitions(player: Player): Transitions {
  const { settings } = player;
  const outputVolume = () => player.state.volume * player.sourceGain1990;

  function holdsSuccessor(slot: PlayerSlot1500): boolean {
    const { index, queue } = player.state;
    return slot.recordId !== null && slot.index === index + 1 && slot.recordId === queue[index + 1];
  }

  /** What the state shows of a slot that has just become the current one. */
  function currentFields(slot: PlayerSlot1500): Partial<MusicPlayerState1500> {
    return {
      crossfading: false,
      index: slot.index,
      recordId: slot.recordId,
      currentTime: seconds(slot.audio.currentTime),
      duration: player.durationOf(slot),
      ...player.sourceFields(slot),
      error: undefined,
      errorCode: undefined,
    };
  }

  function prepareSuccessor1605(): void {
    const { audio, inFlight, ready } = player.active;
    if (!player.disposed && player.desiredPlaying && ready && !inFlight && !audio.paused) preload();
  }

  function preload(position = 0): void {
    const { index, queue } = player.state;
    const target = index + 1;
    if (
      target >= queue.length ||
      player.transition.preloadTask ||
      player.transition.preloadBlockedIndex === target
    )
      return;
    const slot = player.standby();
    if (holdsSuccessor(slot) && (slot.ready || slot.inFlight)) return;
    const { epoch } = player;

    const load = async () => {
      try {
        const loaded = await player.loadSlot({ slot, index: target, position, plays: false, epoch });
        if (!loaded || slot !== player.active || !player.desiredPlaying) return;
        await player.playAudio(slot, epoch, slot.token);
        if (player.epoch !== epoch) return;
        player.publish({ loading: false, playing: !slot.audio.paused, ...player.sourceFields(slot) });
      } catch (error) {
        if (player.epoch !== epoch) return;
        player.transition.preloadBlockedIndex = target;
        if (slot === player.active) player.problem(error);
        else player.clearSlot(slot);
      }
    };
    const task = load().finally(() => {
      if (player.transition.preloadTask !== task) return;
      player.transition.preloadTask = null;
      prepareSuccessor1605();
      player.refreshManualReady();
    });
    player.transition.preloadTask = task;
  }

  function stopTransition(keepPrepared = false): void {
    const slot = player.standby();
    const stays =
      keepPrepared && !player.transition.fade && slot.ready && !slot.inFlight && holdsSuccessor(slot);
    player.transition.reset();
    if (stays) {
      slot.audio.pause();
      slot.audio.volume = 0;
      // It may have been started ahead.
      if (slot.audio.currentTime > 0) player.seekAudio(slot, 0);
    } else player.clearSlot(slot);
    player.active.audio.volume = outputVolume();
    if (player.state.crossfading || player.state.manualReady110) player.publish({ crossfading: false });
  }

  function promoteSuccessor(slot: PlayerSlot1500): void {
    const { active } = player;
    player.active = slot;
    player.transition.manualPosition110 = null;
    player.clearSlot(active);
    slot.audio.volume = outputVolume();
    player.publish({
      ...currentFields(slot),
      playing: !slot.audio.paused,
      loading: !slot.ready || slot.inFlight,
    });
  }

  function commitFade(): void {
    const { fade } = player.transition;
    if (!fade) return;
    player.transition.endFade();
    player.active = fade.to;
    player.clearSlot(fade.from);
    const { audio } = fade.to;
    audio.volume = outputVolume();
    player.transition.preloadBlockedIndex = -1;
    player.publish({
      ...currentFields(fade.to),
      playing: player.desiredPlaying && !audio.paused,
      loading: false,
    });
    // A title shorter than the fade ended while it was faded in; no further notice will come.
    if (audio.ended) ended(fade.to);
    else prepareSuccessor1605();
  }

  function ended(slot: PlayerSlot1500): void {
    if (player.disposed || !player.desiredPlaying) return;
    const { active, state } = player;
    const { fade } = player.transition;
    const duration = seconds(slot.audio.duration);
    if (slot === active || slot === fade?.to) {
      if (slot.playbackTime.complete(settings.now(), duration))
        player.setPlayedTitles(state.playedTitles + 1);
    }
    if (fade?.manual && slot === fade.to) {
      stopTransition();
      prepareSuccessor1605();
      return;
    }
    if (slot !== active) return;
    if (fade) {
      commitFade();
      return;
    }
    const next = state.index + 1;
    if (next >= state.queue.length) {
      player.finishedRecordId = state.recordId;
      player.desiredPlaying = false;
      player.publish({ playing: false, loading: false, currentTime: duration });
      return;
    }
    const successor = player.standby();
    if (!holdsSuccessor(successor)) {
      void player.start(next);
      return;
    }
    if (!successor.ready || successor.inFlight) {
      promoteSuccessor(successor);
      return;
    }
    // First the sound: screens take their time to draw the change.
    if (successor.audio.paused) player.startAhead(successor);
    const { epoch } = player;
    const starting = player.playAudio(successor, epoch, successor.token);
    promoteSuccessor(successor);
    void player.followStart(successor, epoch, starting);
  }

  /** How long a title is faded in; a short one not as long as others. */
  function fadeSeconds(slot: PlayerSlot1500, wanted: number): number {
    return Math.min(wanted, player.durationOf(slot) * LONGEST_FADED_PART || wanted);
  }

  async function beginFade(wanted: number, forced = false): Promise<void> {
    const from = player.active;
    const to = player.standby();
    const length = fadeSeconds(to, wanted);
    const isBlocked = player.transition.preloadBlockedIndex === player.state.index + 1;
    if (player.transition.fade || !player.desiredPlaying || isBlocked) return;
    if (!to.ready || to.inFlight || !holdsSuccessor(to)) return;
    const { epoch } = player;
    const { token } = to;
    const isCurrent = () => player.still(to, epoch, token);
    to.audio.volume = 0;
    to.inFlight = true;
    player.publish({ crossfading: true });
    try {
      await player.playAudio(to, epoch, token);
      if (isCurrent() && player.desiredPlaying) {
        const { albumMode, crossfade } = player.state;
        if (player.active === to) player.publish({ playing: !to.audio.paused, loading: false });
        else if (player.active !== from || (!forced && (crossfade === 0 || albumMode))) to.audio.pause();
        else {
          const duration = player.durationOf(from) || player.state.duration;
          const left = duration > 0 ? duration - seconds(from.audio.currentTime) : length;
          const lasts = Math.max(SHORTEST_FADE_SECONDS, Math.min(length, left));
          player.transition.fade = { from, to, started: settings.now(), seconds: lasts, manual: false };
          applyVolumes();
        }
      }
    } catch (error) {
      if (isCurrent()) {
        to.inFlight = false;
        if (isRefused(error)) {
          to.audio.pause();
          player.transition.preloadBlockedIndex = to.index;
        } else player.failed(to);
      }
    }
    if (!isCurrent()) return;
    to.inFlight = false;
    if (!player.transition.fade) player.publish({ crossfading: false });
  }

  function fadeProgress(): number {
    const { fade } = player.transition;
    if (!fade) return 0;
    if (fade.manual) return player.transition.manualPosition110 ?? 0;
    return Math.max(0, Math.min(1, (settings.now() - fade.started) / 1000 / fade.seconds));
  }

  function applyVolumes(): void {
    const volume = outputVolume();
    const { active } = player;
    const { fade } = player.transition;
    if (fade) {
      const progress = fadeProgress();
      fade.from.audio.volume = volume * (1 - progress);
      fade.to.audio.volume = volume * progress;
    } else {
      active.audio.volume = volume;
      player.standby().audio.volume = 0;
    }
  }

  function sample(slot: PlayerSlot1500): void {
    const { audio, playbackTime, recordId } = slot;
    if (audio.ended) return;
    const sounds = player.desiredPlaying && recordId !== null && !audio.paused && hasCurrentData(audio);
    if (playbackTime.observe(settings.now(), seconds(audio.currentTime), sounds)) {
      player.setPlayedTitles(player.state.playedTitles + 1);
    }
  }

  /** Leaves a title that the user disliked as soon as it sounds. */
  function leaveExcluded(): void {
    const { crossfading, index, loading, playing, queue, recordId } = player.state;
    if (player.pendingExclusion1970 === null || player.pendingExclusion1970 !== recordId) return;
    if (player.pendingExclusionFade1970 || index + 1 >= queue.length || !player.desiredPlaying) return;
    if (!playing || loading || crossfading) return;
    player.pendingExclusionFade1970 = true;
    void fadeNext();
  }

  async function fadeNext(): Promise<void> {
    const { crossfade, crossfading, index, loading, playing, queue } = player.state;
    const target = index + 1;
    const recordId = queue[target];
    if (
      player.disposed ||
      !player.desiredPlaying ||
      !playing ||
      loading ||
      crossfading ||
      player.transition.fade
    )
      return;
    if (recordId === undefined) return;
    const { epoch } = player;
    player.transition.manualFadeRequest1800 += 1;
    const request = player.transition.manualFadeRequest1800;
    player.publish({ crossfading: true, error: undefined, errorCode: undefined });
    if (player.transition.preloadBlockedIndex === target) {
      player.transition.preloadBlockedIndex = -1;
      player.failedLocations.delete(recordId);
    }
    preload();
    await player.transition.preloadTask;
    const { state } = player;
    const isOver =
      player.disposed ||
      player.epoch !== epoch ||
      player.transition.manualFadeRequest1800 !== request ||
      !player.desiredPlaying ||
      state.index !== index ||
      state.queue[target] !== recordId;
    if (isOver) return;
    const slot = player.standby();
    if (!slot.ready || slot.inFlight || slot.recordId !== recordId) {
      player.publish({
        crossfading: false,
        error: "The next track is not available.",
        errorCode: "unavailable",
      });
      return;
    }
    await beginFade(crossfade || FADE_NOW_SECONDS, true);
    if (player.disposed || player.transition.manualFadeRequest1800 !== request || player.transition.fade)
      return;
    if (player.state.crossfading) player.publish({ crossfading: false });
  }

  return {
    get outputVolume1990() {
      return outputVolume();
    },
    holdsSuccessor,
    preload,
    prepareSuccessor1605,
    ended,
    commitFade,
    fadeProgress,
    applyVolumes,
    stopTransition,
    fadeNext,

    dropFade() {
      player.transition.endFade();
      player.publish({ crossfading: false });
      player.active.audio.volume = outputVolume();
    },

    async next() {
      const { index, queue } = player.state;
      const recordId = queue[index + 1];
      if (player.disposed) return;
      if (recordId === undefined) {
        player.pause();
        return;
      }
      const slot = player.standby();
      const isPrepared = holdsSuccessor(slot);
      const isLoading = isPrepared && slot.inFlight && player.transition.preloadTask !== null;
      if (player.transition.fade || !isPrepared || (!isLoading && (!slot.ready || slot.inFlight))) {
        await player.start(index + 1, { fresh: true });
        return;
      }
      player.transition.manualFadeRequest1800 += 1;
      player.finishedRecordId = null;
      player.desiredPlaying = true;
      if (!isLoading) player.failedLocations.delete(recordId);
      promoteSuccessor(slot);
      // A title that still loads starts with the end of its load.
      if (!isLoading) await player.play();
    },

    setCrossfade(length) {
      if (player.disposed || !Number.isFinite(length)) return;
      player.publish({ crossfade: Math.max(0, Math.min(LONGEST_CROSSFADE, Math.round(length))) });
      stopTransition(true);
      prepareSuccessor1605();
    },

    tick() {
      if (player.disposed || player.returnSlot1990) return;
      const { active: slot } = player;
      sample(slot);
      if (player.transition.fade) sample(player.transition.fade.to);
      player.pruneCompletedExclusion1970();
      player.publishPosition();
      leaveExcluded();
      if (player.transition.fade) {
        applyVolumes();
        if (!player.transition.fade.manual) {
          if (fadeProgress() >= 1) commitFade();
          else player.publish({});
        }
        return;
      }
      prepareSuccessor1605();
      player.refreshManualReady();
      const { albumMode, crossfade, crossfading } = player.state;
      if (crossfading || !player.desiredPlaying || slot.inFlight || slot.audio.paused) return;
      if (crossfade === 0 || albumMode) {
        player.followEnd();
        return;
      }
      const duration = seconds(slot.audio.duration) || player.state.duration;
      const left = duration - seconds(slot.audio.currentTime);
      if (duration <= 0 || left <= 0) return;
      if (!holdsSuccessor(player.standby())) preload();
      if (left <= fadeSeconds(player.standby(), crossfade)) void beginFade(crossfade);
    },
  };
}
