/** How loud the music leaves the program, with a mark that stays a moment where it was loudest. */
import { useEffect, useRef } from "react";
import { getSpectrumFrame1605, subscribeSpectrumFrame1605 } from "../../../extras/spectrum/frames";
import { useIsSeen } from "../../../extras/spectrum/use-is-seen";

const HOLD_MS = 500;
/** Shares of the meter that the mark falls in a millisecond. */
const FALL = 0.0018;
/** The quietest level that shows. */
const RANGE_DB = 60;

interface PeakState {
  peak: number;
  holdUntil: number;
  at: number;
}

export function peakHold({ at, holdUntil, peak }: PeakState, level: number, now: number): PeakState {
  if (level >= peak) return { peak: level, holdUntil: now + HOLD_MS, at: now };
  const falling = Math.max(0, now - Math.max(at, holdUntil));
  return { peak: Math.max(level, peak - FALL * falling), holdUntil, at: now };
}

function shownLevel(): number {
  const { peakDb = -96, playback, status } = getSpectrumFrame1605();
  if (status !== "live" || playback?.playing === false) return 0;
  return Math.max(0, Math.min(1, 1 + peakDb / RANGE_DB));
}

export function OutputMeter2000({ name }: { name: string }) {
  const meter = useRef<HTMLSpanElement>(null);
  const isSeen = useIsSeen(meter);
  useEffect(() => (isSeen && meter.current ? followLevel(meter.current) : undefined), [isSeen]);
  return <span ref={meter} className="output-meter" role="img" aria-label={name} />;
}

/** Moves the meter with the music until the returned function is called, and in silence until its mark has fallen. */
function followLevel(meter: HTMLElement): () => void {
  let held: PeakState = { peak: 0, holdUntil: 0, at: performance.now() };
  let falling = 0;

  function draw(): void {
    cancelAnimationFrame(falling);
    const level = shownLevel();
    held = peakHold(held, level, performance.now());
    // Bar and mark are pictures behind the meter, which is the cheapest way to move them: by half a pixel or not at all.
    meter.style.backgroundSize = `${held.peak > 0 ? 2 : 0}px 100%, ${Math.round(level * 100)}% 100%`;
    meter.style.backgroundPosition = `${Math.round(held.peak * 100)}% 0, 0 0`;
    if (held.peak > 0 && getSpectrumFrame1605().status !== "live") falling = requestAnimationFrame(draw);
  }
  const end = subscribeSpectrumFrame1605(draw, "level");
  return () => {
    end();
    cancelAnimationFrame(falling);
  };
}
