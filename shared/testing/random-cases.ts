const { VITE_RANDOM_CASES } = (import.meta as { env?: Record<string, string> }).env ?? {};
/** Under Wine whatever writes files takes many times as long, and these cases are the same on every system. */
const isWindows = (globalThis as { process?: { platform?: string } }).process?.platform === "win32";

/**
 * How many random cases a test tries: the same ones in each run. For a longer look at others give their number:
 * `VITE_RANDOM_CASES=20000 npx vitest run PATH`.
 */
export function randomCases(usual: number): { numRuns: number; seed?: number } {
  if (VITE_RANDOM_CASES) return { numRuns: Number(VITE_RANDOM_CASES) };
  return { numRuns: isWindows ? Math.ceil(usual / 5) : usual, seed: 1 };
}

/** The same for a test that makes each case out of a number. */
export function randomSeeds(usual: number): number[] {
  const { numRuns, seed = Math.trunc(Math.random() * 1e6) } = randomCases(usual);
  return Array.from({ length: numRuns }, (_, index) => seed + index);
}
