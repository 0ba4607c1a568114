import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createScreen, type DisplayDescription } from "../../desktop/chromium/screen";
import type { WindowMode, WindowRole } from "../../shared/bridge";
import { testFolder } from "../files/testing/test-folder";
import { createFakeWindow, preventable } from "../testing/fake-window";
import { createWindowLayout110 } from "./layout";
import type { FallbackPlace } from "./restored-place";

const left: DisplayDescription = {
  id: 12,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  scaleFactor: 1.25,
};
const right: DisplayDescription = { id: 7, bounds: { x: 1920, y: 0, width: 1280, height: 1024 } };
const above: DisplayDescription = {
  id: 3,
  bounds: { x: 0, y: -2160, width: 3840, height: 2160 },
  scaleFactor: 2,
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start(files: Record<string, unknown> = {}, displays = [left, right]) {
  const texts = Object.entries(files).map(([name, value]) => [name, JSON.stringify(value)]);
  const directory = testFolder(Object.fromEntries(texts));
  return { directory, ...open(directory, displays) };
}

function open(directory: string, displays = [left, right]) {
  const screen = createScreen();
  screen.update(displays);
  const onPositionChange = vi.fn();
  const layout = createWindowLayout110({ directory, screen, onPositionChange });

  /** Opens a window as the host does. */
  function show(
    role: WindowRole,
    fallback: FallbackPlace = { width: 600, height: 500, x: 100, y: 100 },
    mode?: WindowMode,
  ) {
    const placement = layout.restore(role, fallback, mode);
    const window = createFakeWindow(placement.options, async () => {});
    layout.attach(role, window as never, placement, fallback, mode);
    window.emit("ready-to-show");
    vi.advanceTimersByTime(500);
    return window;
  }
  return { screen, layout, onPositionChange, show };
}

const stored = (directory: string) =>
  JSON.parse(readFileSync(join(directory, "window-layout110.json"), "utf8"));

test("windows are confirmed one after the other, for each arrangement of displays", () => {
  const { directory, layout, onPositionChange, screen, show } = start();
  expect([layout.getMode(), layout.confirmedRoles(), layout.displayLayout()]).toEqual([
    "dj",
    [],
    "0:0:1920:1080:1.25:0|1920:0:1280:1024:1:0",
  ]);
  const main = show("main", { width: 1200, height: 850 });
  expect(main.bounds).toEqual({ x: 360, y: 115, width: 1200, height: 850 });
  const spectrum = show("spectrum");
  expect(layout.confirm("spectrum")).toBe(false);
  expect([layout.confirm("main"), layout.confirm("spectrum")]).toEqual([true, true]);
  expect(layout.confirm("radio")).toBe(false);
  expect(layout.preferred()).toEqual({ spectrum: true, library: false, queue: false });

  onPositionChange.mockClear();
  spectrum.setBounds({ x: 2000 });
  expect(onPositionChange).not.toHaveBeenCalled();
  vi.advanceTimersByTime(50);
  expect(onPositionChange).toHaveBeenCalledOnce();
  expect(layout.positionStatus()).toEqual({ main: "confirmed", spectrum: "pending" });
  spectrum.setBounds({ x: 100 });
  expect(layout.positionStatus()).toEqual({ main: "confirmed", spectrum: "confirmed" });
  main.minimize();
  expect(layout.positionStatus()).toEqual({ spectrum: "confirmed" });
  main.restore();

  // Other displays are another arrangement; the same ones under other names are not.
  screen.update([left]);
  expect(layout.confirmedRoles()).toEqual([]);
  screen.update([
    { ...left, id: 40 },
    { ...right, id: 41 },
  ]);
  expect(layout.confirmedRoles()).toEqual(["main", "spectrum"]);

  main.setBounds({ x: 20, y: 30 });
  main.close();
  const next = open(directory);
  expect(next.layout.restore("main", { width: 1200, height: 850 }).options).toEqual({
    x: 360,
    y: 115,
    width: 1200,
    height: 850,
  });
});

test("in the other mode places are noted by themselves, with the display that a maximised window fills", () => {
  const { directory, layout, show } = start({ "window-layout110.json": { mode: "r2" } });
  const main = show("main");
  main.setBounds({ x: 2000, y: 40 });
  vi.advanceTimersByTime(199);
  expect(stored(directory)).toEqual({ mode: "r2" });
  vi.advanceTimersByTime(1);
  const key = "r2|12:0:0:1920:1080:1.25:0|7:1920:0:1280:1024:1:0";
  expect(stored(directory).profiles[key].main).toMatchObject({ bounds: { x: 2000, y: 40 }, displayId: 7 });
  main.maximize();
  main.close();
  layout.setOpen("spectrum", true);
  layout.setOpen("queue", true);
  layout.setOpen("library", true, "dj");

  const next = open(directory);
  expect(next.layout.preferred()).toEqual({ spectrum: true, library: false });
  const again = next.show("main");
  expect(again).toMatchObject({ maximized: true, bounds: { x: 2000, y: 40, width: 600, height: 500 } });
  expect(readdirSync(directory)).toEqual(["window-layout110.json"]);
});

test("each mode has its own place of the main window", () => {
  const { layout, show } = start({ "window-layout110.json": { mode: "r2" } });
  const main = show("main");
  main.setBounds({ x: 300 });
  expect(layout.select("dj")).toBe("dj");
  expect(main.bounds.x).toBe(100);
  vi.advanceTimersByTime(500);
  main.setBounds({ x: 700 });
  expect(layout.confirm("main")).toBe(true);
  layout.select("r2");
  expect(main.bounds.x).toBe(300);
  layout.select("dj");
  expect(main.bounds.x).toBe(700);
});

test("windows of a display that is unplugged come over, and go back with it", () => {
  const { layout, screen, show } = start({ "window-layout110.json": { mode: "r2" } }, [left, right, above]);
  const main = show("main");
  const spectrum = show("spectrum", { x: 2100, y: 60, width: 900, height: 700 });
  spectrum.setBounds({ x: 2200 });
  vi.advanceTimersByTime(200);
  screen.update([left, above]);
  expect(spectrum.bounds).toEqual({ x: 2100, y: -700, width: 900, height: 700 });
  vi.advanceTimersByTime(500);
  main.minimize();
  screen.update([left, right, above]);
  expect(spectrum.bounds.x).toBe(2200);
  // A minimised window stays down until somebody wants it.
  expect(main.minimized).toBe(true);
  main.restore();
  expect(main.bounds.x).toBe(100);
  expect(layout.defaults("library", main.bounds)).toEqual({ x: 70, y: -2100, width: 920, height: 820 });
  expect(layout.defaults("queue", main.bounds)).toEqual({ x: 70, y: 60, width: 640, height: 780 });
});

test("a maximised window that rested on an unplugged display comes back on another one", () => {
  const { screen, show } = start({ "window-layout110.json": { mode: "r2" } });
  const main = show("main");
  main.setBounds({ x: 2000, y: 0 });
  main.maximize();
  vi.advanceTimersByTime(500);
  main.minimize();
  screen.update([left]);
  expect(main.bounds.x).toBe(2000);
  main.restore();
  expect(main.bounds.x).toBeLessThan(1920);
});

test.each([
  ["no JSON", "dj", "{"],
  ["a list", "dj", "[]"],
  ["too long", "dj", `{"mode":"r2","x":"${"x".repeat(1024 * 1024)}"}`],
  [
    "an unknown mode",
    "r2",
    '{"mode":"DJ","profiles":[],"confirmedPositions":{"0:0:1920:1080:1.25:0":{"main":{"bounds":{"x":1}}}}}',
  ],
])("a file that is %s starts in mode %s", (_, mode, text) => {
  const directory = testFolder({ "window-layout110.json": text });
  const { layout } = open(directory, [left]);
  expect([layout.getMode(), layout.confirmedRoles()]).toEqual([mode, []]);
});

test("a place that can't be written isn't confirmed", () => {
  const { directory, layout, show } = start();
  const main = show("main");
  layout.confirm("main");
  main.setBounds({ x: 400 });
  rmSync(directory, { recursive: true });
  writeFileSync(directory, "");
  expect(layout.confirm("main")).toBe(false);
  expect(layout.positionStatus()).toEqual({ main: "pending" });
  rmSync(directory);
});

test("a window that was shown without being told to be ready has a place, too", () => {
  const { layout } = start();
  const window = createFakeWindow({ show: false }, async () => {});
  const placement = { options: window.bounds, fullscreen: false, maximized: true };
  layout.attach("main", window as never, placement);
  expect(layout.confirm("main")).toBe(false);
  window.show();
  expect([window.maximized, layout.confirm("main")]).toEqual([true, true]);
});

test("F11 switches full screen, and Escape leaves it but reaches the page otherwise", () => {
  const { show } = start();
  const window = show("queue");
  const press = (key: string) => {
    const event = preventable();
    window.webContents.emit("before-input-event", event, { type: "keyDown", key, isAutoRepeat: false });
    return [event.defaultPrevented, window.fullScreen];
  };
  expect(["Escape", "F11", "Escape", "Escape", "a"].map(press)).toEqual([
    [false, false],
    [true, true],
    [true, false],
    [false, false],
    [false, false],
  ]);
});
