/** Windows and pages as the program holds them on Electron, made of those of the Chromium desktop. */
import { EventEmitter } from "node:events";
import type { ChromiumPage } from "../chromium/page";
import type { DesktopPage, DesktopWindow } from "../desktop";
import { hearRightClicks } from "./electron-menu";
import { copied } from "./electron-rules";

/** What Windows tells every window when it shuts down. */
export const shutdown = new EventEmitter();
const isShutdown = (event: string) => event.endsWith("session-end");

/** Until a page that has loaded is drawn: so long that a test fails which takes the page for the window. */
const DRAWING_MS = 500;

const windows = new Map<DesktopWindow, DesktopWindow>();
const pages = new Map<DesktopPage, DesktopPage>();

/** Nothing is left of one that is destroyed: whatever else is asked of it throws. */
function mortal<Thing extends { isDestroyed(): boolean }>(thing: Thing, own: object): Thing {
  return new Proxy(thing, {
    get(_, key) {
      if (thing.isDestroyed() && key !== "id" && key !== "isDestroyed") {
        throw new TypeError(`Object has been destroyed (${String(key)})`);
      }
      return Reflect.get(key in own ? own : thing, key);
    },
  });
}

/** Tells of each page before anybody else has it. */
export const pageNotices = new EventEmitter<{ "web-contents-created": [event: object, page: DesktopPage] }>();

export function electronPage(native: DesktopPage): DesktopPage {
  const known = pages.get(native);
  if (known) return known;
  const on = (event: string, listener: (first: never, details: never) => void) => {
    if (event === "context-menu") {
      hearRightClicks(native as ChromiumPage, listener as () => void).catch(() => {});
      return;
    }
    native.on(event as "did-create-window", (first, details) => {
      listener((event === "did-create-window" ? electronWindow(first) : first) as never, details as never);
    });
  };
  const send: DesktopPage["send"] = (channel, ...args) => native.send(channel, ...copied(channel, args));
  const focus = () => void hearInput(native, true).catch(() => {});
  const page = mortal(native, { focus, on, send });
  pages.set(native, page);
  pageNotices.emit("web-contents-created", {}, page);
  return page;
}

export function electronWindow(native: DesktopWindow): DesktopWindow {
  const page = electronPage(native.webContents);
  /** Windows tells only what a window becomes: maximised again, for one, and not that it is no longer minimised. */
  const isTold = (event: string) => {
    if (event === "restore") return !native.isMaximized() && !native.isFullScreen();
    return !/^(unmaximize|leave-full-screen)$/.test(event) || !native.isMinimized();
  };
  const isVisible = () => native.isVisible() && !native.isMinimized();
  const listen = (way: "on" | "once") => (event: "closed", listener: () => void) => {
    if (isShutdown(event)) return shutdown[way](event, listener);
    if (event === ("ready-to-show" as string)) {
      // One that shows already isn't told.
      const tell = () => !native.isDestroyed() && !isVisible() && listener();
      return native[way](event, () => setTimeout(tell, DRAWING_MS));
    }
    return native[way](event, (...details: []) => {
      if (native.isDestroyed() || isTold(event)) listener(...details);
    });
  };
  const window =
    windows.get(native) ??
    mortal(native, { webContents: page, isVisible, on: listen("on"), once: listen("once") });
  windows.set(native, window);
  return window;
}

/** The window of the desktop behind one that the program holds. */
export function nativeWindow(window: DesktopWindow): DesktopWindow {
  for (const [native, known] of windows) if (known === window) return native;
  return window;
}

/** Whether a page hears keys and clicks. */
export async function hearInput(page: DesktopPage, hears: boolean): Promise<void> {
  const tools = await (page as ChromiumPage).tools();
  await tools.send("Input.setIgnoreInputEvents", { ignore: !hears });
}
