/** Plays titles equally loud. A title's gain is fixed when it first sounds and never changes while it does. */
import { loudnessGain1950 } from "../loudness/measurements";
import type { LoudnessStatus, MusicPlayerState1500, Player, PlayerSlot1500 } from "./player";

const MEASUREMENT_LIMIT_MS = 120_000;

export interface Loudness {
  setLoudness1950(on: boolean): void;
  /** Measures the slot's recording unless that runs or is needless. */
  prepareLoudness1950(slot: PlayerSlot1500, epoch: number, token: number): Promise<void>;
  /** Fixes the title's gain, when it first sounds, and sets it. */
  applyLoudness(slot: PlayerSlot1500, epoch: number, token: number): void;
  loudnessFields(): Partial<MusicPlayerState1500>;
}

export function createLoudness(player: Player): Loudness {
  const { settings } = player;
  const { loudnessAnalysis, playbackGain } = settings;
  const isOn = () => player.state.loudness1950 === true;

  async function measureLoudness1950(slot: PlayerSlot1500, epoch: number, token: number): Promise<void> {
    const { audio, source } = slot;
    if (!isOn() || !source || slot.measurement1950 || slot.measuring1950 || slot.appliedLoudness1950 !== null)
      return;
    const abort = new AbortController();
    const { signal } = abort;
    slot.measurementAbort1950 = abort;
    slot.measuring1950 = true;
    if (slot === player.active) player.publish({});
    const timer = settings.setTimeout(() => abort.abort(), MEASUREMENT_LIMIT_MS);
    const aborted = new Promise<null>((resolve) => signal.addEventListener("abort", () => resolve(null)));
    const durationSec =
      audio.duration > 0 && Number.isFinite(audio.duration) ? audio.duration : source.durationSec;
    try {
      const measurement = await Promise.race([
        loudnessAnalysis.get({ ...source, durationSec }, signal),
        aborted,
      ]);
      const isWanted = isOn() && !signal.aborted && slot.appliedLoudness1950 === null;
      if (player.still(slot, epoch, token) && isWanted) slot.measurement1950 = measurement;
    } catch {
      // The title plays at its own level.
    }
    settings.clearTimeout(timer);
    abort.abort();
    if (slot.measurementAbort1950 !== abort) return;
    slot.measurementAbort1950 = null;
    slot.measuring1950 = false;
    if (slot === player.active) player.publish({});
  }

  function prepareLoudness1950(slot: PlayerSlot1500, epoch: number, token: number): Promise<void> {
    if (slot.measurementTask1950 && slot.measurementAbort1950?.signal.aborted) {
      slot.measurementTask1950 = null;
      slot.measuring1950 = false;
    }
    if (slot.measurementTask1950) return slot.measurementTask1950;
    const task = measureLoudness1950(slot, epoch, token).finally(() => {
      if (slot.measurementTask1950 === task) slot.measurementTask1950 = null;
    });
    slot.measurementTask1950 = task;
    return task;
  }

  function status(): LoudnessStatus {
    const { active } = player;
    const applied = active.appliedLoudness1950;
    if (player.gainUnavailable1950) return "unavailable";
    if (applied !== null && applied !== isOn()) return "pending";
    if (!(applied ?? isOn())) return "off";
    if (active.measuring1950) return "measuring";
    return active.measurement1950 ? "ready" : "unmeasured";
  }

  return {
    prepareLoudness1950,

    applyLoudness(slot, epoch, token) {
      void prepareLoudness1950(slot, epoch, token);
      if (slot.appliedLoudness1950 === null) {
        slot.measurement1950 ??= loudnessAnalysis.inMemory(slot.source);
        slot.appliedLoudness1950 = isOn();
      }
      playbackGain.resume();
      playbackGain.set(slot.audio, slot.measurement1950, slot.appliedLoudness1950, true);
      playbackGain.follow(slot.audio);
    },

    setLoudness1950(on) {
      if (player.disposed) return;
      player.gainUnavailable1950 = false;
      player.publish({ loudness1950: on });
      if (!on) {
        for (const slot of player.slots)
          if (slot.appliedLoudness1950 === null) slot.measurementAbort1950?.abort();
        return;
      }
      playbackGain.attach(player.slots.map(({ audio }) => audio)).catch(() => {
        player.gainUnavailable1950 = true;
        player.publish({ loudness1950: false });
        for (const { audio } of player.slots) playbackGain.set(audio, null, false);
      });
      for (const slot of player.slots) {
        const isUnmeasured = !slot.measurement1950 && slot.appliedLoudness1950 === null;
        if (slot.source && slot.ready && !slot.inFlight && isUnmeasured) {
          void prepareLoudness1950(slot, player.epoch, slot.token);
        }
      }
    },

    loudnessFields() {
      const { appliedLoudness1950: applied, measurement1950 } = player.active;
      return {
        loudnessStatus1950: status(),
        loudnessGainDb1950: (applied ?? isOn()) ? loudnessGain1950(measurement1950) : 0,
      };
    },
  };
}
