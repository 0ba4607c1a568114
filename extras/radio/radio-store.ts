/** The radio, and how it and the music hand the speakers to each other. */
import { CodedError, errorCode } from "../../shared/errors";
import type { RadioStation } from "../../shared/service-addresses";
import { loadableAddress } from "../../ui/shell/base/address";
import { sendRequest } from "../../ui/shell/base/bridge";
import { createStore } from "../../ui/shell/base/store";
import { currentLocalPlayer1990, type RadioReturnHandle1990 } from "../local-player";
import { registerSpectrumSource1605 } from "../spectrum/engine";
import { PATIENCE_MS, radioFailure, rampCrossfade1980, waitForRadioPlaying1980 } from "./fade";

export interface RadioState1980 {
  station: RadioStation;
  playing: boolean;
  /** A station starts, or the music returns. */
  loading: boolean;
  /** From 0 to 1. */
  volume: number;
  /** Why the last attempt failed; empty when it didn't. */
  errorCode: string;
}

interface Stream {
  readonly audio: HTMLAudioElement;
  readonly station: RadioStation;
  readonly token: string;
  /** Its share while it fades. */
  weight: number;
  unregister(): void;
}

interface Operation {
  readonly target: RadioStation | "music";
  readonly abort: AbortController;
  /** Where the music goes on by itself while a station starts. */
  readonly nextTitle: number | undefined;
}

const store = createStore<RadioState1980>({
  station: "oldies",
  playing: false,
  loading: false,
  volume: 0.7,
  errorCode: "",
});
/** The station that plays, and one that is being started. */
let active: Stream | undefined;
let pending: Stream | undefined;
let operation: Operation | undefined;
/** The radio broke into a title, so the music goes on with the next one. */
let musicInterrupted = false;

export const radioStore1980 = {
  get: store.get,
  subscribe: store.subscribe,
  /** Whether the radio has the speakers, or is about to take or to leave them. */
  owns: (): boolean => active !== undefined || operation !== undefined,
  play: playRadioStation1980,
  /** Lets the music fade in again. */
  back: returnToMusic1980,
  stop,
  /** Asks whether there is a radio at all. */
  refresh,
  volume: setVolume,
};

window.addEventListener("kf-radio1980-state", ({ detail: { errorCode, token } }) => {
  const stream = [pending, active].find((stream) => stream?.token === token);
  if (errorCode && stream) fail(stream, errorCode);
});
// Somebody chose a title, unless it is the one that just followed while a station starts.
window.addEventListener("kf-local1990-confirmed", () => {
  const hasFollowed = !active && operation?.nextTitle === currentLocalPlayer1990()?.getState().index;
  if (radioStore1980.owns() && !hasFollowed) stop();
  else forgetFailure();
});
window.addEventListener("kf-local1990-resumed", forgetFailure);

async function requestRadio1980(action: string, station: RadioStation, token?: string): Promise<unknown> {
  return sendRequest({
    channel: "radio",
    id: `radio1980_${crypto.randomUUID().replaceAll("-", "")}`,
    fields: { action, station, token },
    timeout: PATIENCE_MS,
    toError: (failure) => {
      if (failure.reason === "timeout") return radioFailure("radio_timeout");
      const code = failure.reason === "answer" ? failure.answer.code : undefined;
      return radioFailure(code || "radio_unavailable");
    },
  });
}

/** The relay notices by itself when nobody listens any more, but not on every desktop at once. */
function releaseToken(station: RadioStation, token: string): void {
  requestRadio1980("release", station, token).catch(() => undefined);
}

function openStream(station: RadioStation, token: string, url: string): Stream {
  const audio = new Audio();
  audio.preload = "none";
  const unregister = registerSpectrumSource1605(
    audio,
    () => stream.weight,
    () => audio.volume,
  );
  const stream: Stream = { audio, station, token, weight: 0, unregister };
  weigh(stream, 0);
  audio.onerror = () => fail(stream, "radio_unavailable");
  audio.onended = () => fail(stream, "radio_ended");
  audio.src = loadableAddress(url);
  return stream;
}

function weigh(stream: Stream, weight: number): void {
  stream.weight = weight;
  stream.audio.volume = store.get().volume * weight;
}

function release(stream: Stream): void {
  if (pending === stream) pending = undefined;
  if (active === stream) active = undefined;
  const { audio, station, token } = stream;
  audio.onerror = null;
  audio.onended = null;
  stream.unregister();
  audio.pause();
  audio.removeAttribute("src");
  audio.load();
  releaseToken(station, token);
}

function fail(stream: Stream, code: string): void {
  if (stream === active) {
    release(stream);
    currentLocalPlayer1990()?.setSourceGain1990(1);
    store.set({ playing: false, errorCode: code });
  } else if (stream === pending && operation) {
    finish(operation, code);
  }
}

