/** The order that stands for something simpler: each residual is the difference to the sample before. */
export const DIFFERENCES = 31;

/**
 * Turns residuals into samples, in place. Each sample is predicted from those before it, the oldest with the first
 * weight, and the weights follow the direction of every error.
 */
export function predict(
  samples: Int32Array,
  weights: Int16Array,
  /** How far the weighted sum is shifted right. */
  shift: number,
  sampleBits: number,
): void {
  const order = weights.length;
  if (order === 0) return;
  const unused = 32 - sampleBits;
  const warmUp = order === DIFFERENCES ? samples.length : Math.min(order + 1, samples.length);
  let last = samples[0] ?? 0;
  for (let index = 1; index < warmUp; index++) {
    last = ((last + (samples[index] ?? 0)) << unused) >> unused;
    samples[index] = last;
  }

  const half = (1 << shift) >> 1;
  for (let index = warmUp; index < samples.length; index++) {
    const oldest = index - order;
    const base = samples[oldest - 1] ?? 0;
    let sum = half;
    for (let tap = 0; tap < order; tap++) {
      sum = (sum + Math.imul((samples[oldest + tap] ?? 0) - base, weights[tap] ?? 0)) | 0;
    }
    const residual = samples[index] ?? 0;
    samples[index] = ((base + residual + (sum >> shift)) << unused) >> unused;

    // Signs are worked into the numbers: a branch on them would be guessed wrong half of the time, which costs more
    // than all the rest.
    const flip = residual >> 31;
    const rounding = flip & ((1 << shift) - 1);
    let error = (residual ^ flip) - flip;
    for (let tap = 0; tap < order && error > 0; tap++) {
      const difference = base - (samples[oldest + tap] ?? 0);
      const sign = difference >> 31;
      const step = sign | (-difference >>> 31);
      weights[tap] = (weights[tap] ?? 0) - ((step ^ flip) - flip);
      error -= Math.imul(((difference ^ sign) - sign + rounding) >> shift, tap + 1);
    }
  }
}
