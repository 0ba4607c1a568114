/** A window that a person can use, with one page of the program in it. */
import { EventEmitter } from "node:events";
import type { DesktopWindow, DesktopWindowNotice, DesktopWindowOptions, Rectangle } from "../desktop";
import type { Browser, PageTarget } from "./browser";
import { watchForHangs } from "./hang-watch";
import { type ChromiumPage, createPage, type PageOptions } from "./page";
import { isPrevented } from "./preventable";
import type { ChromiumSession } from "./session";
import { createWindowPlace } from "./window-place";

export interface OpenedPage {
  browser: Browser;
  target: PageTarget;
}

/** What all windows share. */
export interface WindowSurroundings extends Pick<PageOptions, "deliver" | "openFile" | "pageMessages"> {
  /** In the middle of the parent or of the main display. */
  centre(size: { width: number; height: number }, parent?: DesktopWindow): Rectangle;
  openPage(session: ChromiumSession, bounds: Rectangle): Promise<OpenedPage>;
  /** Chromium tells of the displays only once it has a window. */
  learnDisplays(): Promise<void>;
}

interface WindowOptions {
  id: number;
  options: DesktopWindowOptions;
  surroundings: WindowSurroundings;
  /** The page that another one opened, where this window is a pop-up. */
  popUp?: OpenedPage;
  onClosed(): void;
}

export interface ChromiumWindow extends DesktopWindow {
  readonly webContents: ChromiumPage;
  readonly session: ChromiumSession;
  /** The page that Chromium shows in this window. */
  target(): PageTarget | undefined;
  /** Chromium closed the page. */
  noteEnd(): void;
}

const FRAME_SIZE = "[outerWidth - innerWidth, outerHeight - innerHeight]";
const DEFAULT_SIZE = { width: 800, height: 600 };

