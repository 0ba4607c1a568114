const { VITE_RANDOM_CASES } = (import.meta as { env?: Record<string, string> }).env ?? {};

/**
 * How many random cases a test tries: the same ones in each run. For a longer look at others give their number:
 * `VITE_RANDOM_CASES=20000 npx vitest run PATH`.
 */
export function randomCases(usual: number): { numRuns: number; seed?: number } {
  return VITE_RANDOM_CASES ? { numRuns: Number(VITE_RANDOM_CASES) } : { numRuns: usual, seed: 1 };
}

/** The same for a test that makes each case out of a number. */
export function randomSeeds(usual: number): number[] {
  const { numRuns, seed = Math.trunc(Math.random() * 1e6) } = randomCases(usual);
  return Array.from({ length: numRuns }, (_, index) => seed + index);
}
