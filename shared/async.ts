interface WaitLimits<Value> {
  readonly signal?: AbortSignal | undefined;
  readonly timeout?: { readonly milliseconds: number; readonly error: () => Error } | undefined;
  /** Takes back what an operation brings after nobody waits for it any more, such as an open file. */
  readonly lateCleanup?: (value: Value) => unknown;
}

/**
 * Waits for an operation that can't be stopped itself, until its time has run out or the signal fires. The operation
 * then goes on unheard.
 */
export async function waitWithin<Value>(
  operation: () => Promise<Value>,
  { signal, timeout, lateCleanup }: WaitLimits<Value>,
): Promise<Value> {
  signal?.throwIfAborted();
  const running = operation();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let giveUp = () => {};
  const limit = new Promise<never>((_, reject) => {
    giveUp = () => reject(signal?.reason);
    signal?.addEventListener("abort", giveUp, { once: true });
    if (timeout) timer = setTimeout(() => reject(timeout.error()), timeout.milliseconds);
  });
  try {
    return await Promise.race([running, limit]);
  } catch (error) {
    running.then(lateCleanup).catch(() => undefined);
    throw error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", giveUp);
  }
}

/**
 * A signal that fires when the time is over. The platform's own is lost to the garbage collector once nothing but a
 * joined signal holds it, and whoever waits for that one then waits for ever.
 */
export function timeLimit(milliseconds: number): AbortSignal {
  const limit = new AbortController();
  const end = () => limit.abort(new DOMException("The time is over", "TimeoutError"));
  const timer: unknown = setTimeout(end, milliseconds);
  // Only Node knows of timers that hold up the end of a program.
  (timer as { unref?(): void }).unref?.();
  return limit.signal;
}

/** A signal that fires with the first of several; absent ones don't count. */
export function firstSignal(...signals: (AbortSignal | undefined)[]): AbortSignal | undefined {
  const present = signals.filter((signal) => signal !== undefined);
  return present.length > 1 ? AbortSignal.any(present) : present[0];
}

/** Callers that come while the task runs share its outcome; the next one after that starts it anew. */
export function joinRunning<Value>(task: () => Promise<Value>): () => Promise<Value> {
  let running: Promise<Value> | undefined;
  return () => {
    running ??= (async () => task())().finally(() => {
      running = undefined;
    });
    return running;
  };
}

export interface SerialQueue {
  /** Runs a task after all earlier ones have ended, whether they failed or not. */
  run<Value>(task: () => Value | Promise<Value>): Promise<Value>;
  /** Settles when every task that was accepted until now has ended. */
  settled(): Promise<void>;
}

/** Runs tasks one at a time. With a limit, a task is refused while that many others wait or run. */
export function createSerialQueue(limit?: {
  readonly mostTasks: number;
  readonly error: () => Error;
}): SerialQueue {
  let tail: Promise<void> = Promise.resolve();
  let tasks = 0;
  return {
    async run(task) {
      if (limit && tasks >= limit.mostTasks) throw limit.error();
      tasks++;
      const result = tail.then(task);
      const end = () => {
        tasks--;
      };
      tail = result.then(end, end);
      return result;
    },
    settled: () => tail,
  };
}

/**
 * Works on several items at once, and gives the results in the items' order: each is to be waited for, and may fail by
 * itself.
 */
export async function* workAhead<Item, Result>(
  items: AsyncIterable<Item> | Iterable<Item>,
  mostAtOnce: number,
  work: (item: Item) => Promise<Result>,
): AsyncGenerator<{ readonly item: Item; readonly result: Promise<Result> }> {
  const running: { item: Item; result: Promise<Result> }[] = [];
  for await (const item of items) {
    const result = work(item);
    // Whoever asks for no more results doesn't hear how the last ones fared.
    result.catch(() => undefined);
    running.push({ item, result });
    if (running.length < mostAtOnce) continue;
    const [first] = running.splice(0, 1);
    if (first) yield first;
  }
  yield* running;
}
