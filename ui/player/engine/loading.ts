/** Brings a queue entry from its id to an element that can sound, over another file where one fails. */
import { CodedError, errorCode } from "../../../shared/errors";
import { loadableAddress } from "../../shell/base/address";
import {
  cancelledError,
  canPlayAhead,
  isRefused,
  type Player,
  type PlayerSlot1500,
  type PlayerSource,
} from "./player";

const MOST_ATTEMPTS = 8;
/** Failures to find a source that say more than that there is none. */
const ownCodes: readonly unknown[] = ["timeout", "recording_too_long"];
/** Sound that the gains can't take by then goes its own way. */
const GAINS_WAIT_MS = 1000;

interface LoadRequest {
  slot: PlayerSlot1500;
  index: number;
  position: number;
  /** Whether the element starts right away. */
  plays: boolean;
  epoch: number;
  /** The playback that goes on, if there is one. */
  historyId?: string;
  /** Somebody asks for the title anew. */
  fresh?: boolean;
}

export interface Loading {
  /** True when the slot holds the entry in the end and nothing newer came. */
  loadSlot(request: LoadRequest): Promise<boolean>;
  playAudio(slot: PlayerSlot1500, epoch: number, token: number, limit?: number): Promise<void>;
  /** The files of a recording that failed. */
  failureSet(recordId: string): Set<string>;
  sourceAllowed3000(source: PlayerSource | null): boolean;
}

const sourceOff = () => new CodedError("source_disabled", "Music source is switched off");

/** A failed attempt, with the file that it was about. */
interface Failure {
  readonly error: unknown;
  readonly locationId?: string | undefined;
  /** No further attempt makes sense. */
  readonly isFinal: boolean;
}

