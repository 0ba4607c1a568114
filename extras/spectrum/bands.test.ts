import { expect, test } from "vitest";
import { bandLevelsFromFft1605, spectrumBands1605 } from "./bands";

/** Lets the browser's own analyser hear a tone, and gives the levels of all bands. */
async function levelsOf(hertz: number, fftSize: number): Promise<number[]> {
  const context = new OfflineAudioContext(1, 48_000, 48_000);
  const tone = new OscillatorNode(context, { frequency: hertz });
  const analyser = new AnalyserNode(context, { fftSize, smoothingTimeConstant: 0 });
  tone.connect(analyser).connect(context.destination);
  tone.start();
  const bins = new Float32Array(analyser.frequencyBinCount);
  const heard = context.suspend(0.6).then(() => {
    analyser.getFloatFrequencyData(bins);
    return context.resume();
  });
  await Promise.all([heard, context.startRendering()]);
  return bandLevelsFromFft1605(bins, context.sampleRate, fftSize);
}

test("each tone stands highest in its own band", async () => {
  const heard = await Promise.all(
    spectrumBands1605.map(async (hertz) => {
      const levels = await levelsOf(hertz, hertz > 125 ? 4096 : 16384);
      return spectrumBands1605[levels.indexOf(Math.max(...levels))];
    }),
  );
  expect(heard).toEqual([...spectrumBands1605]);
});

test("a band takes its own magnitudes, and none that a neighbour has", () => {
  const bandsOf = (fftSize: number) => {
    const bins = new Float32Array(fftSize / 2).fill(Number.NEGATIVE_INFINITY);
    return [...bins.keys()].map((bin) => {
      bins[bin] = 0;
      const levels = bandLevelsFromFft1605(bins, 48_000, fftSize);
      bins[bin] = Number.NEGATIVE_INFINITY;
      return levels.flatMap((level, band) => (level > 0 ? [band] : []));
    });
  };
  const [quick, fine] = [bandsOf(4096), bandsOf(16384)];
  const binsOf = (bands: number[][], band: number) => [
    bands.findIndex((found) => found.includes(band)),
    bands.findLastIndex((found) => found.includes(band)),
  ];
  expect([binsOf(quick, 0), binsOf(fine, 0), binsOf(quick, 17)]).toEqual([
    [2, 2],
    [6, 8],
    [1620, 1798],
  ]);
  expect([...quick, ...fine].every(({ length }) => length <= 1)).toBe(true);
  expect(bandLevelsFromFft1605(new Float32Array(2048).fill(20), 22_050, 4096).slice(-3)).toEqual([0, 0, 0]);
});
