/** A Chromium process and the windows that open in it. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Rectangle } from "../desktop";
import { type ChromiumProcess, folderSwitches, type RunChromium, startAgain } from "./chromium-process";
import { connectDevTools, type DevToolsSession } from "./devtools";
import { EMPTY_PAGE } from "./page-server";
import { moveWindow } from "./window-place";

export interface BrowserOptions {
  runChromium: RunChromium;
  executable: string;
  /** Chromium's own folder. */
  folder: string;
  storageFolder?: string | undefined;
  headless: boolean;
  /** The port of the server behind the pages' addresses. */
  serverPort: number;
  /** Where tests and developer tools can attach; 0 takes a free one. */
  debuggingPort?: number | undefined;
  /** A page that another one opened; it waits until it is resumed. */
  onPopUp(target: PageTarget): void;
  onEnd(): void;
}

/** A page that waits, before anything of it has run, until it is resumed. */
export interface PageTarget {
  id: string;
  openerId?: string;
  session: DevToolsSession;
}

export interface Browser {
  readonly session: DevToolsSession;
  /** Opens a window without tabs and address line. */
  openWindow(bounds: Rectangle, contextId?: string): Promise<PageTarget>;
  /** Where Playwright can attach. */
  endpoint(): Promise<string>;
  /** Ends Chromium in order; all that pages stored is written then. */
  close(): Promise<void>;
}

const SWITCHES = [
  // Nothing of this browser is meant to call out or to greet; only what the program's pages load counts.
  "--disable-background-networking",
  "--disable-breakpad",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-search-engine-choice-screen",
  "--disable-sync",
  "--metrics-recording-only",
  "--no-default-browser-check",
  "--no-first-run",
  "--no-pings",
  `--disable-features=${[
    ...["HttpsFirstBalancedModeAutoEnable", "HttpsUpgrades", "MediaRouter"],
    // A process for a page that may open some day; Electron's windows go without it, too.
    "SpareRendererForSitePerProcess",
    // Where there is no screen, a process for an address line that no window has.
    ...["WebUIOmniboxPopup", "WebUIOmniboxAimPopup"],
  ]}`,
  // On Windows the program draws without the graphics card.
  "--disable-gpu",
  "--use-gl=disabled",
  // What pages load comes from this computer.
  "--enable-features=NetworkServiceInProcess2",
  "--password-store=basic",
  // Music plays on in a window that nobody sees, and starts without a click.
  "--autoplay-policy=no-user-gesture-required",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  // The program decides on pop-ups and notices a page that hangs.
  "--disable-hang-monitor",
  "--disable-popup-blocking",
  // Stored values reach the disk within a second instead of a minute.
  "--enable-aggressive-domstorage-flushing",
  "--hide-crash-restore-bubble",
  // A Chromium that begins with a window ends with its last one, and people close messages before others open.
  "--no-startup-window",
  "--remote-debugging-pipe",
];

/** Where Chromium asks for updates and accounts in spite of its switches. No page needs these names. */
const UNREACHABLE = ["*.googleapis.com", "accounts.google.com", "clients*.google.com", "www.google.com"].map(
  (host) => `MAP ${host} ~NOTFOUND`,
);

/** Exit codes of a Chromium that found its folder in use: one with a display hands over and ends well. */
const FOLDER_IN_USE = [0, 21];
/** The Chromium of a program that just ended may still be writing. */
const FOLDER_WAIT_MS = 10_000;
const END_WAIT_MS = 5000;

export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  const { executable, folder, headless } = options;
  const { chromium, session } = await start(options, [
    ...SWITCHES,
    `--host-resolver-rules=${[`MAP *.localhost:80 127.0.0.1:${options.serverPort}`, ...UNREACHABLE]}`,
    ...(options.debuggingPort === undefined ? [] : [`--remote-debugging-port=${options.debuggingPort}`]),
  ]);
  const ended = chromium.ended.then(options.onEnd);

  /** Windows that were asked for, by the address that they start with. */
  const awaited = new Map<string, (target: PageTarget) => void>();
  let last = 0;

  session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    const { openerId, targetId: id, type, url } = targetInfo;
    const target = { id, openerId, session: session.child(sessionId) };
    // A shell without windows names no address yet; its pages come in the order in which they were asked for.
    const address = url || openerId ? url : ([...awaited.keys()][0] ?? "");
    const opened = awaited.get(address);
    awaited.delete(address);
    if (opened) opened(target);
    else if (type === "page") options.onPopUp(target);
    else target.session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
  });
  await session.send("Target.setAutoAttach", {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
  });
  await session.send("Target.setDiscoverTargets", { discover: true });

  async function open(place?: Rectangle, browserContextId?: string): Promise<PageTarget> {
    last += 1;
    // Chromium remembers a window's size by its first address, up to the fragment.
    const size = place ? `/${place.width}x${place.height}` : "";
    const url = `${EMPTY_PAGE}${size}#${last}`;
    const opened = new Promise<PageTarget>((resolve) => awaited.set(url, resolve));
    if (headless && place) {
      const { x: left, y: top, width, height } = place;
      const bounds = { left, top, width, height, newWindow: true };
      await session.send("Target.createTarget", { url, browserContextId, ...bounds });
    } else {
      // Only a second start opens a window without tabs.
      await startAgain({ executable, folder, switches: [...folderSwitches(options), `--app=${url}`] });
    }
    return opened;
  }

  /** Whoever starts Chromium needs a window: it comes while the program gets ready to ask for it. */
  let first = headless ? undefined : open();
  first?.catch(() => {});

  return {
    session,
    async openWindow(bounds, contextId) {
      const opened = first;
      first = undefined;
      const target = await (opened ?? open(bounds, contextId));
      const moved = moveWindow(session, target.id, bounds);
      // The program's own page needn't wait for that.
      if (opened) moved.catch(() => {});
      else await moved;
      return target;
    },
    async endpoint() {
      const [port] = (await readFile(join(folder, "DevToolsActivePort"), "utf8")).split("\n");
      return `http://127.0.0.1:${port}`;
    },
    async close() {
      session.send("Browser.close").catch(() => {});
      const late = setTimeout(chromium.kill, END_WAIT_MS);
      await ended;
      clearTimeout(late);
    },
  };
}

async function start(
  { runChromium, executable, folder, storageFolder, headless }: BrowserOptions,
  switches: string[],
): Promise<{ chromium: ChromiumProcess; session: DevToolsSession }> {
  for (const deadline = Date.now() + FOLDER_WAIT_MS; ; await wait(200)) {
    const chromium = runChromium({ executable, folder, storageFolder, headless, switches });
    const session = connectDevTools(chromium.commands, chromium.answers);
    const running = session.send("Browser.getVersion").then(
      () => "running" as const,
      () => chromium.ended,
    );
    const outcome = await Promise.race([running, chromium.ended]);
    if (outcome === "running") return { chromium, session };
    if (!FOLDER_IN_USE.includes(outcome ?? -1) || Date.now() > deadline) {
      throw new Error(`Chromium did not start (${outcome}). ${chromium.errors()}`);
    }
  }
}
