/** Starts the next title a little ahead of this one's end, so that its sound follows without a gap. */
import { canPlayAhead, type Player, type PlayerSlot1500, seconds } from "./player";

/** So long before a title's end the next one is started, to be held back until then. */
const AHEAD_SECONDS = 0.15;
/** What encoders put around the sound, and browsers leave out. */
const MOST_PADDING_SECONDS = 0.1;
/** Raw AAC can't say that its first frame only prepares the decoder. */
const AAC_SILENCE_SECONDS = 1024 / 44_100;

export interface Gapless {
  /** Starts the next title; its sound follows that of this one. */
  startAhead(next: PlayerSlot1500): void;
  /** To be called again and again while the current title plays: starts the next one when its time has come. */
  followEnd(): void;
  /** The current title has stopped short of its end, and the next one mustn't sound in its place. */
  waitForEnd(): void;
}

/** Where a title's sound ends. Browsers only guess it for some files, but the library counted. */
function endOf({ audio, source }: PlayerSlot1500): number | undefined {
  const counted = seconds(source?.durationSec);
  const told = seconds(audio.duration);
  if (counted === 0) return undefined;
  // Its last frame is filled up with up to as much silence again, and nobody tells with how much.
  if (source?.format === "aac") return counted - AAC_SILENCE_SECONDS / 2;
  return Math.abs(told - counted) < MOST_PADDING_SECONDS ? Math.min(told, counted) : counted;
}

export function createGapless(player: Player): Gapless {
  const { playbackGain } = player.settings;

  function startAhead(next: PlayerSlot1500): void {
    next.audio.volume = player.outputVolume1990;
    player.applyLoudness(next, player.epoch, next.token);
    const silence = next.source?.format === "aac" ? AAC_SILENCE_SECONDS : 0;
    playbackGain.follow(next.audio, player.active.audio, silence);
    // What fails here is tried again when this title has ended.
    next.audio.play().catch(() => undefined);
  }

  return {
    startAhead,

    followEnd() {
      const { active } = player;
      const end = endOf(active);
      const left = end === undefined ? end : playbackGain.approachEnd(active.audio, end);
      const next = player.standby();
      const isPrepared = player.holdsSuccessor(next) && next.ready && !next.inFlight && next.audio.paused;
      if (left !== undefined && left <= AHEAD_SECONDS && isPrepared && canPlayAhead(active.audio))
        startAhead(next);
    },

    waitForEnd() {
      if (!player.standby().audio.paused) player.stopTransition(true);
    },
  };
}
