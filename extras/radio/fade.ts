/** One thing fades in while another fades out. */
import { waitWithin } from "../../shared/async";
import { CodedError } from "../../shared/errors";

const STEP_MS = 25;
const LONGEST_SECONDS = 10;
/** Whoever waits longer for a station may as well try again. */
export const PATIENCE_MS = 15_000;

export const radioFailure = (code: string) => new CodedError(code, code);

/** Calls the step with the share of the new, from 0 to 1. It ends early when the signal fires or a step throws. */
export async function rampCrossfade1980(
  seconds: number,
  signal: AbortSignal,
  step: (share: number) => void,
): Promise<void> {
  const duration = 1000 * (Math.max(0, Math.min(LONGEST_SECONDS, seconds)) || 0);
  const start = performance.now();
  for (let share = 0; share < 1; ) {
    signal.throwIfAborted();
    share = duration === 0 ? 1 : Math.min(1, (performance.now() - start) / duration);
    step(share);
    if (share < 1) await new Promise((resolve) => setTimeout(resolve, STEP_MS));
  }
}

/** Starts an element, and settles when it sounds. */
export async function waitForRadioPlaying1980(audio: HTMLMediaElement, signal: AbortSignal): Promise<void> {
  const start = () =>
    audio.play().catch(() => {
      throw radioFailure("radio_unavailable");
    });
  const timeout = { milliseconds: PATIENCE_MS, error: () => radioFailure("radio_timeout") };
  await waitWithin(start, { signal, timeout });
}
