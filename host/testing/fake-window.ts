import { EventEmitter } from "node:events";
import type { DesktopWindowOptions, Rectangle } from "../../desktop/desktop";
import { type HostEvent, TEXT_CHANNEL } from "../../shared/bridge";

export type FakeWindow = ReturnType<typeof createFakeWindow>;

export function preventable<Fields>(fields?: Fields) {
  return {
    ...fields,
    defaultPrevented: false,
    preventDefault() {
      this.defaultPrevented = true;
    },
  };
}

function placeIn({ height, width, x, y }: DesktopWindowOptions): Partial<Rectangle> {
  const known = Object.entries({ x, y, width, height }).filter(([, side]) => side !== undefined);
  return Object.fromEntries(known);
}

/** A window that is nothing but its state and its notices. */
export function createFakeWindow(options: DesktopWindowOptions, load: (url: string) => Promise<void>) {
  const page = Object.assign(new EventEmitter(), {
    mainFrame: { url: "" },
    sent: [] as HostEvent[],
    openHandler: (_details: { url: string; frameName: string }): { action: string } => ({ action: "allow" }),
    getURL: () => page.mainFrame.url,
    isDestroyed: () => window.gone,
    send(channel: string, detail: unknown) {
      if (channel !== TEXT_CHANNEL) page.sent.push(typeof detail === "string" ? JSON.parse(detail) : detail);
      page.emit("sent", channel, detail);
    },
    setWindowOpenHandler(handler: typeof page.openHandler) {
      page.openHandler = handler;
    },
  });

  const window = Object.assign(new EventEmitter(), {
    options,
    webContents: page,
    gone: false,
    visible: options.show !== false,
    minimized: false,
    focused: false,
    fullScreen: false,
    maximized: false,
    bounds: { x: 0, y: 0, width: 800, height: 600, ...placeIn(options) },
    isDestroyed: () => window.gone,
    isVisible: () => window.visible && !window.minimized,
    isMinimized: () => window.minimized,
    isFocused: () => window.focused,
    isFullScreen: () => window.fullScreen,
    isMaximized: () => window.maximized,
    getBounds: () => window.bounds,
    getNormalBounds: () => window.bounds,
    getContentBounds: () => window.bounds,
    setBounds(bounds: Partial<Rectangle>) {
      window.bounds = { ...window.bounds, ...bounds };
      window.emit("move");
    },
    removeMenu: () => {},
    show: () => change({ visible: true, minimized: false }, "show"),
    hide: () => change({ visible: false }, "hide"),
    focus: () => change({ focused: true }, "focus"),
    minimize: () => change({ minimized: true }, "minimize"),
    // As Windows tells it: a window takes the form again that it had.
    restore() {
      const former = window.maximized ? "maximize" : window.fullScreen ? "enter-full-screen" : "restore";
      change({ minimized: false }, former);
    },
    setFullScreen: (fullScreen: boolean) =>
      change({ fullScreen }, fullScreen ? "enter-full-screen" : "leave-full-screen"),
    maximize: () => change({ maximized: true }, "maximize"),
    unmaximize: () => change({ maximized: false }, "unmaximize"),
    async loadURL(url: string) {
      page.mainFrame.url = url;
      await load(url);
      if (window.gone) throw new Error("The window went while its page loaded");
    },
    close() {
      const event = preventable();
      window.emit("close", event);
      if (!event.defaultPrevented) window.destroy();
    },
    destroy() {
      if (window.gone) return;
      window.gone = true;
      window.emit("closed");
    },
  });

  function change(
    state: Partial<Pick<FakeWindow, "visible" | "focused" | "minimized" | "maximized" | "fullScreen">>,
    notice: string,
  ) {
    Object.assign(window, state);
    window.emit(notice);
  }
  return window;
}
