/**
 * Long work as a generator: whoever has time takes all steps at once, and whoever must go on answering takes them one by
 * one. What it yields means nothing; its result is what it returns.
 */
export type Steps<Result> = Generator<unknown, Result>;

export function takeAllSteps<Result>(steps: Steps<Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}
