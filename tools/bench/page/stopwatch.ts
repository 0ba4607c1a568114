/** Runs in the program's page. */

export interface LongTask {
  what: string;
  milliseconds: number;
  /** The longest time in which the window could neither draw nor take a key; 0 when it is too short to notice. */
  pause: number;
}

/** Measures long tasks, and notes them in their order. */
export function createStopwatch() {
  const tasks: LongTask[] = [];

  async function measure<Result>(what: string, work: () => Promise<Result>): Promise<Result> {
    // What came before is a task of its own.
    await new Promise((resolve) => setTimeout(resolve, 100));
    const pauses = [0];
    const observer = new PerformanceObserver((list) => {
      pauses.push(...list.getEntries().map(({ duration }) => duration));
    });
    observer.observe({ type: "longtask" });
    const start = performance.now();
    const result = await work();
    const milliseconds = performance.now() - start;
    await new Promise((resolve) => setTimeout(resolve, 100));
    observer.disconnect();
    tasks.push({ what, milliseconds, pause: Math.max(...pauses) });
    return result;
  }

  return { tasks, measure };
}
