import { fromParts, type LongText } from "./long-text";
import type { Steps } from "./steps";

const SLICE_MS = 10;

/** Lets typing, drawing and music have their turn. */
export async function answerOthers(): Promise<void> {
  await scheduler.postTask(() => {});
}

/** Takes the steps of long work in short slices, with a turn for all else in between and before whatever comes next. */
export async function takeInSlices<Result>(steps: Steps<Result>): Promise<Result> {
  let isLong = false;
  let end = performance.now() + SLICE_MS;
  for (;;) {
    const { done, value } = steps.next();
    if (done) {
      if (isLong) await answerOthers();
      return value;
    }
    if (performance.now() > end) {
      isLong = true;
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

const JOINED_LENGTH = 1_000_000;

/** Puts a long text together. Each piece is shown to the callback first, which may refuse to go on. */
export async function joinInSlices(
  pieces: Iterable<string>,
  check: (piece: string) => void,
): Promise<LongText> {
  const parts: string[] = [];
  let joining: string[] = [];
  let length = 0;
  const endPart = () => {
    parts.push(joining.join(""));
    joining = [];
    length = 0;
  };
  await forEachInSlices(pieces, (piece) => {
    check(piece);
    joining.push(piece);
    length += piece.length;
    if (length >= JOINED_LENGTH) endPart();
  });
  endPart();
  return fromParts(parts);
}
