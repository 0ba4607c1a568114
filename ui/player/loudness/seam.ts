/**
 * Joins the sound of two elements to the sample. The second one starts a little ahead and is held back until the first has
 * ended: nobody can start an element at an exact moment, but all can tell afterwards how far they are.
 */

/** An element's place is exact only beside that of another one that plays, so a silent one plays along near the end. */
const CLOCK_SECONDS = 5;
const CLOCK_AHEAD_SECONDS = 1.5;
const CLOCK_REST_MS = 2000;

/** More than a start ever takes. */
const HOLD_SECONDS = 0.8;
const LOOK_MS = 4;

export interface Seam {
  /**
   * Seconds until an element's sound is over, which ends at the given place; nothing while that isn't known exactly. To be
   * called again and again while the element plays.
   */
  approachEnd(element: HTMLMediaElement, end: number): number | undefined;
  /**
   * For an element that is just about to start: its sound follows that of the other one, or comes at once. What it begins
   * with may be so many seconds of silence that don't belong to it.
   */
  follow(element: HTMLMediaElement, before?: HTMLMediaElement, silence?: number): void;
}

/** `lags` hold back the sound of each element. */
export function createSeam(context: AudioContext, lags: ReadonlyMap<HTMLMediaElement, DelayNode>): Seam {
  const clock = createClock(context);
  /** When an element's sound ends, by the clock. */
  const ends = new WeakMap<HTMLMediaElement, number>();
  let following: HTMLMediaElement | undefined;
  let rest: number | undefined;

  function setLag(element: HTMLMediaElement, seconds: number): void {
    // Between two samples the sound would lose some of its brilliance.
    const samples = Math.round(seconds * context.sampleRate);
    lags.get(element)?.delayTime.setValueAtTime(samples / context.sampleRate, 0);
  }

  /** Holds the sound back for as long as it came too early. */
  function join(element: HTMLMediaElement, end: number): void {
    if (following !== element) return;
    const { currentTime } = element;
    if (currentTime === 0 && !element.paused) {
      window.setTimeout(() => join(element, end), LOOK_MS);
      return;
    }
    following = undefined;
    const start = clock.currentTime - currentTime;
    // What is late begins at its beginning all the same.
    setLag(element, Math.min(HOLD_SECONDS, Math.max(end - start, currentTime)));
  }

  const leftOf = (element: HTMLMediaElement, end: number) =>
    end - element.currentTime + (lags.get(element)?.delayTime.value ?? 0);

  return {
    approachEnd(element, end) {
      const left = leftOf(element, end);
      if (left > CLOCK_AHEAD_SECONDS) return left;
      window.clearTimeout(rest);
      rest = window.setTimeout(() => clock.pause(), CLOCK_REST_MS);
      if (clock.paused) {
        clock.currentTime = 0;
        clock.play().catch(() => undefined);
      }
      if (clock.currentTime === 0) return undefined;
      // Browsers keep a place that was asked for until the script ends. Here both must be of the same moment.
      queueMicrotask(() => {
        if (!element.ended && !element.paused) ends.set(element, leftOf(element, end) + clock.currentTime);
      });
      return left;
    },
    follow(element, before, silence = 0) {
      const end = before && ends.get(before);
      if (before) ends.delete(before);
      const canJoin = end !== undefined && !clock.paused && element.currentTime === 0;
      following = canJoin ? element : undefined;
      setLag(element, canJoin ? HOLD_SECONDS : 0);
      if (canJoin) window.setTimeout(() => join(element, end - silence), LOOK_MS);
    },
  };
}

function createClock(context: AudioContext): HTMLMediaElement {
  const clock = new Audio(silentSound(context.sampleRate));
  clock.preload = "auto";
  const silence = new GainNode(context, { gain: 0 });
  context.createMediaElementSource(clock).connect(silence).connect(context.destination);
  return clock;
}

function silentSound(rate: number): string {
  const number = (value: number, length: number) =>
    String.fromCharCode(...Array.from({ length }, (_, index) => (value >>> (8 * index)) & 0xff));
  const samples = "\x80".repeat(CLOCK_SECONDS * rate);
  // One channel of plain samples, a byte for each.
  const format = [number(1, 2), number(1, 2), number(rate, 4), number(rate, 4), number(1, 2), number(8, 2)];
  const chunks = `WAVEfmt ${number(16, 4)}${format.join("")}data${number(samples.length, 4)}${samples}`;
  return `data:audio/wav;base64,${btoa(`RIFF${number(chunks.length, 4)}${chunks}`)}`;
}
