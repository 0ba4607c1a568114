import { afterEach, expect, test, vi } from "vitest";
import { rampCrossfade1980 } from "./fade";

afterEach(() => {
  vi.useRealTimers();
});

test("a fade goes in small steps", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "performance"] });
  const shares: number[] = [];
  const fade = rampCrossfade1980(0.1, new AbortController().signal, (share) => shares.push(share));
  await vi.advanceTimersByTimeAsync(100);
  await fade;
  expect(shares).toEqual([0, 0.25, 0.5, 0.75, 1]);
});
