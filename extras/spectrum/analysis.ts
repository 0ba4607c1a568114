/** Listens to audio elements without changing how they sound. */
import { bandLevelsFromFft1605, spectrumBands1605 } from "./bands";

export interface SpectrumSource1605 {
  readonly audio: HTMLMediaElement;
  /** How much the element counts in the analysis, from 0 to 1. */
  readonly analysisGain: () => number;
  /** How loud the element is heard. */
  readonly outputGain: () => number;
}

export interface Analysis {
  /** The element sounds now, and is heard by the analysis from here on. */
  hear(source: SpectrumSource1605): void;
  /** Tries an element again that could not be heard before. */
  retry(source: SpectrumSource1605): void;
  /** Ends the listening to an element. */
  forget(source: SpectrumSource1605): void;
  /** How much of each band sounds, from 0 to 1; nothing when none of what plays can be heard. */
  read(): { bands: number[]; peakDb: number; rmsDb: number } | undefined;
  /** Wakes the sound system, which may only run after somebody clicked or typed. */
  wake(): void;
  /** Costs nothing until the next call. */
  rest(): void;
  close(): void;
}

/** The low bands are narrower than what the quick analysis can tell apart. */
const BASS_BANDS = spectrumBands1605.filter((middle) => middle <= 125).length;
const QUIETEST_DB = -96;

interface Capture {
  stream: MediaStream;
  nodes: MediaStreamAudioSourceNode[];
  /** Whatever the volume is, the bands show the music. */
  analysisGain: GainNode;
  /** What is heard, for the output's level. */
  meterGain: GainNode;
  listening: AbortController;
}

interface Graph {
  context: AudioContext;
  bands: AnalyserNode;
  bass: AnalyserNode;
  meter: AnalyserNode;
}

export function createAnalysis(): Analysis {
  let graph: Graph | undefined;
  const captures = new Map<SpectrumSource1605, Capture | "impossible">();
  const bandBins = new Float32Array(2048);
  const bassBins = new Float32Array(8192);
  const samples = new Float32Array(4096);

  function createGraph(): Graph {
    const context = new AudioContext({ latencyHint: "interactive" });
    const analyser = (fftSize: number) => new AnalyserNode(context, { fftSize, smoothingTimeConstant: 0 });
    return { context, bands: analyser(4096), bass: analyser(16384), meter: analyser(4096) };
  }

  function capture({ audio }: SpectrumSource1605, { bands, bass, context, meter }: Graph): Capture {
    const stream = (audio as HTMLMediaElement & { captureStream(): MediaStream }).captureStream();
    const analysisGain = context.createGain();
    const meterGain = context.createGain();
    analysisGain.connect(bands);
    analysisGain.connect(bass);
    meterGain.connect(meter);
    const listening = new AbortController();
    const made: Capture = { stream, nodes: [], analysisGain, meterGain, listening };
    const connect = () => {
      for (const node of made.nodes) node.disconnect();
      made.nodes = stream
        .getAudioTracks()
        .filter(isLive)
        .map((track) => {
          const node = context.createMediaStreamSource(new MediaStream([track]));
          node.connect(analysisGain);
          node.connect(meterGain);
          return node;
        });
    };
    for (const change of ["addtrack", "removetrack"]) {
      stream.addEventListener(change, connect, { signal: listening.signal });
    }
    connect();
    return made;
  }

  function forget(source: SpectrumSource1605): void {
    const heard = captures.get(source);
    captures.delete(source);
    if (heard === undefined || heard === "impossible") return;
    heard.listening.abort();
    for (const node of [...heard.nodes, heard.analysisGain, heard.meterGain]) node.disconnect();
    for (const track of heard.stream.getTracks()) track.stop();
  }

  function wake(): void {
    graph ??= createGraph();
    if (graph.context.state === "suspended") graph.context.resume().catch(() => undefined);
  }

  return {
    wake,
    forget,
    retry(source) {
      if (captures.get(source) === "impossible") captures.delete(source);
    },

    hear(source) {
      if (!graph) return;
      const before = captures.get(source);
      if (before === "impossible") return;
      // A new address brings new tracks, and the old ones end.
      const hasEnded = before && !before.stream.getAudioTracks().some(isLive);
      if (hasEnded && !source.audio.seeking) forget(source);
      if (captures.has(source)) return;
      try {
        captures.set(source, capture(source, graph));
      } catch {
        captures.set(source, "impossible");
      }
    },

    read() {
      let isHeard = false;
      for (const [{ analysisGain, audio, outputGain }, heard] of captures) {
        if (heard === "impossible") continue;
        const sounds = isSounding(audio);
        heard.analysisGain.gain.value = sounds ? within(analysisGain(), 1) : 0;
        heard.meterGain.gain.value = sounds ? within(outputGain(), 64) : 0;
        isHeard ||= sounds && heard.nodes.length > 0;
      }
      if (!isHeard || graph?.context.state !== "running") return undefined;
      const { sampleRate } = graph.context;
      graph.bands.getFloatFrequencyData(bandBins);
      graph.bass.getFloatFrequencyData(bassBins);
      graph.meter.getFloatTimeDomainData(samples);
      const bands = bandLevelsFromFft1605(bandBins, sampleRate, graph.bands.fftSize);
      bands.splice(
        0,
        BASS_BANDS,
        ...bandLevelsFromFft1605(bassBins, sampleRate, graph.bass.fftSize, BASS_BANDS),
      );
      return { bands, ...loudnessOf(samples) };
    },

    rest() {
      for (const source of [...captures.keys()]) forget(source);
      // A running sound system wakes the computer hundreds of times a second, for silence too.
      graph?.context.suspend().catch(() => undefined);
    },

    close() {
      for (const source of [...captures.keys()]) forget(source);
      graph?.context.close().catch(() => undefined);
      graph = undefined;
    },
  };
}

/** Whether an element plays and has something to play. */
export function isSounding({ paused, readyState }: HTMLMediaElement): boolean {
  return !paused && readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
}

const isLive = ({ readyState }: MediaStreamTrack) => readyState === "live";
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
