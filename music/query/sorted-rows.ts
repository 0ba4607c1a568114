const ROWS_PER_RUN = 512;

/** Sorts as `Array.sort` does, in pieces between which other work gets its turn. */
export async function sortedQueryRows<Row>(
  rows: readonly Row[],
  compare: (a: Row, b: Row) => number,
  turn: () => Promise<void>,
): Promise<Row[]> {
  const { length } = rows;
  let from: Row[] = [];
  for (let start = 0; start < length; start += ROWS_PER_RUN) {
    from.push(...rows.slice(start, start + ROWS_PER_RUN).sort(compare));
    await turn();
  }
  let to: Row[] = [...from];
  let moved = 0;

  /** Joins the sorted rows before and after the middle; of equal ones, the left one comes first. */
  async function merge(start: number, middle: number, end: number): Promise<void> {
    let left = start;
    let right = middle;
    for (let at = start; at < end; at++) {
      const isLeft = left < middle && (right >= end || compare(from[left] as Row, from[right] as Row) <= 0);
      to[at] = from[isLeft ? left++ : right++] as Row;
      moved++;
      if (moved % ROWS_PER_RUN === 0) await turn();
    }
  }

  for (let width = ROWS_PER_RUN; width < length; width *= 2) {
    for (let start = 0; start < length; start += 2 * width) {
      await merge(start, Math.min(start + width, length), Math.min(start + 2 * width, length));
    }
    [from, to] = [to, from];
  }
  return from;
}