export function createWindow({ id, options, surroundings, popUp, onClosed }: WindowOptions): ChromiumWindow {
  const { x, y, webPreferences } = options;
  if (!webPreferences) throw new Error("A window needs a session");
  const session = webPreferences.session as ChromiumSession;
  const size = { width: options.width ?? DEFAULT_SIZE.width, height: options.height ?? DEFAULT_SIZE.height };
  const events = new EventEmitter();
  let title = options.title ?? "";
  let isVisible = options.show !== false;
  let isFocused = false;
  let isDestroyed = false;
  let mayClose = false;
  let wasReady = false;
  let opened: OpenedPage | undefined;
  /** What the desktop draws around the page. */
  let frame = { width: 0, height: 0 };
  let stopWatching = () => {};

  const place = createWindowPlace({
    bounds:
      x === undefined || y === undefined ? surroundings.centre(size, options.parent) : { x, y, ...size },
    minimum: { width: options.minWidth ?? 0, height: options.minHeight ?? 0 },
    notify(notice) {
      emit(notice);
      if (notice === "minimize") noteFocus(false);
    },
  });
  const page = createPage({
    ...surroundings,
    session,
    preload: webPreferences.preload,
    scripts: webPreferences.javascript !== false,
    close: destroy,
    onLoad() {
      page.executeJavaScript("document.title").then(noteTitle, () => {});
      if (wasReady) return;
      wasReady = true;
      emit("ready-to-show");
    },
    onFocus: noteFocus,
    onTitle: noteTitle,
    onClose() {
      mayClose = !isPrevented(events, "close");
      return mayClose;
    },
  });

  function emit(notice: DesktopWindowNotice): void {
    if (!isDestroyed) events.emit(notice);
  }

  function noteFocus(focused: boolean): void {
    if (focused === isFocused) return;
    isFocused = focused;
    emit(focused ? "focus" : "blur");
  }

  function noteTitle(next: string): void {
    if (next === title || isDestroyed) return;
    // A page without a title takes the window's.
    if (next === "" || isPrevented(events, "page-title-updated")) window.setTitle(title);
    else title = next;
  }

  async function open(): Promise<void> {
    opened = popUp ?? (await surroundings.openPage(session, place.getBounds()));
    if (isDestroyed) {
      closeTarget();
      return;
    }
    const [stopFollowing] = await Promise.all([follow(opened), page.attach(opened.target)]);
    // The page that opened it may have named it already.
    if (popUp && title) page.executeJavaScript(`document.title ||= ${JSON.stringify(title)}`).catch(() => {});
    const stopAsking = watchForHangs(async () => {
      const [width, height] = (await page.executeJavaScript(FRAME_SIZE)) as [number, number];
      frame = { width: Math.max(0, width), height: Math.max(0, height) };
    }, emit);
    stopWatching = () => {
      stopFollowing();
      stopAsking();
    };
  }

  async function follow({ browser, target }: OpenedPage): Promise<() => void> {
    await surroundings.learnDisplays();
    if (x === undefined || y === undefined) place.setBounds(surroundings.centre(size, options.parent));
    return place.follow(browser.session, target.id);
  }

  function closeTarget(): void {
    opened?.browser.session.send("Target.closeTarget", { targetId: opened.target.id }).catch(() => {});
  }

  function destroy(): void {
    if (isDestroyed) return;
    isDestroyed = true;
    stopWatching();
    page.end();
    closeTarget();
    events.emit("closed");
    onClosed();
  }

  /** A failure shows where the page is loaded; without that, a window that never came is a closed one. */
  const opening = open();
  opening.catch(destroy);

  const window: ChromiumWindow = {
    id,
    session,
    webContents: page,
    on: events.on.bind(events) as DesktopWindow["on"],
    once: events.once.bind(events) as DesktopWindow["once"],

    async loadURL(address) {
      await opening;
      await page.load(address);
    },
    close() {
      if (!isDestroyed && !isPrevented(events, "close")) destroy();
    },
    destroy,
    isDestroyed: () => isDestroyed,

    show() {
      if (!isVisible) {
        isVisible = true;
        place.leaveMode("minimized");
        emit("show");
      }
    },
    // Chromium hides no window; a minimised one is out of the way too.
    hide() {
      if (!isVisible) return;
      isVisible = false;
      place.setMode("minimized");
      emit("hide");
    },
    isVisible: () => isVisible,
    focus() {
      opening
        .then(() => opened?.browser.session.send("Target.activateTarget", { targetId: opened.target.id }))
        .then(() => noteFocus(true))
        .catch(() => {});
    },
    isFocused: () => isFocused,

    getBounds: place.getBounds,
    getContentBounds() {
      const { height, width, x, y } = place.getBounds();
      const side = Math.floor(frame.width / 2);
      // The title bar is what the frame has more of above than at the other sides.
      const top = Math.max(0, frame.height - side);
      return { x: x + side, y: y + top, width: width - frame.width, height: height - frame.height };
    },
    getNormalBounds: place.getNormalBounds,
    setBounds: place.setBounds,
    minimize: () => place.setMode("minimized"),
    isMinimized: () => place.isMode("minimized"),
    restore: () => place.leaveMode("minimized"),
    maximize: () => place.setMode("maximized"),
    isMaximized: () => place.isMode("maximized"),
    unmaximize: () => place.leaveMode("maximized"),
    setFullScreen: (full) => (full ? place.setMode("fullscreen") : place.leaveMode("fullscreen")),
    isFullScreen: () => place.isMode("fullscreen"),

    setTitle(next) {
      title = next;
      page.executeJavaScript(`document.title = ${JSON.stringify(next)}`).catch(() => {});
    },
    // Neither exists here: there is no menu, and the details are for the Windows taskbar.
    removeMenu() {},
    setAppDetails() {},

    target: () => opened?.target,
    noteEnd() {
      if (isDestroyed) return;
      // A page that crashed or runs no scripts can't be held, so the program's refusal brings it back.
      if (mayClose || popUp || !isPrevented(events, "close")) destroy();
      else reopen();
    },
  };

  function reopen(): void {
    stopWatching();
    page.detach();
    const address = page.getURL();
    open()
      .then(() => page.load(address))
      .catch(destroy);
  }
  return window;
}
