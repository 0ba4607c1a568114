/** The desktop on a plain Chromium: the program's windows are Chromium's, all else is done here. */
import { EventEmitter } from "node:events";
import { join } from "node:path";
import type { Desktop, DesktopMessages, DesktopWindow, Rectangle } from "../desktop";
import { createAppPaths } from "./app-paths";
import { createBrowsers } from "./browsers";
import { chromiumPath } from "./chromium-path.mjs";
import { type RunChromium, runChromium } from "./chromium-process";
import { createDialogs } from "./dialogs/dialogs";
import { rememberDisplays } from "./display-memory";
import { createDisplaySleepBlocker } from "./display-sleep";
import { systemLocale } from "./locale";
import { createPageMessages } from "./page-messages";
import { startPageServer } from "./page-server";
import { chromiumFolder } from "./profile-folder";
import { createProgramLife } from "./program-life";
import { relaunch } from "./relaunch";
import { createScreen, followChromiumScreens } from "./screen";
import { type ChromiumSession, createSession } from "./session";
import { createShell } from "./shell";
import { requestSingleInstance } from "./single-instance";
import { createStringProtection } from "./strings";
import { createTestControl } from "./test-control";
import { createToolWindows } from "./tool-windows";
import type { ChromiumWindow } from "./window";
import { createWindows } from "./windows";

interface ChromiumDesktopOptions {
  programDirectory: string;
  /** Opens no visible window. So it is, too, where there is no display. */
  headless?: boolean;
  /** The browser's path; otherwise it is looked for. */
  chromium?: string;
  /** Starts the browser somewhere else than on this system. */
  runChromium?: RunChromium;
}

export async function createChromiumDesktop(options: ChromiumDesktopOptions): Promise<Desktop> {
  const { programDirectory } = options;
  const executable = options.chromium || chromiumPath();
  if (!executable) throw new Error("Chromium was not found. KLANGFACH_CHROMIUM can name its path.");
  const toolsPort = process.env.KLANGFACH_TOOLS ? Number(process.env.KLANGFACH_TOOLS) : undefined;
  const headless = options.headless || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

  const shell = createShell();
  const screen = createScreen();
  const paths = createAppPaths({ executable: join(programDirectory, "klangfach"), name: "klangfach" });

  const sessions = new Map<string, ChromiumSession>();
  function sessionNamed(name: string, inMemory: boolean): ChromiumSession {
    const session = sessions.get(name) ?? createSession(inMemory);
    sessions.set(name, session);
    return session;
  }

  const messages = new EventEmitter();
  const pageMessages = createPageMessages();
  const server = await startPageServer((token) => {
    const session = [...sessions.values()].find((session) => session.token === token);
    return session && ((request) => pageMessages.answer(request) ?? session.answer(request));
  });

  const testControl = createTestControl({
    "close-window": () => mainWindow()?.close(),
    minimize: () => mainWindow()?.minimize(),
    move: ({ bounds, window }) => [...windows.all][window]?.setBounds(bounds),
    displays: ({ displays }) => screen.update(displays),
  });
  const browsers = createBrowsers({
    runChromium: options.runChromium ?? runChromium,
    executable,
    headless,
    programDirectory,
    serverPort: server.port,
    debuggingPort: testControl ? 0 : toolsPort,
    onPopUp: (popUp) => windows.enterPopUp(popUp),
    onPageEnd(targetId) {
      windows.withPage(targetId)?.noteEnd();
      toolWindows.noteEnd(targetId);
    },
    onLoss() {
      console.error("Chromium ended unexpectedly");
      life.stop();
    },
  });
  const windows = createWindows(
    {
      openPage: browsers.openPage,
      learnDisplays,
      pageMessages,
      openFile: shell.openPath,
      centre,
      deliver(channel, { sender, senderFrame }, args) {
        const event = { sender, senderFrame, returnValue: undefined };
        messages.emit(channel, event, ...args);
        return event.returnValue;
      },
    },
    () => life.noteClosedWindow(),
  );
  const mainWindow = (): ChromiumWindow | undefined => [...windows.all][0];
  const toolWindows = createToolWindows({
    browser: browsers.seen,
    centre,
    toolsOf: (window) => (window as ChromiumWindow).webContents.tools(),
  });
  const life = createProgramLife({
    windows: windows.all,
    async end() {
      await toolWindows.allRead();
      await browsers.close();
      server.close();
    },
  });

  /** Without a display, and in tests, the displays are what is said here. */
  const hasDisplays = !headless && !testControl;
  if (hasDisplays) rememberDisplays(screen, join(chromiumFolder(programDirectory, "seen"), "displays.json"));
  let learnt: Promise<unknown> | undefined;
  async function learnDisplays(): Promise<void> {
    if (!hasDisplays) return;
    learnt ??= followChromiumScreens(screen, async () => {
      const page = mainWindow()?.target()?.session;
      return (await page?.send("Emulation.getScreenInfos"))?.screenInfos ?? [];
    }).catch(() => {});
    await learnt;
  }

  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, life.stop);

  function centre(size: { width: number; height: number }, parent?: DesktopWindow): Rectangle {
    const area = parent?.getBounds() ?? screen.getPrimaryDisplay().workArea;
    return {
      x: Math.max(0, area.x + Math.floor((area.width - size.width) / 2)),
      y: Math.max(0, area.y + Math.floor((area.height - size.height) / 2)),
      width: size.width,
      height: size.height,
    };
  }

  return {
    // The computer's own browser, which only gets younger.
    engineVersion: undefined,
    app: {
      ...paths,
      ...life.app,
      relaunch,
      isPackaged: true,
      whenReady: async () => {},
      getLocale: () => systemLocale(),
      requestSingleInstanceLock: () => requestSingleInstance(paths.getPath("userData"), life.noteSecondStart),
      // Windows' own affairs, or settled when Chromium starts.
      setName() {},
      setAppUserModelId() {},
      disableHardwareAcceleration() {},
    },
    messages: messages as DesktopMessages,
    dialog: createDialogs({
      openTool: headless ? undefined : toolWindows.open,
      scripted: testControl?.scripted,
    }),
    strings: createStringProtection(),
    shell,
    power: createDisplaySleepBlocker(),
    screen,
    createWindow(options) {
      const window = windows.create(options);
      if (testControl && window === mainWindow()) {
        window.once("ready-to-show", async () => testControl.ready(await (await browsers.seen()).endpoint()));
      }
      return window;
    },
    // Pages see these schemes as ordinary addresses, which have all rights already.
    registerSchemes() {},
    removeApplicationMenu() {},
    // The browser has one.
    addTextMenu() {},
    sessionAt(folder) {
      if (!sessions.has(folder)) {
        browsers.storeIn(folder);
        // It starts while the program gets ready.
        browsers.seen().catch(() => {});
        // The first of them takes Node a while, for which its page would wait later.
        new Request("http://localhost");
      }
      return sessionNamed(folder, false);
    },
    sessionInMemory: (name) => sessionNamed(name, true),
    scriptCommand: (script) => ({ command: process.execPath, args: [script], env: {} }),
  };
}