export function createLoading(player: Player): Loading {
  const { settings } = player;
  let playbacks = 0;
  const historySession = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`;

  function failureSet(recordId: string): Set<string> {
    const failed = player.failedLocations.get(recordId) ?? new Set();
    player.failedLocations.set(recordId, failed);
    return failed;
  }

  function sourceAllowed3000(source: PlayerSource | null): boolean {
    return source?.sourceId === undefined || player.enabledSources3000[source.sourceId] !== false;
  }

  /** Asks where the recording lies. An answer that comes too late is given back. */
  async function findSource({ epoch, fresh, slot }: LoadRequest, limit: number): Promise<PlayerSource> {
    const { recordId, token } = slot;
    const abort = new AbortController();
    slot.resolveAbort1970 = abort;
    const failed = [...failureSet(recordId as string)];
    const request = player.resolve(recordId as string, failed, abort.signal, fresh).then((source) => {
      if (!abort.signal.aborted && player.still(slot, epoch, token)) return source;
      source?.release1970?.();
      throw cancelledError();
    });
    try {
      return await player.race(slot, request, limit);
    } catch (error) {
      abort.abort();
      throw error;
    } finally {
      if (slot.resolveAbort1970 === abort) slot.resolveAbort1970 = null;
    }
  }

  /** Settles when the element can play ahead; fails when it reports an error. */
  function whenReady({ audio }: PlayerSlot1500): { ready: Promise<void>; stop(): void } {
    const listening = new AbortController();
    const ready = new Promise<void>((resolve, reject) => {
      const options = { signal: listening.signal };
      audio.addEventListener("canplay", () => resolve(), options);
      audio.addEventListener(
        "error",
        () => reject(new CodedError("playback", "Audio source could not be decoded or read")),
        options,
      );
      if (canPlayAhead(audio)) resolve();
    });
    ready.catch(() => undefined);
    return { ready, stop: () => listening.abort() };
  }

  /** One attempt on one file: true or false as `loadSlot` answers, or its failure. */
  async function attempt(request: LoadRequest, limit: () => number): Promise<boolean | Failure> {
    const { epoch, plays, position, slot } = request;
    slot.token += 1;
    const { audio, recordId, token } = slot;
    const isStale = () => !player.still(slot, epoch, token);
    let source: PlayerSource | undefined;
    try {
      source = await findSource(request, limit());
      if (isStale()) {
        source.release1970?.();
        return false;
      }
      if (!source?.url || !source.locationId || failureSet(recordId as string).has(source.locationId)) {
        throw new CodedError("unavailable", "No different playable source is available");
      }
      if (!sourceAllowed3000(source)) throw sourceOff();
      slot.source = source;
      slot.pendingSeek = position;
      audio.pause();
      audio.volume = slot === player.active ? player.outputVolume1990 : 0;
      audio.src = loadableAddress(source.url);
      audio.load();
      const gains = settings.playbackGain.attach(player.slots.map(({ audio }) => audio));
      const waiting = whenReady(slot);
      await player.race(slot, waiting.ready, limit()).finally(waiting.stop);
      if (isStale()) return false;
      await player.race(slot, gains, GAINS_WAIT_MS).catch(() => undefined);
      if (isStale()) return false;
      if (!sourceAllowed3000(source)) throw sourceOff();
      player.seekAudio(slot, position);
      slot.pendingSeek = null;
      slot.ready = true;
      void player.prepareLoudness1950(slot, epoch, token);
      if (plays && player.desiredPlaying) await playAudio(slot, epoch, token);
      return !isStale();
    } catch (error) {
      if (slot.source === source) slot.source = null;
      source?.release1970?.();
      if (isStale() || errorCode(error) === "cancelled") return false;
      slot.ready = false;
      audio.pause();
      const isFinal = isRefused(error) || errorCode(error) === "recovery";
      if (source || ownCodes.includes(errorCode(error)) || isFinal) {
        return { error, locationId: source?.locationId, isFinal };
      }
      const message = error instanceof Error ? error.message : "No playable source";
      return { error: new CodedError("unavailable", message), isFinal };
    }
  }

  async function loadSlot(request: LoadRequest): Promise<boolean> {
    const { epoch, historyId = "", index, slot } = request;
    const recordId = player.state.queue[index];
    if (recordId === undefined) return false;
    const { appliedLoudness1950, measurement1950, playbackTime } = slot;
    const continues = historyId !== "" && slot.historyId === historyId;
    const keepsLoudness = continues && slot.recordId === recordId && appliedLoudness1950 !== null;
    player.clearSlot(slot);
    if (continues) {
      playbackTime.suspend();
      slot.playbackTime = playbackTime;
    }
    if (keepsLoudness) Object.assign(slot, { appliedLoudness1950, measurement1950 });
    playbacks += historyId === "" ? 1 : 0;
    Object.assign(slot, {
      recordId,
      index,
      inFlight: true,
      historyId: historyId || `${historySession}-${playbacks}`,
    });

    const deadline = settings.now() + settings.recoveryTimeoutMs;
    const limit = () => {
      const left = Math.min(settings.loadTimeoutMs, deadline - settings.now());
      if (left <= 0) throw new CodedError("recovery", "Audio recovery timed out");
      return left;
    };
    let token = slot.token;
    try {
      let last: unknown;
      for (let tries = 0; tries < MOST_ATTEMPTS; tries++) {
        if (player.disposed || player.epoch !== epoch || slot.token !== token) return false;
        const attempting = attempt(request, limit);
        token = slot.token;
        const outcome = await attempting;
        if (typeof outcome === "boolean") return outcome;
        last = outcome.error;
        if (outcome.locationId !== undefined && !isRefused(last))
          failureSet(recordId).add(outcome.locationId);
        if (outcome.isFinal || outcome.locationId === undefined) break;
      }
      if (errorCode(last) === "recovery") throw new CodedError("timeout", "Audio recovery timed out");
      throw last;
    } finally {
      if (player.epoch === epoch && slot.token === token) slot.inFlight = false;
    }
  }

  async function playAudio(
    slot: PlayerSlot1500,
    epoch: number,
    token: number,
    limit = settings.loadTimeoutMs,
  ): Promise<void> {
    const { audio } = slot;
    if (!player.still(slot, epoch, token) || !player.desiredPlaying) throw cancelledError();
    if (!sourceAllowed3000(slot.source)) throw sourceOff();
    // A title that follows another may have been started ahead.
    if (audio.paused) player.applyLoudness(slot, epoch, token);

    const { recordId } = slot;
    const mayTheSlotSound = () =>
      !player.disposed &&
      player.desiredPlaying &&
      (player.still(slot, epoch, token) ||
        (slot === player.active && slot.recordId === recordId && recordId === player.state.recordId) ||
        slot === player.transition.fade?.to);
    const started = Promise.resolve(audio.play());
    started.then(
      () => {
        if (!mayTheSlotSound()) audio.pause();
      },
      () => undefined,
    );
    await player.race(slot, started, limit);
    const isHeard = player.still(slot, epoch, token) && player.desiredPlaying && !audio.paused;
    if (!isHeard || slot.recordId === null) return;
    window.dispatchEvent(new Event(slot.historySent ? "kf-local1990-resumed" : "kf-local1990-confirmed"));
    slot.historySent = true;
  }

  return { loadSlot, playAudio, failureSet, sourceAllowed3000 };
}
