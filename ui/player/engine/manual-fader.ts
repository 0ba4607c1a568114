/** Fading between the current title and the next one by hand. */
import { canPlayAhead, hasCurrentData, type MusicPlayerState1500, type Player } from "./player";

const NOT_READY = "The next track is not ready.";

export interface ManualFader {
  canFade110(): boolean;
  /** Moves to a share of the next title: 0 is the current title alone, 1 completes the change. */
  setManualFade110(share: number): void;
  faderFields(): Partial<MusicPlayerState1500>;
  /** Publishes when the fader became ready, or no longer is. */
  refreshManualReady(): void;
}

export function createManualFader(player: Player): ManualFader {
  function canFade110(): boolean {
    const { active, state } = player;
    const { fade } = player.transition;
    if (fade?.manual) return player.desiredPlaying && !fade.to.audio.paused && fade.to.ready;
    if (player.disposed || !player.desiredPlaying || player.returnSlot1990 || player.sourceGain1990 !== 1)
      return false;
    if (fade || state.crossfading || !state.playing || state.loading || active.audio.paused) return false;
    const next = player.standby();
    const isBlocked = player.transition.preloadBlockedIndex === state.index + 1;
    const isPrepared = player.holdsSuccessor(next) && next.source !== null && next.ready && !next.inFlight;
    return isPrepared && canPlayAhead(next.audio) && !isBlocked;
  }

  async function start(share: number): Promise<void> {
    const from = player.active;
    const to = player.standby();
    const { epoch } = player;
    const { token } = to;
    player.transition.manualPosition110 = share;
    to.inFlight = true;
    to.audio.volume = 0;
    player.seekAudio(to, 0);
    player.publish({ crossfading: true, error: undefined, errorCode: undefined });
    try {
      await player.playAudio(to, epoch, token);
      if (!player.still(to, epoch, token) || !player.desiredPlaying) return;
      if (player.transition.manualPosition110 === null) {
        // The title before ended meanwhile, and this one has taken its place.
        to.inFlight = false;
        player.publish({ playing: !to.audio.paused, loading: false });
        return;
      }
      if (player.active !== from || to.audio.paused || !hasCurrentData(to.audio)) throw new Error(NOT_READY);
      to.inFlight = false;
      player.transition.fade = { from, to, started: player.settings.now(), seconds: 0, manual: true };
      player.applyVolumes();
      if (player.transition.manualPosition110 >= 1) player.commitFade();
      else player.publish({});
    } catch (error) {
      if (!player.still(to, epoch, token)) return;
      to.inFlight = false;
      player.transition.endFade();
      to.audio.pause();
      player.applyVolumes();
      player.transition.preloadBlockedIndex = player.state.index + 1;
      const message = error instanceof Error && error.message ? error.message : NOT_READY;
      player.publish({ crossfading: false, error: message, errorCode: "unavailable" });
    }
  }

  /** Back at the current title: the next one waits at its beginning. */
  function goBack(): void {
    const { fade } = player.transition;
    if (!fade) {
      player.stopTransition();
      player.prepareSuccessor1605();
      return;
    }
    player.transition.endFade();
    fade.to.audio.pause();
    player.seekAudio(fade.to, 0);
    player.applyVolumes();
    player.publish({ crossfading: false });
  }

  return {
    canFade110,

    setManualFade110(value) {
      if (player.disposed || !Number.isFinite(value)) return;
      const share = Math.max(0, Math.min(1, value));
      if (player.transition.manualPosition110 === null) {
        if (share > 0 && canFade110()) void start(share);
      } else if (share === 0) goBack();
      else {
        player.transition.manualPosition110 = share;
        if (player.transition.fade) player.applyVolumes();
        if (player.transition.fade && share === 1) player.commitFade();
        else player.publish({});
      }
    },

    faderFields() {
      const { state } = player;
      const { fade, manualPosition110 } = player.transition;
      const origin = player.active === player.slots[0] ? 0 : 1;
      const progress = fade && !fade.manual ? player.fadeProgress() : (manualPosition110 ?? 0);
      return {
        manualPosition110: manualPosition110 ?? 0,
        manualPending110: manualPosition110 !== null && !fade,
        manualReady110: canFade110(),
        faderOrigin120: origin,
        faderPosition120: origin === 0 ? progress : 1 - progress,
        faderAutomatic120: state.crossfading === true && manualPosition110 === null,
      };
    },

    refreshManualReady() {
      if (player.state.manualReady110 !== canFade110()) player.publish({});
    },
  };
}
