/** Loudness and peaks of a recording at 48 kHz, after ITU-R BS.1770-4. */
import { LOUDNESS_ALGORITHM } from "../../../shared/music";

export interface LoudnessMeasurement1950 {
  algorithm: string;
  /** Integrated loudness; null when nothing is loud enough. */
  lufs: number | null;
  truePeakDb: number | null;
  /** The largest sample, 1 is full scale. */
  samplePeak: number;
  /** In seconds. */
  duration: number;
  channels: number;
}

const RATE = 48_000;
const SEGMENT_FRAMES = 4800;
const SEGMENTS_IN_BLOCK = 4;
const ABSOLUTE_GATE = 10 ** (-69.309 / 10);

type Coefficients = readonly [b0: number, b1: number, b2: number, a1: number, a2: number];
const PRE_FILTER: Coefficients = [
  1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585,
];
const HIGH_PASS: Coefficients = [1, -2, 1, -1.99004745483398, 0.99007225036621];

const PHASE_0 = [
  0.001708984375, 0.010986328125, -0.0196533203125, 0.033203125, -0.0594482421875, 0.1373291015625,
  0.97216796875, -0.102294921875, 0.047607421875, -0.026611328125, 0.014892578125, -0.00830078125,
];
const PHASE_1 = [
  -0.0291748046875, 0.029296875, -0.0517578125, 0.089111328125, -0.16650390625, 0.465087890625, 0.77978515625,
  -0.2003173828125, 0.1015625, -0.0582275390625, 0.0330810546875, -0.0189208984375,
];
const TAPS = PHASE_0.length;
const PHASES = [PHASE_0, PHASE_1, PHASE_1.toReversed(), PHASE_0.toReversed()].map((taps) =>
  Float64Array.from(taps),
);

/** One second-order filter section. */
interface BiquadStage1950 {
  readonly coefficients: Coefficients;
  x1: number;
  x2: number;
  y1: number;
  y2: number;
}

function createStage(coefficients: Coefficients): BiquadStage1950 {
  return { coefficients, x1: 0, x2: 0, y1: 0, y2: 0 };
}

function step(stage: BiquadStage1950, x: number): number {
  const [b0, b1, b2, a1, a2] = stage.coefficients;
  const y = b0 * x + b1 * stage.x1 + b2 * stage.x2 - a1 * stage.y1 - a2 * stage.y2;
  stage.x2 = stage.x1;
  stage.x1 = x;
  stage.y2 = stage.y1;
  stage.y1 = y;
  return y;
}

interface Channel {
  readonly preFilter: BiquadStage1950;
  readonly highPass: BiquadStage1950;
  /** The last samples twice in a row, so that any twelve in a row can be read without a break. */
  readonly history: Float64Array;
  newest: number;
}

export interface LoudnessMeter1950 {
  /** Takes equally long pieces of all channels; fails on a value that is no number. */
  take(channels: readonly Float32Array[]): void;
  finish(): LoudnessMeasurement1950;
}

function mean(values: readonly number[]): number {
  return values.length === 0 ? 0 : values.reduce((sum, value) => sum + value, 0) / values.length;
}

const decibels = (value: number): number | null => (value > 0 ? 20 * Math.log10(value) : null);

export function createLoudnessMeter(channelCount: number): LoudnessMeter1950 {
  if (channelCount !== 1 && channelCount !== 2) throw new Error("One or two channels");
  const channels = Array.from(
    { length: channelCount },
    (): Channel => ({
      preFilter: createStage(PRE_FILTER),
      highPass: createStage(HIGH_PASS),
      history: new Float64Array(2 * TAPS),
      newest: 0,
    }),
  );
  const window: number[] = [];
  const blocks: number[] = [];
  let segmentEnergy = 0;
  let segmentFrames = 0;
  let samples = 0;
  let peak = 0;
  let samplePeak = 0;

  /** The signal between the samples may be louder than they are. */
  function oversample(channel: Channel, sample: number): void {
    const { history } = channel;
    const newest = (channel.newest + TAPS - 1) % TAPS;
    channel.newest = newest;
    history[newest] = sample;
    history[newest + TAPS] = sample;
    for (const taps of PHASES) {
      let sum = 0;
      for (let tap = 0; tap < TAPS; tap++) sum += (taps[tap] as number) * (history[newest + tap] as number);
      const size = Math.abs(sum);
      if (size > peak) peak = size;
    }
  }

  function closeSegment(): void {
    window.push(segmentEnergy / SEGMENT_FRAMES);
    if (window.length > SEGMENTS_IN_BLOCK) window.shift();
    if (window.length === SEGMENTS_IN_BLOCK) blocks.push(mean(window));
    segmentEnergy = 0;
    segmentFrames = 0;
  }

  return {
    take(pieces) {
      const frames = pieces[0]?.length;
      const fits = pieces.length === channels.length && pieces.every((piece) => piece.length === frames);
      if (frames === undefined || !fits) throw new Error("Channels don't match");
      for (let frame = 0; frame < frames; frame++) {
        let energy = 0;
        for (let index = 0; index < channels.length; index++) {
          const channel = channels[index] as Channel;
          const sample = (pieces[index] as Float32Array)[frame] as number;
          if (!Number.isFinite(sample)) throw new Error("Not a sample");
          const weighted = step(channel.highPass, step(channel.preFilter, sample));
          energy += weighted * weighted;
          const size = Math.abs(sample);
          if (size > samplePeak) samplePeak = size;
          oversample(channel, sample);
        }
        segmentEnergy += energy;
        segmentFrames += 1;
        samples += 1;
        if (segmentFrames === SEGMENT_FRAMES) closeSegment();
      }
    },
    finish() {
      for (let tap = 0; tap < TAPS; tap++) for (const channel of channels) oversample(channel, 0);
      const loud = blocks.filter((block) => block > ABSOLUTE_GATE);
      const gate = 0.1 * mean(loud);
      const energy = mean(loud.filter((block) => block > gate));
      return {
        algorithm: LOUDNESS_ALGORITHM,
        lufs: energy > 0 ? -0.691 + 10 * Math.log10(energy) : null,
        truePeakDb: decibels(Math.max(peak, samplePeak)),
        samplePeak,
        duration: samples / RATE,
        channels: channelCount,
      };
    },
  };
}
