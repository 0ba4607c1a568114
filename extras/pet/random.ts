/** Numbers from 0 to below 1, the same ones in every window that begins with the same seed. */
export function petRandom2000(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (Math.imul(1664525, state) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}
