/*
 * Tests waiting, joining and queueing of asynchronous work with real but short timers. The pauses
 * are chosen so that one thing surely ends before another, and lists or counters written by the
 * tasks show what ran and when.
 */
import { setTimeout as pause } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { createSerialQueue, firstSignal, joinRunning, timeLimit, waitWithin } from "./async";

test("a wait ends with the time or the signal, and a late result is taken back", async () => {
  const closed: string[] = [];
  const lateCleanup = (value: string) => closed.push(value);
  const timeout = { milliseconds: 5, error: () => new Error("too slow") };
  // Gives back a function, so the 30 milliseconds begin only when the work is started, well beyond
  // the limit of 5.
  const slow = (value: string) => () => pause(30, value);

  await expect(waitWithin(slow("a"), { timeout, lateCleanup })).rejects.toThrow("too slow");
  const controller = new AbortController();
  // Has no time limit, so only the signal can end this wait early.
  const stopped = waitWithin(slow("b"), { signal: controller.signal, lateCleanup });
  controller.abort(new Error("stopped"));
  await expect(stopped).rejects.toThrow("stopped");
  await expect(waitWithin(slow("never started"), { signal: controller.signal })).rejects.toThrow("stopped");
  expect(await waitWithin(async () => "in time", { timeout, lateCleanup })).toBe("in time");

  // Lets both slow tasks finish after their waits have failed. "in time" must be absent below,
  // because its result was delivered.
  await pause(40);
  expect(closed).toEqual(["a", "b"]);
});

test("combined signals fire with the first, and absent ones don't count", () => {
  const first = new AbortController();
  const second = new AbortController();
  const either = firstSignal(first.signal, undefined, second.signal);
  second.abort();
  expect([either?.aborted, first.signal.aborted]).toEqual([true, false]);
  // A single signal is handed back itself, not wrapped in a new one.
  expect(firstSignal(undefined, first.signal)).toBe(first.signal);
  expect(firstSignal(undefined)).toBeUndefined();
});

test("a running task is joined, and a failed one starts anew", async () => {
  let runs = 0;
  const task = joinRunning(() => {
    runs++;
    if (runs === 1) throw new Error("first");
    return pause(1, runs);
  });
  // Both calls share the first run. A second run of its own would have made `runs` 2 and
  // succeeded.
  await Promise.all([expect(task()).rejects.toThrow("first"), expect(task()).rejects.toThrow("first")]);
  expect(await Promise.all([task(), task()])).toEqual([2, 2]);
  // A finished result isn't kept: the next call runs the task again.
  expect(await task()).toBe(3);
});

test("a queue runs one task after the other, goes on after a failure and refuses above its limit", async () => {
  const queue = createSerialQueue({ mostTasks: 3, error: () => new Error("busy") });
  const steps: string[] = [];
  const step = (name: string) => async () => {
    steps.push(`${name} starts`);
    await pause(1);
    steps.push(`${name} ends`);
    if (name === "a") throw new Error("a failed");
    return name;
  };
  // All four are added at once. The running task counts towards the limit of three, so "d" is
  // refused and never appears in the steps.
  const results = Promise.allSettled(["a", "b", "c", "d"].map((name) => queue.run(step(name))));
  await queue.settled();
  expect(steps).toEqual(["a starts", "a ends", "b starts", "b ends", "c starts", "c ends"]);
  expect(
    (await results).map((result) => (result.status === "fulfilled" ? result.value : result.reason.message)),
  ).toEqual(["a failed", "b", "c", "busy"]);
  // After the others have ended there is room again, despite the failure and the refusal.
  expect(await queue.run(step("e"))).toBe("e");
});

test("a time limit holds although nothing but a joined signal knows of it", async () => {
  setFlagsFromString("--expose-gc");
  // The flag is set while the process is already running, so `gc` is fetched from a new context,
  // which has it.
  const collect: () => void = runInNewContext("gc");
  // Nothing here keeps the time limit's own signal, only the joined one.
  const signal = AbortSignal.any([new AbortController().signal, timeLimit(100)]);
  // Collects about ten times before the limit is reached. If the time limit got lost that way, the
  // wait below would never end.
  const collecting = setInterval(collect, 10);
  await new Promise((resolve) => signal.addEventListener("abort", resolve));
  clearInterval(collecting);
  expect(signal.reason).toMatchObject({ name: "TimeoutError" });
});
