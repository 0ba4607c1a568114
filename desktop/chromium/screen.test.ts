/*
 * Checks the screen with two displays side by side that meet at x = 0: which one a rectangle
 * belongs to, and which notices follow from a new arrangement.
 */
import { expect, test } from "vitest";
import { createScreen } from "./screen";

const left = { id: 7, bounds: { x: -1280, y: 0, width: 1280, height: 1024 } };
const right = { id: 12, bounds: { x: 0, y: 0, width: 1920, height: 1080 } };

test("finds a rectangle's display, also for one outside them all", () => {
  const screen = createScreen();
  screen.update([right, left]);
  // The first rectangle has 400 of its 900 pixels of width on the left and 500 on the right, so 12
  // wins; the second has 600 and 300, so 7 does. The last two touch neither display and get the
  // nearer one.
  const matches = [
    { x: -400, y: 100, width: 900, height: 500 },
    { x: -600, y: 100, width: 900, height: 500 },
    { x: -9000, y: 100, width: 900, height: 500 },
    { x: 500, y: 4000, width: 900, height: 500 },
  ].map((rectangle) => screen.getDisplayMatching(rectangle).id);
  expect(matches).toEqual([12, 7, 7, 12]);
  expect(screen.getPrimaryDisplay().id).toBe(12);
});

test("tells what a new arrangement changed, and nothing when it stayed", () => {
  const screen = createScreen();
  screen.update([right]);
  const notices: string[] = [];
  for (const notice of ["display-added", "display-removed", "display-metrics-changed"] as const) {
    // The count shows that listeners already find the new list when a notice comes.
    screen.on(notice, () => notices.push(`${notice} ${screen.getAllDisplays().length}`));
  }
  screen.update([right]);
  expect(notices).toEqual([]);
  screen.update([right, left]);
  screen.update([{ ...right, workArea: { x: 0, y: 0, width: 1920, height: 1040 } }]);
  expect(notices).toEqual(["display-added 2", "display-metrics-changed 1", "display-removed 1"]);
});
