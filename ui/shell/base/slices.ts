const SLICE_MS = 10;

/** Lets typing, drawing and music have their turn. */
export async function answerOthers(): Promise<void> {
  await scheduler.postTask(() => {});
}

/** Goes through long work in short slices, with a turn for all else in between. */
export async function forEachInSlices<Item>(
  items: Iterable<Item>,
  work: (item: Item) => void,
): Promise<void> {
  let end = performance.now() + SLICE_MS;
  for (const item of items) {
    if (performance.now() > end) {
      await answerOthers();
      end = performance.now() + SLICE_MS;
    }
    work(item);
  }
}

const PART_LENGTH = 1_000_000;

/** A long text in parts, none of which ends within a character. */
export function* textParts(text: string, length = PART_LENGTH): Iterable<string> {
  for (let start = 0; start < text.length; ) {
    const end = start + length;
    const next = /[\ud800-\udbff]/.test(text.charAt(end - 1)) ? end - 1 : end;
    yield text.slice(start, next);
    start = next;
  }
}
