const SLICE_MS = 10;

/** Goes through long work in short slices. Between them typing, drawing and music go first. */
export async function forEachInSlices<Item>(
  items: Iterable<Item>,
  work: (item: Item) => void,
): Promise<void> {
  let end = performance.now() + SLICE_MS;
  for (const item of items) {
    if (performance.now() > end) {
      await scheduler.yield();
      end = performance.now() + SLICE_MS;
    }
    work(item);
  }
}
