/** Measures the sound of one audio graph: its bands, and the samples that tell how loud it is. */
import { bandLevelsFromFft1605, RANGE_DB, spectrumBands1605 } from "./bands";

export interface Analysers {
  readonly context: AudioContext;
  listenTo(node: AudioNode): Listener;
  read(hasBands: boolean): Measured;
}

/** A node's way to the analysers, with a strength for each of the two things they tell. */
export interface Listener {
  readonly bandsGain: AudioParam;
  readonly meterGain: AudioParam;
  /** The node itself sounds on. */
  end(): void;
}

interface Measured {
  /** None where they weren't asked for: they are most of the work. */
  readonly bands: readonly number[];
  readonly samples: Float32Array;
}

/** The low bands are narrower than what the quick analysis can tell apart. */
const BASS_BANDS = spectrumBands1605.filter((middle) => middle <= 125).length;

export function createAnalysers(context: AudioContext): Analysers {
  const analyser = (fftSize: number) => new AnalyserNode(context, { fftSize, smoothingTimeConstant: 0 });
  const [quick, bass, meter] = [analyser(4096), analyser(16384), analyser(4096)];
  const quickBins = new Float32Array(quick.frequencyBinCount);
  const bassBins = new Float32Array(bass.frequencyBinCount);
  const samples = new Float32Array(meter.fftSize);

  return {
    context,
    listenTo(node) {
      const toBands = new GainNode(context, { gain: 0 });
      const toMeter = new GainNode(context, { gain: 0 });
      toBands.connect(quick);
      toBands.connect(bass);
      toMeter.connect(meter);
      for (const gain of [toBands, toMeter]) node.connect(gain);
      return {
        bandsGain: toBands.gain,
        meterGain: toMeter.gain,
        end() {
          for (const gain of [toBands, toMeter]) {
            node.disconnect(gain);
            gain.disconnect();
          }
        },
      };
    },
    read(hasBands) {
      meter.getFloatTimeDomainData(samples);
      if (!hasBands) return { bands: [], samples };
      quick.getFloatFrequencyData(quickBins);
      bass.getFloatFrequencyData(bassBins);
      const { sampleRate } = context;
      const bands = bandLevelsFromFft1605(quickBins, sampleRate, quick.fftSize);
      const low = bandLevelsFromFft1605(bassBins, sampleRate, bass.fftSize, BASS_BANDS);
      return { bands: [...low, ...bands.slice(BASS_BANDS)], samples };
    },
  };
}

const powerOf = (level: number) => (level > 0 ? 10 ** (((level - 1) * RANGE_DB) / 10) : 0);

/** What two graphs play at the same time, as one of them alone would measure it. */
export function joinMeasured(one: Measured, other: Measured): Measured {
  return {
    bands: one.bands.map((level, band) => {
      const power = powerOf(level) + powerOf(other.bands[band] ?? 0);
      return power > 0 ? Math.min(1, 1 + (10 * Math.log10(power)) / RANGE_DB) : 0;
    }),
    samples: one.samples.map((sample, index) => sample + (other.samples[index] ?? 0)),
  };
}
