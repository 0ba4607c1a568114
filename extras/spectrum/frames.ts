/** The frame that this window's spectrum shows now: made by the engine, or received from the main window. */
import { isNumberWithin } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";
import { SPECTRUM_BANDS, type SpectrumFrame1605, type SpectrumPlayback1605 } from "../../shared/spectrum";

/** For how loud it is, fewer frames look as smooth. */
const LEVEL_MS = 70;

const listeners = new Set<() => void>();
const levelListeners = new Set<() => void>();
let levelShownAt = Number.NEGATIVE_INFINITY;
let current = zeroFrame("idle");

/** Nothing to see, and why. */
export function zeroFrame(status: SpectrumFrame1605["status"]): SpectrumFrame1605 {
  return Object.freeze({ bands: Object.freeze(Array<number>(SPECTRUM_BANDS).fill(0)), status });
}

export const getSpectrumFrame1605 = (): SpectrumFrame1605 => current;

/** Listeners are called after each new frame, until the returned function is called. */
export function subscribeSpectrumFrame1605(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** For what only shows how loud the frames are: listeners are called after some of them. */
export function subscribeSpectrumLevel(listener: () => void): () => void {
  levelListeners.add(listener);
  return () => {
    levelListeners.delete(listener);
  };
}

/** Whether anything in this window shows the frames, and whether it is more than their level. */
export const isSpectrumFrameWatched = (): boolean => listeners.size + levelListeners.size > 0;
export const areSpectrumBandsWatched = (): boolean => listeners.size > 0;

export function showSpectrumFrame(frame: SpectrumFrame1605): void {
  current = Object.freeze({ ...frame, bands: Object.freeze([...frame.bands]) });
  for (const listener of [...listeners]) listener();
  const now = performance.now();
  if (frame.status === "live" && now - levelShownAt < LEVEL_MS) return;
  levelShownAt = now;
  for (const listener of [...levelListeners]) listener();
}

const STATUSES: readonly unknown[] = ["idle", "live", "permission", "unavailable"];

export function isSpectrumFrame1605(value: unknown): value is SpectrumFrame1605 {
  if (!isPlainRecord(value)) return false;
  const { bands, peakDb, peaks, playback, rmsDb, status } = value;
  const isLevel = (level: unknown) => level === undefined || isNumberWithin(level, -200, 12);
  return (
    STATUSES.includes(status) &&
    areLevels(bands) &&
    (peaks === undefined || areLevels(peaks)) &&
    isLevel(peakDb) &&
    isLevel(rmsDb) &&
    (playback === undefined || isSpectrumPlayback1605(playback))
  );
}

function areLevels(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.length === SPECTRUM_BANDS &&
    value.every((level) => isNumberWithin(level, 0, 1))
  );
}

export function isSpectrumPlayback1605(value: unknown): value is SpectrumPlayback1605 {
  if (!isPlainRecord(value)) return false;
  const { artist, duration, elapsed, loading, playing, radio, recordId, title } = value;
  return (
    [title, artist].every((text) => typeof text === "string") &&
    [playing, loading, radio].every((state) => typeof state === "boolean") &&
    [elapsed, duration].every((seconds) => isNumberWithin(seconds, 0, Number.MAX_VALUE)) &&
    (recordId === null || typeof recordId === "string")
  );
}
