/**
 * Plays audio elements through gains of their own, so that titles sound equally loud. All of them share one open device,
 * so that one title can follow another without a silence.
 */
import { loudnessGain1950 } from "./measurements";
import type { LoudnessMeasurement1950 } from "./meter";
import { followOutputDevice } from "./output-device";
import { createSeam, type Seam } from "./seam";

const RAMP_SECONDS = 0.3;
const REST_AFTER_MS = 10_000;

export interface LoudnessGainGraph1950 extends Seam {
  /** Settles once the elements sound through the graph; fails when sound can't run through it. */
  attach(elements: readonly HTMLMediaElement[]): Promise<void>;
  /** The gain that acts on an element now, as a factor. */
  factor(element: HTMLMediaElement): number;
  /** Gives an element's sound before its gain, to whoever measures it. */
  tap(element: HTMLMediaElement): AudioNode | undefined;
  resume(): void;
  set(
    element: HTMLMediaElement,
    measurement: LoudnessMeasurement1950 | null,
    applied: boolean | null,
    immediate?: boolean,
  ): void;
  close(): void;
}

export function createLoudnessGainGraph(): LoudnessGainGraph1950 {
  let context: AudioContext | undefined;
  const graphs = new Map<HTMLMediaElement, { source: MediaElementAudioSourceNode; gain: GainNode }>();
  const lags = new Map<HTMLMediaElement, DelayNode>();
  let seam: Seam | undefined;
  const listening = new AbortController();
  let rest: number | undefined;

  const isSilent = () => [...graphs.keys()].every(({ paused }) => paused);

  /** A running context wakes the computer hundreds of times a second, for silence too. */
  function restWhenSilent(): void {
    window.clearTimeout(rest);
    rest = window.setTimeout(() => {
      if (isSilent()) context?.suspend().catch(() => undefined);
    }, REST_AFTER_MS);
  }

  function resume(): void {
    context?.resume().catch(() => undefined);
    if (context) restWhenSilent();
  }

  return {
    async attach(elements) {
      if (!context) {
        // The longer its buffers are, the less can disturb the sound.
        context = new AudioContext({ latencyHint: "playback" });
        followOutputDevice(context, isSilent, resume, listening.signal);
      }
      const running = context;
      // An element sounds only through the graph once it is captured: first be sure that sound runs.
      await running.resume();
      if (running !== context || running.state !== "running") throw new Error("Audio graph does not run");
      for (const element of elements) {
        if (graphs.has(element)) continue;
        const source = running.createMediaElementSource(element);
        const gain = running.createGain();
        const lag = new DelayNode(running);
        source.connect(gain).connect(lag).connect(running.destination);
        graphs.set(element, { source, gain });
        lags.set(element, lag);
        // A cleared element may be silent without a pause.
        for (const silence of ["pause", "emptied"])
          element.addEventListener(silence, restWhenSilent, { signal: listening.signal });
        element.addEventListener("play", resume, { signal: listening.signal });
      }
      seam ??= createSeam(running, lags);
      restWhenSilent();
    },
    approachEnd: (element, end) => seam?.approachEnd(element, end),
    follow: (...elements) => seam?.follow(...elements),
    factor: (element) => graphs.get(element)?.gain.gain.value ?? 1,
    tap: (element) => graphs.get(element)?.source,
    resume,
    set(element, measurement, applied, immediate = false) {
      const gain = graphs.get(element)?.gain.gain;
      if (!gain || !context) return;
      const { currentTime } = context;
      const target = applied ? 10 ** (loudnessGain1950(measurement) / 20) : 1;
      gain.cancelAndHoldAtTime(currentTime);
      if (immediate) gain.setValueAtTime(target, currentTime);
      else gain.linearRampToValueAtTime(target, currentTime + RAMP_SECONDS);
    },
    close() {
      listening.abort();
      window.clearTimeout(rest);
      for (const { gain, source } of graphs.values()) {
        source.disconnect();
        gain.disconnect();
      }
      graphs.clear();
      context?.close().catch(() => undefined);
      context = undefined;
    },
  };
}
