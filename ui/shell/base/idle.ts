const LONGEST_SLICE = 8;

/**
 * Takes the steps of long work whenever the page has nothing else to do: typing and drawing go first. The returned
 * function ends the work early.
 *
 * `requestIdleCallback` would be the obvious way, but Chromium may leave it unanswered as long as nothing is drawn.
 */
export function runWhenIdle<Result>(
  steps: Iterator<unknown, Result>,
  take: (result: Result) => void = () => {},
): () => void {
  const ended = new AbortController();
  const { signal } = ended;
  function goOn(): void {
    const end = performance.now() + LONGEST_SLICE;
    let step = steps.next();
    while (!step.done && performance.now() < end) step = steps.next();
    if (step.done) take(step.value);
    else schedule();
  }
  function schedule(): void {
    scheduler.postTask(goOn, { priority: "background", signal }).catch((error: unknown) => {
      if (!signal.aborted) reportError(error);
    });
  }
  schedule();
  return () => ended.abort();
}
