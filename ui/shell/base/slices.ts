import type { Steps } from "../../../shared/steps";

const SLICE_MS = 10;

/** Lets typing, drawing and music have their turn. */
export async function answerOthers(): Promise<void> {
  await scheduler.postTask(() => {});
}

/** Takes the steps of long work in short slices, with a turn for all else in between. */
export async function takeInSlices<Result>(steps: Steps<Result>): Promise<Result> {
  let end = performance.now() + SLICE_MS;
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
    if (performance.now() > end) {
      await answerOthers();
      end = performance.now() + SLICE_MS;
    }
  }
}

/** The same for a list of small things to do. */
export function forEachInSlices<Item>(items: Iterable<Item>, work: (item: Item) => void): Promise<void> {
  function* steps(): Steps<void> {
    for (const item of items) {
      work(item);
      yield;
    }
  }
  return takeInSlices(steps());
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
