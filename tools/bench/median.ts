/** Measures several times and gives the middle figure. */
export async function median(times: number, measure: () => number | Promise<number>): Promise<number> {
  const figures: number[] = [];
  while (figures.length < times) figures.push(await measure());
  figures.sort((a, b) => a - b);
  return figures[Math.floor(times / 2)] ?? 0;
}
