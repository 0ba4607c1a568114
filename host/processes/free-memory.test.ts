import { getHeapSpaceStatistics, setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test, vi } from "vitest";
import { freeMemory } from "./free-memory";

const MEGABYTE = 1024 * 1024;

function megabytesOf(space: "new_space" | "old_space"): number {
  const { space_size = 0 } = getHeapSpaceStatistics().find(({ space_name }) => space_name === space) ?? {};
  return space_size / MEGABYTE;
}

test("what long work used is free soon after its end", async () => {
  // What earlier tests have left would be room for the work.
  setFlagsFromString("--expose-gc");
  runInNewContext("gc")();
  setFlagsFromString("--no-expose-gc");
  const before = megabytesOf("old_space");
  let rows: unknown[] = Array.from({ length: 1_000_000 }, (_, number) => ({ number: [number] }));
  const used = megabytesOf("old_space") - before;
  expect(rows).toHaveLength(1_000_000);
  expect(used).toBeGreaterThan(50);
  expect(megabytesOf("new_space")).toBeGreaterThan(8);
  rows = [];
  const roomAfterwards = (space: "new_space" | "old_space") => {
    freeMemory();
    return megabytesOf(space);
  };
  // A busy computer may give the room back only the second time.
  await expect.poll(() => roomAfterwards("old_space") - before, { interval: 1000 }).toBeLessThan(used / 2);
  // The engine keeps room for new objects as long as many came in the last seconds.
  await expect.poll(() => roomAfterwards("new_space"), { interval: 1000 }).toBeLessThan(4);
});

test("a computer without any memory left is no reason to fail", () => {
  vi.stubGlobal("ArrayBuffer", function noRoom() {
    throw new RangeError("Array buffer allocation failed");
  });
  try {
    expect(freeMemory).not.toThrow();
  } finally {
    vi.unstubAllGlobals();
  }
});
