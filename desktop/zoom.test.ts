import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { addZoom } from "./zoom";

test("a page grows and shrinks with the keys and the wheel of a browser, and with no others", () => {
  let level = 0;
  const page = Object.assign(new EventEmitter(), {
    getZoomLevel: () => level,
    setZoomLevel(next: number) {
      level = next;
    },
  });
  addZoom(page as unknown as Parameters<typeof addZoom>[0]);
  const press = (key: string, held = {}) => {
    const preventDefault = vi.fn();
    const input = { type: "keyDown", key, control: true, alt: false, ...held };
    page.emit("before-input-event", { preventDefault }, input);
    return [level, preventDefault.mock.calls.length];
  };
  expect([press("+"), press("="), press("-"), press("-"), press("-")]).toEqual([
    [0.5, 1],
    [1, 1],
    [0.5, 1],
    [0, 1],
    [-0.5, 1],
  ]);
  expect(press("+", { control: false })).toEqual([-0.5, 0]);
  expect(press("0", { alt: true })).toEqual([-0.5, 0]);
  expect(press("+", { type: "keyUp" })).toEqual([-0.5, 0]);
  expect(press("c")).toEqual([-0.5, 0]);
  expect(press("0")).toEqual([0, 1]);
  page.emit("zoom-changed", {}, "in");
  expect(level).toBe(0.5);
});
