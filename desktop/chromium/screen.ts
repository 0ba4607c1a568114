import { EventEmitter } from "node:events";
import type { DesktopScreen, Display, Rectangle } from "../desktop";

/** A display by what sets it apart; everything else follows. */
export type DisplayDescription = Pick<Display, "id" | "bounds"> & Partial<Display>;

export interface ChromiumScreen extends DesktopScreen {
  /** Puts these displays in place of the known ones and tells the listeners what that changed. */
  update(displays: readonly DisplayDescription[]): void;
}

/** What Chromium's `Emulation.getScreenInfos` tells of a screen. */
interface ScreenInfo {
  id: string;
  label: string;
  left: number;
  top: number;
  width: number;
  height: number;
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  devicePixelRatio: number;
  orientation: { angle: number };
  colorDepth: number;
  isInternal: boolean;
  isPrimary: boolean;
}

const DEFAULT_DISPLAY: DisplayDescription = { id: 1, bounds: { x: 0, y: 0, width: 1920, height: 1080 } };
const READ_INTERVAL_MS = 3000;

/** Knows one usual display until it is told better. The first display is the primary one. */
export function createScreen(): ChromiumScreen {
  const changes = new EventEmitter();
  let displays = [completeDisplay(DEFAULT_DISPLAY)];
  return {
    getAllDisplays: () => [...displays],
    getPrimaryDisplay: () => displays[0] as Display,
    getDisplayMatching: (rectangle) => matchingDisplay(displays, rectangle),
    on: (event, listener) => changes.on(event, listener),
    update(descriptions) {
      if (descriptions.length === 0) return;
      const before = new Map(displays.map((display) => [display.id, JSON.stringify(display)]));
      displays = descriptions.map(completeDisplay);
      const notices = new Set<string>();
      for (const display of displays) {
        const known = before.get(display.id);
        before.delete(display.id);
        if (known === undefined) notices.add("display-added");
        else if (known !== JSON.stringify(display)) notices.add("display-metrics-changed");
      }
      if (before.size > 0) notices.add("display-removed");
      for (const notice of notices) changes.emit(notice);
    },
  };
}

/**
 * Keeps the screen on what Chromium reports. Chromium gives no notice of its own, so it is asked every few
 * seconds. Gives the action that ends this.
 */
export async function followChromiumScreens(
  screen: ChromiumScreen,
  read: () => Promise<ScreenInfo[]>,
): Promise<() => void> {
  const refresh = async () => {
    const infos = await read();
    screen.update([...infos].sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary)).map(describeScreen));
  };
  await refresh();
  const timer = setInterval(() => refresh().catch(() => {}), READ_INTERVAL_MS);
  timer.unref();
  return () => clearInterval(timer);
}

function describeScreen(info: ScreenInfo): DisplayDescription {
  return {
    id: Number(info.id),
    label: info.label,
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    scaleFactor: info.devicePixelRatio,
    rotation: info.orientation.angle,
    colorDepth: info.colorDepth,
    internal: info.isInternal,
  };
}

function completeDisplay(description: DisplayDescription): Display {
  const { bounds } = description;
  const workArea = description.workArea ?? bounds;
  return {
    accelerometerSupport: "unknown",
    colorDepth: 24,
    colorSpace: "",
    depthPerComponent: 8,
    detected: true,
    displayFrequency: 60,
    internal: false,
    label: "",
    maximumCursorSize: { width: 0, height: 0 },
    monochrome: false,
    nativeOrigin: { x: bounds.x, y: bounds.y },
    rotation: 0,
    scaleFactor: 1,
    size: { width: bounds.width, height: bounds.height },
    touchSupport: "unknown",
    workArea,
    workAreaSize: { width: workArea.width, height: workArea.height },
    ...description,
  };
}

/** The display that shares the largest area with the rectangle; the nearest one when none does. */
function matchingDisplay(displays: readonly Display[], rectangle: Rectangle): Display {
  const ranked = displays.map((display) => ({
    display,
    shared: sharedArea(display.bounds, rectangle),
    distance: distance(display.bounds, rectangle),
  }));
  ranked.sort((a, b) => b.shared - a.shared || a.distance - b.distance);
  return (ranked[0] as { display: Display }).display;
}

function sharedArea(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return Math.max(0, width) * Math.max(0, height);
}

/** How far the rectangle's centre lies outside the display. */
function distance(display: Rectangle, rectangle: Rectangle): number {
  const x = rectangle.x + rectangle.width / 2;
  const y = rectangle.y + rectangle.height / 2;
  return Math.hypot(
    Math.max(display.x - x, 0, x - (display.x + display.width)),
    Math.max(display.y - y, 0, y - (display.y + display.height)),
  );
}
