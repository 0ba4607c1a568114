/**
 * Takes the steps of long work whenever the page has nothing else to do: typing and drawing go first. The returned
 * function ends the work early.
 */
export function runWhenIdle<Result>(
  steps: Iterator<unknown, Result>,
  take: (result: Result) => void = () => {},
): () => void {
  let waiting = requestIdleCallback(goOn);
  function goOn(deadline: IdleDeadline): void {
    let step = steps.next();
    while (!step.done && deadline.timeRemaining() > 1) step = steps.next();
    if (step.done) take(step.value);
    else waiting = requestIdleCallback(goOn);
  }
  return () => cancelIdleCallback(waiting);
}
