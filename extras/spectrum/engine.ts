/**
 * Shows what plays in 18 bands, 25 times a second, to this window and to the display window. It works only while
 * somebody looks: music in the background costs nothing.
 */
import {
  SPECTRUM_CHANNEL,
  type SpectrumFrame1605,
  type SpectrumMessage,
  type SpectrumPlayback1605,
} from "../../shared/spectrum";
import { createAnalysis, isSounding, type SpectrumSource1605 } from "./analysis";
import { getSpectrumFrame1605, isSpectrumFrameWatched, showSpectrumFrame, zeroFrame } from "./frames";
import { createSpectrumAutoGain, createSpectrumBandEnvelope } from "./motion";
import { eqReactionStore3100, reactionFactor3100 } from "./reaction";

const TICK_MS = 40;
/**
 * Where nothing large shows the frames: the rest looks as smooth with fewer, and each picture costs more than the music.
 * The samples of a tick reach back as far.
 */
const SMALL_TICK_MS = 80;
/** A display window that was silent for so long has gone. */
const ABSENCE_MS = 1600;

const sources = new Map<SpectrumSource1605, AbortController>();
const analysis = createAnalysis();
const autoGain = createSpectrumAutoGain();
const envelope = createSpectrumBandEnvelope();
const activityListeners = new Set<() => void>();
let timer: number | undefined;
let ticks = 0;
let channel: BroadcastChannel | undefined;
let playback: Readonly<SpectrumPlayback1605> | undefined;
let hasDisplay = false;
let heardDisplayAt = 0;

const followReaction = () => envelope.setReaction(reactionFactor3100(eqReactionStore3100.get()));
eqReactionStore3100.subscribe(followReaction);
followReaction();

/** Makes an element known to the display until the returned function is called. */
export function registerSpectrumSource1605(
  audio: HTMLMediaElement,
  analysisGain: () => number = () => 1,
  outputGain: () => number = () => (audio.muted ? 0 : audio.volume),
  tap: SpectrumSource1605["tap"] = () => undefined,
): () => void {
  const source = { audio, analysisGain, outputGain, tap };
  const listening = new AbortController();
  const on = (name: string, react: () => void) =>
    audio.addEventListener(name, react, { signal: listening.signal });
  on("play", tellActivity);
  on("pause", tellActivity);
  on("playing", () => {
    tellActivity();
    analysis.retry(source);
    start();
  });
  on("emptied", () => analysis.forget(source));
  // Somebody may have begun to look.
  on("timeupdate", start);
  sources.set(source, listening);
  openSpectrumChannel();
  return () => {
    listening.abort();
    analysis.forget(source);
    sources.delete(source);
    if (sources.size > 0) return;
    stop();
    analysis.close();
    channel?.close();
    channel = undefined;
    hasDisplay = false;
    publish(zeroFrame("idle"));
  };
}

function start(): void {
  if (timer === undefined && isWatched() && isAnythingSounding()) tickSpectrum1605();
}

function stop(): void {
  window.clearTimeout(timer);
  timer = undefined;
  autoGain.reset();
  envelope.reset();
  analysis.rest();
}

const isAnythingSounding = () => [...sources.keys()].some(({ audio }) => isSounding(audio));
const isWatched = () => hasDisplay || isSpectrumFrameWatched();

function tickSpectrum1605(): void {
  if (hasDisplay && Date.now() - heardDisplayAt > ABSENCE_MS) setDisplay(false);
  if (!isWatched() || !isAnythingSounding()) {
    stop();
    publish(zeroFrame("idle"));
    return;
  }
  const isLarge = hasDisplay || isSpectrumFrameWatched("large");
  const hasBands = isLarge || isSpectrumFrameWatched("small");
  timer = window.setTimeout(tickSpectrum1605, isLarge ? TICK_MS : SMALL_TICK_MS);
  for (const source of sources.keys()) if (isSounding(source.audio)) analysis.hear(source);
  const heard = analysis.read(hasBands);
  if (!heard) {
    publish(zeroFrame("unavailable"));
    return;
  }
  const now = performance.now();
  const { bands, ...level } = heard;
  const shown = hasBands ? envelope.apply(autoGain.apply(bands, now), now) : undefined;
  ticks += 1;
  publish({ ...zeroFrame("live"), ...level, ...shown }, !isLarge || ticks % 2 === 0);
}

function publish(picture: SpectrumFrame1605, isForAll = true): void {
  const { blackInk = "", theme = "" } = document.documentElement.dataset;
  showSpectrumFrame({ ...picture, playback, secondary: hasDisplay, theme, blackInk }, isForAll);
  if (hasDisplay) send();
}

/** The same picture, with what else is new: colours, the title, a display window. */
const publishAgain = () => publish(getSpectrumFrame1605());

function send(): void {
  channel?.postMessage({ kind: "frame", frame: getSpectrumFrame1605() } satisfies SpectrumMessage);
}

/** Lets a display window take over new colours, which each frame brings with it. */
function republishSpectrumFrame1605(): void {
  if (channel) publishAgain();
}
window.addEventListener("kf-header-settings1950", republishSpectrumFrame1605);

function setDisplay(isThere: boolean): void {
  hasDisplay = isThere;
  publishAgain();
}

function openSpectrumChannel(): void {
  if (channel || typeof BroadcastChannel === "undefined") return;
  channel = new BroadcastChannel(SPECTRUM_CHANNEL);
  channel.onmessage = ({ data }: MessageEvent<SpectrumMessage | undefined>) => {
    if (data?.kind === "bye") {
      if (hasDisplay) setDisplay(false);
      return;
    }
    if (data?.kind !== "hello" && data?.kind !== "presence") return;
    heardDisplayAt = Date.now();
    if (hasDisplay) send();
    else setDisplay(true);
    start();
  };
}

const isActive = () => playback?.playing === true || playback?.loading === true;

/** Whether music or radio plays or is about to. */
export function isSpectrumAudioActive1605(): boolean {
  return isActive() || [...sources.keys()].some(({ audio }) => !audio.paused && !audio.ended);
}

/** Listeners are called when that may have changed, until the returned function is called. */
export function subscribeSpectrumActivity1605(listener: () => void): () => void {
  activityListeners.add(listener);
  return () => {
    activityListeners.delete(listener);
  };
}

function tellActivity(): void {
  for (const listener of [...activityListeners]) listener();
}

/** Tells the display what plays; nothing when there is no player. */
export function setSpectrumPlayback1605(now: SpectrumPlayback1605 | undefined): void {
  const wasActive = isActive();
  playback = now && Object.freeze({ ...now, elapsed: seconds(now.elapsed), duration: seconds(now.duration) });
  if (wasActive !== isActive()) tellActivity();
  if (playback) openSpectrumChannel();
  publishAgain();
}

const seconds = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0);
