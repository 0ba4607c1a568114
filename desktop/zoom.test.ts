import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { addZoom } from "./zoom";

function createPage(session: object) {
  let level = 0;
  return Object.assign(new EventEmitter(), {
    session,
    getZoomLevel: () => level,
    setZoomLevel(next: number) {
      level = next;
    },
  });
}

test("windows grow and shrink together with the keys and the wheel of a browser, and with no others", () => {
  const program = {};
  const page = createPage(program);
  const popUp = createPage(program);
  const paper = createPage({});
  const pages = [page, popUp, paper] as unknown as Parameters<typeof addZoom>[0][];
  for (const each of pages) addZoom(each, () => pages);
  const press = (key: string, held = {}) => {
    const preventDefault = vi.fn();
    const input = { type: "keyDown", key, control: true, alt: false, ...held };
    page.emit("before-input-event", { preventDefault }, input);
    return [popUp.getZoomLevel(), preventDefault.mock.calls.length];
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
  popUp.emit("zoom-changed", {}, "in");
  expect([page, popUp, paper].map((each) => each.getZoomLevel())).toEqual([0.5, 0.5, 0]);
});
