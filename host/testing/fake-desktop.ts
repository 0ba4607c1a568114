/** A desktop that shows nothing: it notes what the host asks of it, and ends in the order of a real one. */
import { EventEmitter } from "node:events";
import { createScreen } from "../../desktop/chromium/screen";
import type { Desktop, DesktopSession, DesktopWindowOptions } from "../../desktop/desktop";
import { createFakeWindow, type FakeWindow, preventable } from "./fake-window";

export interface FakeDesktopOptions {
  locale?: string;
  /** Another instance of the program holds the lock. */
  otherInstance?: boolean;
  /** Folders of the user's that Windows can't find. */
  lostFolders?: readonly string[];
  /** Windows are never told that they are ready to be shown. */
  neverReady?: boolean;
  /** What loading a page takes. */
  load?: (url: string) => Promise<void>;
  /** What the host asks for is noted here, in its order. */
  log?: string[];
}

type RequestFilter = Parameters<DesktopSession["webRequest"]["onBeforeRequest"]>[0];

export type FakeDesktop = ReturnType<typeof createFakeDesktop>;

export function createFakeDesktop({
  locale = "de-DE",
  otherInstance = false,
  lostFolders = [],
  neverReady = false,
  load = async () => {},
  log = [],
}: FakeDesktopOptions = {}) {
  const note =
    (name: string) =>
    (...args: unknown[]) => {
      log.push([name, ...args.filter((value) => typeof value === "string")].join(" "));
    };

  const windows: FakeWindow[] = [];
  let ending = false;
  function createWindow(options: DesktopWindowOptions): FakeWindow {
    log.push("createWindow");
    const window = createFakeWindow(options, async (url) => {
      log.push(`load ${url}`);
      await load(url);
      // Drawn is it only after that.
      if (!neverReady) setImmediate(() => window.emit("ready-to-show"));
    });
    windows.push(window);
    window.on("closed", () => {
      windows.splice(windows.indexOf(window), 1);
      if (windows.length === 0 && !ending) app.emit("window-all-closed");
    });
    return window;
  }

  function quit(): void {
    const event = preventable();
    app.emit("before-quit", event);
    if (event.defaultPrevented || ending) return;
    ending = true;
    for (const window of [...windows]) window.close();
    ending = windows.length === 0;
    if (!ending) return;
    app.emit("will-quit");
    log.push("ended");
  }

  const app = Object.assign(new EventEmitter(), {
    isPackaged: true,
    getLocale: () => locale,
    getPath(name: string) {
      if (lostFolders.includes(name)) throw new Error(`Failed to get '${name}' path`);
      return `/home/user/${name}`;
    },
    setPath: note("setPath"),
    setName: note("setName"),
    setAppUserModelId: note("setAppUserModelId"),
    disableHardwareAcceleration: note("disableHardwareAcceleration"),
    requestSingleInstanceLock() {
      log.push("lock");
      return !otherInstance;
    },
    async whenReady() {
      log.push("whenReady");
    },
    relaunch: note("relaunch"),
    exit: note("exit"),
    quit,
  });

  const requestFilters: RequestFilter[] = [];
  const schemeHandlers = new Map<string, (request: Request) => Promise<Response>>();
  function session(name: string) {
    return {
      name,
      flushStorageData: note("flushStorageData"),
      protocol: {
        handle(scheme: string, handler: (request: Request) => Promise<Response>) {
          log.push(`handle ${scheme}`);
          schemeHandlers.set(scheme, handler);
        },
      },
      setPermissionRequestHandler: note("refusePermissions"),
      setPermissionCheckHandler: () => {},
      webRequest: {
        onBeforeRequest(filter: RequestFilter) {
          requestFilters.push(filter);
        },
      },
    };
  }

  /** Each box that was shown, as one text. */
  const boxes: string[] = [];
  const messages = new EventEmitter();
  const screen = createScreen();
  const desktop = {
    app,
    messages,
    screen,
    createWindow,
    dialog: {
      showErrorBox: (title: string, text: string) => void boxes.push(`${title}: ${text}`),
      async showMessageBox(_parent: unknown, { message }: { message: string }) {
        boxes.push(message);
        return { response: 0 };
      },
      showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
      showSaveDialog: async () => ({ canceled: true, filePath: "" }),
    },
    strings: {
      isAsyncEncryptionAvailable: async () => true,
      encryptStringAsync: async (text: string) => Buffer.from(`sealed ${text}`),
      decryptStringAsync: async (bytes: Buffer) => ({ result: bytes.toString().replace("sealed ", "") }),
    },
    shell: { openExternal: async (url: string) => note("openExternal")(url), trashItem: async () => {} },
    power: {},
    registerSchemes: (schemes: { scheme: string }[]) =>
      note("registerSchemes")(...schemes.map(({ scheme }) => scheme)),
    removeApplicationMenu: note("removeApplicationMenu"),
    addTextMenu() {},
    sessionAt: session,
    sessionInMemory: session,
    scriptCommand: (script: string) => ({ command: "run", args: [script], env: {} }),
  } as unknown as Desktop;

  return { desktop, app, messages, screen, windows, boxes, requestFilters, schemeHandlers, log };
}
