/**
 * Where a window stands and how large it is shown. Chromium tells nobody when that changes, so it is asked
 * several times a second.
 */
import type { DesktopWindowNotice, Rectangle } from "../desktop";
import type { DevToolsSession } from "./devtools";

type Mode = "normal" | "minimized" | "maximized" | "fullscreen";

const READ_INTERVAL_MS = 250;

const NOTICES: Record<Mode, { enter?: DesktopWindowNotice; leave?: DesktopWindowNotice }> = {
  normal: {},
  minimized: { enter: "minimize", leave: "restore" },
  maximized: { enter: "maximize", leave: "unmaximize" },
  fullscreen: { enter: "enter-full-screen", leave: "leave-full-screen" },
};

/** Gives the number that Chromium has for the window of a page. */
export async function moveWindow(
  browser: DevToolsSession,
  targetId: string,
  { x: left, y: top, width, height }: Rectangle,
): Promise<number> {
  const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId });
  await browser.send("Browser.setWindowBounds", { windowId, bounds: { left, top, width, height } });
  return windowId;
}

interface WindowPlaceOptions {
  bounds: Rectangle;
  minimum: { width: number; height: number };
  notify(notice: DesktopWindowNotice): void;
}

export function createWindowPlace({ bounds, minimum, notify }: WindowPlaceOptions) {
  let current = { bounds, mode: "normal" as Mode };
  let normalBounds = bounds;
  /** The mode that a minimised or full-screen window returns to. */
  let former: Mode = "normal";
  let move: ((change: Partial<typeof current>) => Promise<void>) | undefined;
  let changes = Promise.resolve();
  let running = 0;

  function note(next: typeof current): void {
    const before = current;
    current = next;
    if (next.mode === "normal") normalBounds = next.bounds;
    if (next.mode !== before.mode) {
      if (before.mode === "normal" || before.mode === "maximized") former = before.mode;
      const { leave } = NOTICES[before.mode];
      const { enter } = NOTICES[next.mode];
      if (leave) notify(leave);
      if (enter) notify(enter);
    }
    if (next.mode === "minimized") return;
    if (next.bounds.x !== before.bounds.x || next.bounds.y !== before.bounds.y) notify("move");
    if (next.bounds.width !== before.bounds.width || next.bounds.height !== before.bounds.height) {
      notify("resize");
    }
  }

  /** The change counts at once, as with a real shell; what the desktop made of it shows at the next reading. */
  function change(next: Partial<typeof current>): void {
    const from = current.mode;
    note({ ...current, ...next });
    if (!move) return;
    const apply = move;
    running += 1;
    changes = changes
      // Chromium changes bounds and mode only from the normal mode.
      .then(() => (from === "normal" ? undefined : apply({ mode: "normal" })))
      .then(() => apply(next))
      .catch(() => {})
      .finally(() => {
        running -= 1;
      });
  }

  const setMode = (mode: Mode) => {
    if (current.mode !== mode) change({ mode });
  };

  return {
    /** Moves the opened window to its place and follows it from then on. Gives the action that ends this. */
    async follow(browser: DevToolsSession, targetId: string): Promise<() => void> {
      const windowId = await moveWindow(browser, targetId, current.bounds);
      move = async ({ bounds, mode }) => {
        const place = bounds && { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height };
        await browser.send("Browser.setWindowBounds", { windowId, bounds: place ?? { windowState: mode } });
      };
      if (current.mode !== "normal") await move({ mode: current.mode });

      const timer = setInterval(async () => {
        if (running > 0) return;
        const before = current;
        const { bounds } = await browser
          .send("Browser.getWindowBounds", { windowId })
          .catch(() => ({ bounds: undefined }));
        if (!bounds || running > 0 || current !== before) return;
        const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: mode = "normal" } = bounds;
        note({ bounds: { x, y, width, height }, mode });
        if (mode === "normal" && (width < minimum.width || height < minimum.height)) {
          const larger = { width: Math.max(width, minimum.width), height: Math.max(height, minimum.height) };
          change({ bounds: { x, y, ...larger }, mode });
        }
      }, READ_INTERVAL_MS);
      timer.unref();
      return () => clearInterval(timer);
    },

    getBounds: () => ({ ...current.bounds }),
    getNormalBounds: () => ({ ...normalBounds }),
    isMode: (mode: Mode) => current.mode === mode,
    setBounds: (next: Partial<Rectangle>) =>
      change({ bounds: { ...current.bounds, ...next }, mode: "normal" }),
    setMode,
    /** Ends the given mode, if the window is in it. */
    leaveMode(mode: Mode) {
      if (current.mode === mode) setMode(mode === "maximized" ? "normal" : former);
    },
  };
}
