/** Listens to audio elements without changing how they sound. */
import { type Analysers, createAnalysers, joinMeasured, type Listener } from "./analysers";

export interface SpectrumSource1605 {
  readonly audio: HTMLMediaElement;
  /** How much the element counts in the analysis, from 0 to 1. */
  readonly analysisGain: () => number;
  /** How loud the element is heard. */
  readonly outputGain: () => number;
  /** The node through which the element sounds, at its volume, where it has one. */
  readonly tap: () => AudioNode | undefined;
}

interface Analysis {
  /** The element sounds now, and is heard by the analysis from here on. */
  hear(source: SpectrumSource1605): void;
  /** Tries an element again that could not be heard before. */
  retry(source: SpectrumSource1605): void;
  /** Ends the listening to an element. */
  forget(source: SpectrumSource1605): void;
  /**
   * How loud it is and, where that is wanted, how much of each band sounds, from 0 to 1; nothing when none of what plays
   * can be heard.
   */
  read(hasBands: boolean): { bands: readonly number[]; peakDb: number; rmsDb: number } | undefined;
  /** Costs nothing until the next call. */
  rest(): void;
  close(): void;
}

const QUIETEST_DB = -96;

interface Hearing {
  readonly analysers: Analysers;
  /** Nothing for an element that is captured. */
  readonly tap: AudioNode | undefined;
  listeners: readonly Listener[];
  hasEnded(): boolean;
  end(): void;
}

const liveTracksOf = (stream: MediaStream | undefined) =>
  stream?.getAudioTracks().filter(({ readyState }) => readyState === "live") ?? [];

export function createAnalysis(): Analysis {
  const hearings = new Map<SpectrumSource1605, Hearing | "impossible">();
  /** Nodes of different graphs can't be joined, so each graph is measured on its own. */
  const tapped = new WeakMap<BaseAudioContext, Analysers>();
  let capturing: Analysers | undefined;
  const streams = new WeakMap<HTMLMediaElement, MediaStream>();

  function listenAt(tap: AudioNode): Hearing {
    const analysers = tapped.get(tap.context) ?? createAnalysers(tap.context as AudioContext);
    tapped.set(tap.context, analysers);
    const listener = analysers.listenTo(tap);
    return { analysers, tap, listeners: [listener], hasEnded: () => false, end: listener.end };
  }

  /**
   * An element gives a track of each new title to every stream that was ever asked of it, and no stream lets one go. So
   * one stream must do, with the newest track alone.
   */
  function streamOf(audio: HTMLMediaElement): MediaStream {
    const known = streams.get(audio);
    // A title that is played once more after its end brings no new track.
    const isWithout =
      audio.readyState >= audio.HAVE_FUTURE_DATA && !audio.ended && liveTracksOf(known).length === 0;
    if (known && !isWithout) return known;
    const stream = (audio as HTMLMediaElement & { captureStream(): MediaStream }).captureStream();
    stream.addEventListener("addtrack", () => {
      for (const track of stream.getTracks().slice(0, -1)) {
        track.stop();
        stream.removeTrack(track);
      }
    });
    streams.set(audio, stream);
    return stream;
  }

  /** Only for what sounds through no graph, since it costs more. */
  function capture({ audio }: SpectrumSource1605): Hearing {
    capturing ??= createAnalysers(new AudioContext({ latencyHint: "interactive" }));
    const analysers = capturing;
    const stream = streamOf(audio);
    const changes = new AbortController();
    const liveTracks = () => liveTracksOf(stream);
    const leave = () => {
      for (const listener of hearing.listeners) listener.end();
    };
    const hearing: Hearing = {
      analysers,
      tap: undefined,
      listeners: [],
      // A new address brings new tracks, and the old ones end.
      hasEnded: () => !audio.seeking && liveTracks().length === 0,
      end() {
        changes.abort();
        leave();
      },
    };
    const connect = () => {
      leave();
      hearing.listeners = liveTracks().map((track) =>
        analysers.listenTo(analysers.context.createMediaStreamSource(new MediaStream([track]))),
      );
    };
    for (const change of ["addtrack", "removetrack"]) {
      stream.addEventListener(change, connect, { signal: changes.signal });
    }
    connect();
    return hearing;
  }

  function forget(source: SpectrumSource1605): void {
    const heard = hearings.get(source);
    hearings.delete(source);
    if (heard === undefined || heard === "impossible") return;
    heard.end();
    const isCapturing = [...hearings.values()].some((other) => other !== "impossible" && !other.tap);
    if (!isCapturing) closeCapturing();
  }

  /**
   * A running sound system wakes the computer hundreds of times a second, for silence too. One that only rests would keep
   * all that was ever captured.
   */
  function closeCapturing(): void {
    capturing?.context.close().catch(() => undefined);
    capturing = undefined;
  }

  function rest(): void {
    for (const source of [...hearings.keys()]) forget(source);
  }

  return {
    forget,
    rest,
    retry(source) {
      if (hearings.get(source) === "impossible") hearings.delete(source);
    },

    hear(source) {
      const { analysisGain, audio } = source;
      const before = hearings.get(source);
      if (before === "impossible" || (audio.volume === 0 && analysisGain() === 0)) return;
      // The bands show the music at every volume, and without any only a capture has it.
      const tap = audio.volume > 0 ? source.tap() : undefined;
      if (before && before.tap === tap && !before.hasEnded()) return;
      forget(source);
      try {
        hearings.set(source, tap ? listenAt(tap) : capture(source));
      } catch {
        hearings.set(source, "impossible");
      }
    },

    read(hasBands) {
      const sounding = new Set<Analysers>();
      for (const [{ analysisGain, audio, outputGain }, heard] of hearings) {
        if (heard === "impossible") continue;
        const volume = heard.tap ? audio.volume : 1;
        const strength = isSounding(audio) && volume > 0 ? 1 / volume : 0;
        for (const { bandsGain, meterGain } of heard.listeners) {
          bandsGain.value = within(analysisGain(), 1) * strength;
          meterGain.value = within(outputGain(), 64) * strength;
          if (strength > 0) sounding.add(heard.analysers);
        }
      }
      // Until somebody clicked or typed, the browser may refuse it; then the next reading tries again.
      if (capturing && sounding.has(capturing) && capturing.context.state === "suspended")
        capturing.context.resume().catch(() => undefined);
      const measured = [...sounding]
        .filter(({ context }) => context.state === "running")
        .map((analysers) => analysers.read(hasBands));
      if (measured.length === 0) return undefined;
      const { bands, samples } = measured.reduce(joinMeasured);
      return { bands, ...loudnessOf(samples) };
    },

    close() {
      rest();
      closeCapturing();
    },
  };
}

/** Whether an element plays and has something to play. */
export function isSounding({ paused, readyState }: HTMLMediaElement): boolean {
  return !paused && readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
}

const within = (gain: number, highest: number) =>
  Number.isFinite(gain) ? Math.max(0, Math.min(highest, gain)) : 0;

function loudnessOf(samples: Float32Array): { peakDb: number; rmsDb: number } {
  let peak = 0;
  let power = 0;
  for (const sample of samples) {
    peak = Math.max(peak, Math.abs(sample));
    power += sample * sample;
  }
  return {
    peakDb: Math.max(QUIETEST_DB, 20 * Math.log10(peak)),
    rmsDb: Math.max(QUIETEST_DB, 10 * Math.log10(power / samples.length)),
  };
}
