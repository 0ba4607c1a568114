/*
 * Checks how `clampZoomView` limits scale and offset, including values that aren't numbers.
 */
import { expect, test } from "vitest";
import { clampZoomView, initialZoomView } from "./zoom-view";

test("A zoomed picture stays in its frame", () => {
  // At scale 2 the picture is 800 by 200 in a 300 by 300 frame: (800 - 300) / 2 leaves 250
  // sideways, nothing vertically.
  const clamp = (scale: number, x: number, y: number) => clampZoomView({ scale, x, y }, 400, 100, 300, 300);
  expect([
    clamp(2, 900, 50),
    clamp(2, -900, 0),
    clamp(7, 10, -200),
    clamp(Number.NaN, 60, Number.NaN),
  ]).toEqual([
    { scale: 2, x: 250, y: 0 },
    { scale: 2, x: -250, y: 0 },
    { scale: 5, x: 10, y: -100 },
    { scale: 1, x: 50, y: 0 },
  ]);
  expect(clampZoomView(initialZoomView, 100, 100, 300, 300)).toEqual(initialZoomView);
});