/** Whoever hears music needn't read on that there was no station. */
function forgetFailure(): void {
  if (!radioStore1980.owns()) store.set({ errorCode: "" });
}

/** Whatever faded goes back to where it was. */
function cancelOperation(): void {
  operation?.abort.abort(radioFailure("radio_cancelled"));
  operation = undefined;
  if (pending) release(pending);
  if (active) weigh(active, 1);
  else currentLocalPlayer1990()?.setSourceGain1990(1);
}

function begin(target: Operation["target"]): Operation {
  cancelOperation();
  const music = currentLocalPlayer1990()?.getState();
  operation = {
    target,
    abort: new AbortController(),
    nextTitle: music?.playing ? music.index + 1 : undefined,
  };
  store.set({ loading: true, errorCode: "" });
  return operation;
}

/** Ends an operation that failed. One that a newer one has replaced changes nothing. */
function finish(ended: Operation, code: string): void {
  if (operation !== ended) return;
  cancelOperation();
  store.set({
    ...(active && { station: active.station }),
    playing: active !== undefined,
    loading: false,
    errorCode: code,
  });
}

async function playRadioStation1980(station: RadioStation): Promise<void> {
  if (operation?.target === station) return;
  if (active?.station === station) {
    cancelOperation();
    store.set({ station, playing: true, loading: false, errorCode: "" });
    return;
  }
  const starting = begin(station);
  try {
    await startStation(station, starting.abort.signal);
  } catch (error) {
    finish(starting, errorCode(error) ?? "radio_unavailable");
  }
}

async function startStation(station: RadioStation, signal: AbortSignal): Promise<void> {
  const player = currentLocalPlayer1990();
  const before = active;
  const { token, url } = (await requestRadio1980("prepare", station)) as { token?: string; url?: string };
  if (signal.aborted && token) releaseToken(station, token);
  signal.throwIfAborted();
  if (!token || !url) throw radioFailure("radio_unavailable");

  const stream = openStream(station, token, url);
  pending = stream;
  await waitForRadioPlaying1980(stream.audio, signal);
  const music = player?.getState();
  await rampCrossfade1980(before || music?.playing ? (music?.crossfade ?? 0) : 0, signal, (share) => {
    weigh(stream, share);
    if (before) weigh(before, 1 - share);
    else player?.setSourceGain1990(1 - share);
  });
  await requestRadio1980("commit", station, token);
  signal.throwIfAborted();

  if (before) {
    release(before);
  } else if (player) {
    const { playing, source } = player.getState();
    musicInterrupted = playing || Boolean(source);
    if (playing) player.pause();
  }
  pending = undefined;
  active = stream;
  operation = undefined;
  weigh(stream, 1);
  store.set({ station, playing: true, loading: false, errorCode: "" });
}

async function returnToMusic1980(): Promise<void> {
  if (operation?.target === "music") return;
  if (!active) {
    if (operation) cancelOperation();
    store.set({ loading: false, playing: false });
    return;
  }
  const player = currentLocalPlayer1990();
  if (!player) return;
  const returning = begin("music");
  const { signal } = returning.abort;
  const { crossfade, index } = player.getState();
  let music: RadioReturnHandle1990 | undefined;
  try {
    const entry = await player.prepareRadioReturn1990(
      musicInterrupted ? index + 1 : Math.max(0, index),
      signal,
    );
    music = entry;
    await rampCrossfade1980(crossfade, signal, (share) => {
      if (!entry.valid()) throw radioFailure("no_successor");
      entry.volume(share);
      if (active) weigh(active, 1 - share);
    });
    signal.throwIfAborted();
    entry.commit();
    if (active) release(active);
    musicInterrupted = false;
    operation = undefined;
    store.set({ loading: false, playing: false, errorCode: "" });
  } catch (error) {
    music?.cancel();
    finish(returning, error instanceof CodedError ? error.code : "no_successor");
  }
}

function stop(): void {
  cancelOperation();
  if (active) release(active);
  musicInterrupted = false;
  currentLocalPlayer1990()?.setSourceGain1990(1);
  store.set({ playing: false, loading: false, errorCode: "" });
}

async function refresh(): Promise<void> {
  try {
    await requestRadio1980("status", active?.station ?? store.get().station);
  } catch (error) {
    if (!radioStore1980.owns()) store.set({ errorCode: errorCode(error) ?? "radio_unavailable" });
  }
}

function setVolume(volume: number): void {
  if (!Number.isFinite(volume)) return;
  store.set({ volume: Math.max(0, Math.min(1, volume)) });
  for (const stream of [active, pending]) if (stream) weigh(stream, stream.weight);
}
