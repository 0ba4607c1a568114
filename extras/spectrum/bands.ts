/** The 18 bands of the display, and how much of a sound lies in each. */
import { SPECTRUM_BANDS } from "../../shared/spectrum";

/** Their middles in hertz. */
export const spectrumBands1605 = [
  20, 30, 50, 80, 125, 200, 315, 500, 800, 1250, 2000, 3150, 5000, 8000, 12500, 16000, 18000, 20000,
] as const;

/** The difference between the quietest level that shows and the loudest one, in decibels. */
export const RANGE_DB = 88;

/** Neighbours meet halfway, as the ear counts; the first and the last band are as wide on their outer side. */
const edges = Array.from({ length: SPECTRUM_BANDS + 1 }, (_, index) => {
  const [before, after] = [spectrumBands1605[index - 1], spectrumBands1605[index]];
  if (before === undefined) return 20 / Math.sqrt(30 / 20);
  return after === undefined ? 20000 * Math.sqrt(20000 / 18000) : Math.sqrt(before * after);
});

/**
 * Levels from 0 to 1 of the first bands, from an analyser's magnitudes in decibels. No two bands share a magnitude.
 */
export function bandLevelsFromFft1605(
  binsDb: ArrayLike<number>,
  sampleRate: number,
  fftSize: number,
  count: number = SPECTRUM_BANDS,
): number[] {
  const binWidth = sampleRate / fftSize;
  return Array.from({ length: count }, (_, band) => {
    const [lower = 0, upper = 0] = [edges[band], edges[band + 1]];
    if (!(binWidth > 0) || lower >= sampleRate / 2) return 0;
    const last = Math.min(Math.ceil(upper / binWidth) - 1, binsDb.length - 1);
    let power = 0;
    for (let bin = Math.max(1, Math.ceil(lower / binWidth)); bin <= last; bin++) {
      const decibels = binsDb[bin] ?? Number.NEGATIVE_INFINITY;
      if (Number.isFinite(decibels)) power += 10 ** (decibels / 10);
    }
    return limited(1 + (10 * Math.log10(power)) / RANGE_DB);
  });
}

/** The value from 0 to 1; 0 for what is no number. */
export function limited(value: number): number {
  return value > 0 ? Math.min(1, value) : 0;
}
