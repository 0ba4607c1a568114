/** The frame that this window's spectrum shows now: made by the engine, or received from the main window. */
import { isNumberWithin } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";
import { SPECTRUM_BANDS, type SpectrumFrame1605, type SpectrumPlayback1605 } from "../../shared/spectrum";

/** What shows the frames: their bands, large or small, or only how loud they are. */
type SpectrumView = "large" | "small" | "level";

const views = new Map<() => void, SpectrumView>();
let current = zeroFrame("idle");

/** Nothing to see, and why. */
export function zeroFrame(status: SpectrumFrame1605["status"]): SpectrumFrame1605 {
  return Object.freeze({ bands: Object.freeze(Array<number>(SPECTRUM_BANDS).fill(0)), status });
}

export const getSpectrumFrame1605 = (): SpectrumFrame1605 => current;

/** Listeners are called after new frames, until the returned function is called. */
export function subscribeSpectrumFrame1605(listener: () => void, view: SpectrumView = "large"): () => void {
  views.set(listener, view);
  return () => {
    views.delete(listener);
  };
}

/** Whether anything in this window shows the frames, or shows them in one of these ways. */
export function isSpectrumFrameWatched(...ways: SpectrumView[]): boolean {
  return ways.length === 0 ? views.size > 0 : [...views.values()].some((view) => ways.includes(view));
}

/** A frame that only large views show must be followed by another one. */
export function showSpectrumFrame(frame: SpectrumFrame1605, isForAll = true): void {
  current = Object.freeze({ ...frame, bands: Object.freeze([...frame.bands]) });
  for (const [listener, view] of [...views]) if (isForAll || view === "large") listener();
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
