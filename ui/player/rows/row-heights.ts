const BLOCK = 256;

/** The heights of many rows, summed in blocks: neither a change nor a look-up walks through all of them. */
interface RowHeights {
  /** Whether the row is drawn in another height than it was known to have. */
  set(row: number, height: number): boolean;
  /** Where a row begins; for the number of rows, where the last one ends. */
  start(row: number): number;
  /** The first row that doesn't begin above the position. */
  rowAt(position: number): number;
}

export function createRowHeights(count: number, heightOf: (row: number) => number): RowHeights {
  const heights = Float64Array.from({ length: count }, (_, row) => heightOf(row));
  const blocks = new Float64Array(Math.ceil(count / BLOCK));
  const grow = (row: number, change: number) => {
    const block = Math.floor(row / BLOCK);
    blocks[block] = (blocks[block] ?? 0) + change;
  };
  for (const [row, height] of heights.entries()) grow(row, height);

  return {
    set(row, height) {
      const change = height - (heights[row] ?? height);
      if (Math.abs(change) <= 0.5) return false;
      heights[row] = height;
      grow(row, change);
      return true;
    },

    start(row) {
      const block = Math.floor(row / BLOCK);
      let position = 0;
      for (let before = 0; before < block; before++) position += blocks[before] as number;
      for (let above = block * BLOCK; above < row; above++) position += heights[above] as number;
      return position;
    },

    rowAt(position) {
      let row = 0;
      let start = 0;
      for (const height of blocks) {
        if (start + height >= position) break;
        start += height;
        row += BLOCK;
      }
      while (row < count && start < position) {
        start += heights[row] as number;
        row += 1;
      }
      return Math.min(row, count);
    },
  };
}
