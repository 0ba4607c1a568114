/**
 * Stands in for the module `electron`: the windows of the Chromium desktop behind Electron's own rules, so that
 * whole-program tests run the very bundle that people use. Who breaks a rule ends the program at once.
 */
import { existsSync } from "node:fs";
import { dirname, extname, isAbsolute, join, resolve } from "node:path";
import { Readable } from "node:stream";
import type { ReadableStream as NodeStream } from "node:stream/web";
import { pathToFileURL } from "node:url";
import { createChromiumDesktop } from "../chromium/desktop";
import { isPrevented } from "../chromium/preventable";
import type { TestCommand } from "../chromium/test-control";
import type {
  Desktop,
  DesktopMessage,
  DesktopScheme,
  DesktopSession,
  DesktopWindow,
  DesktopWindowOptions,
} from "../desktop";
import { accountStrings } from "./account-strings";
import { createMenu } from "./electron-menu";
import { copied, refuse } from "./electron-rules";
import {
  electronPage,
  electronWindow,
  hearInput,
  nativeWindow,
  pageNotices,
  shutdown,
} from "./electron-windows";
import { reachLinuxSide } from "./linux-side";

/** The program's own files lie in `resources/app` of its folder. */
const programDirectory = resolve(dirname(process.argv[1] ?? ""), "../..");
const { KLANGFACH_HEADLESS, KLANGFACH_LINUX_SIDE } = process.env;
const desktop = await createChromiumDesktop({
  programDirectory,
  headless: KLANGFACH_HEADLESS === "1",
  ...(KLANGFACH_LINUX_SIDE && { chromium: "chromium", ...(await reachLinuxSide(KLANGFACH_LINUX_SIDE)) }),
});

Object.defineProperty(process.versions, "chrome", { value: "150.0.7871.46" });

/** Nothing leaves a test: whoever is asked outside is played at an address of the test's, or can't be reached. */
const { fetch: reach } = globalThis;
globalThis.fetch = async (address, options) => {
  const { protocol, host, pathname, search } = new URL(String(address));
  if (protocol !== "https:") return reach(address, options);
  const { KLANGFACH_SERVICES } = process.env;
  if (!KLANGFACH_SERVICES) throw new TypeError("fetch failed");
  return reach(`${KLANGFACH_SERVICES}/${host}${pathname}${search}`, options);
};

let isReady = false;
// It comes once the program's first module has run to its end, with all that this waits for.
const ready = import(pathToFileURL(process.argv[1] ?? "").href).then(() => {
  isReady = true;
});
function early(what: string): void {
  if (isReady) refuse(`${what} comes before the app is ready`);
}
function late(what: string): void {
  if (!isReady) refuse(`${what} needs an app that is ready`);
}
/** Gives a part of the desktop that exists only once the app is ready. */
function lateParts<Part extends object>(name: string, part: Part): Part {
  return new Proxy(part, {
    get(target, key) {
      late(name);
      return Reflect.get(target, key);
    },
  });
}
/** Whether the running quit was let through by everybody who may hold it back. */
let isQuitting = false;
type QuitListener = (event: { preventDefault(): void }) => void;

export const app = {
  ...desktop.app,
  isPackaged: true,
  whenReady: () => ready,
  commandLine: { appendSwitch: (name: string) => early(`the switch ${name}`) },
  getPath: (name: Parameters<typeof desktop.app.getPath>[0] | "exe") =>
    name === "exe" ? join(programDirectory, "Klangfach.exe") : desktop.app.getPath(name),
  setPath(name: "userData" | "sessionData", path: string) {
    early("setPath");
    if (!isAbsolute(path) || !existsSync(path)) refuse(`${path} is no folder for ${name}`);
    desktop.app.setPath(name, path);
  },
  // Nobody could steer or end a program that its test didn't start.
  relaunch() {},
  disableHardwareAcceleration: () => early("disableHardwareAcceleration"),
  getLocale() {
    late("getLocale");
    return desktop.app.getLocale();
  },
  on(event: string, listener: QuitListener) {
    if (event === "web-contents-created") return pageNotices.on(event, listener as never);
    if (event !== "before-quit") return desktop.app.on(event as "will-quit", listener as () => void);
    return desktop.app.on(event, ({ preventDefault }) =>
      listener({
        preventDefault() {
          isQuitting = false;
          preventDefault();
        },
      }),
    );
  },
  quit() {
    isQuitting = true;
    desktop.app.quit();
  },
};

export const ipcMain = {
  on(channel: string, listener: (event: DesktopMessage, ...args: unknown[]) => void) {
    return desktop.messages.on(channel, (event, ...args) => {
      let isAnswered = false;
      const message = {
        sender: electronPage(event.sender),
        senderFrame: event.senderFrame,
        get returnValue() {
          return undefined;
        },
        set returnValue(value: unknown) {
          if (isAnswered) refuse(`${channel} was answered already`);
          isAnswered = true;
          [event.returnValue] = copied(channel, [value]);
        },
      };
      listener(message, ...copied(channel, args));
    });
  },
};

/** Handlers hear nothing of a page that leaves; the stream that they gave is destroyed instead. */
function handled(handler: (request: Request) => Response | Promise<Response>) {
  return async (request: Request): Promise<Response> => {
    const { headers, method, url } = request;
    const body = request.body ? await request.arrayBuffer() : undefined;
    const answer = await handler(new Request(url, { headers, method, body }));
    if (!answer.body) return answer;
    const stream = Readable.fromWeb(answer.body as NodeStream);
    stream.on("error", () => {});
    request.signal.addEventListener("abort", () => stream.destroy());
    const { status } = answer;
    return new Response(Readable.toWeb(stream) as ReadableStream, { status, headers: answer.headers });
  };
}

interface ElectronSession extends DesktopSession {
  readonly native: DesktopSession;
  /** Otherwise a session asks the internet for them. */
  dictionaries: string;
  setSpellCheckerDictionaryDownloadURL(address: string): void;
  setSpellCheckerEnabled(isEnabled: boolean): void;
}
const sessions = new Map<DesktopSession, ElectronSession>();

function sessionOf(native: DesktopSession): ElectronSession {
  const session: ElectronSession = sessions.get(native) ?? {
    ...native,
    native,
    dictionaries: "https://dictionaries.example",
    setSpellCheckerDictionaryDownloadURL(address) {
      session.dictionaries = address;
    },
    setSpellCheckerEnabled() {},
    protocol: { handle: (scheme, handler) => native.protocol.handle(scheme, handled(handler)) },
    flushStorageData: () => void native.flushStorageData(),
  };
  sessions.set(native, session);
  return session;
}

export const session = {
  fromPath(folder: string) {
    late("session.fromPath");
    if (!isAbsolute(folder)) refuse(`${folder} is no folder for a session`);
    return sessionOf(desktop.sessionAt(folder));
  },
  fromPartition(name: string) {
    late("session.fromPartition");
    return sessionOf(desktop.sessionInMemory(name));
  },
};

process.on("message", ({ type }: TestCommand) => {
  if (type !== "query-session-end" && type !== "session-end") return;
  isPrevented(shutdown, type);
  // Nothing that still waits is waited for.
  if (type === "session-end" && !isQuitting) process.exit();
});

/** `new` gives the object that this returns. */
export function BrowserWindow(options: DesktopWindowOptions): DesktopWindow {
  late("new BrowserWindow");
  const { session, ...preferences } = options.webPreferences ?? refuse("a window without a session");
  const { dictionaries, native } = session as ElectronSession;
  if (new URL(dictionaries).hostname !== "127.0.0.1")
    refuse("a session that loads dictionaries from outside");
  const parent = options.parent && nativeWindow(options.parent);
  const webPreferences = { ...preferences, session: native };
  return electronWindow(desktop.createWindow({ ...options, ...(parent && { parent }), webPreferences }));
}

/** After a dialog of Windows a page hears no key until it is focused again. */
function deafening<Options, Answer>(show: (parent: DesktopWindow, options: Options) => Promise<Answer>) {
  return async (parent: DesktopWindow, options: Options) => {
    late("a dialog");
    const answer = await show(nativeWindow(parent), options);
    if (!parent.isDestroyed()) await hearInput(parent.webContents, false).catch(() => {});
    return answer;
  };
}

const showMessageBoxOver = deafening((parent, options: Electron.MessageBoxOptions) => {
  if (options.buttons && !options.noLink) refuse("own buttons that aren't to be links need noLink");
  return desktop.dialog.showMessageBox(parent, options);
});

/** Windows adds the ending of the first type to a name that has none. Without a type the name stays as it was typed. */
function withEnding(path: string, [type]: readonly Electron.FileFilter[] = []): string {
  const ending = type?.extensions[0];
  return ending && ending !== "*" && extname(path) === "" ? `${path}.${ending}` : path;
}

export const dialog = {
  showErrorBox: desktop.dialog.showErrorBox,
  showMessageBox(...words: [DesktopWindow, Electron.MessageBoxOptions] | [Electron.MessageBoxOptions]) {
    if (words.length === 2) return showMessageBoxOver(...words);
    late("a dialog");
    return desktop.dialog.showMessageBox(undefined, words[0]);
  },
  showOpenDialog: deafening(desktop.dialog.showOpenDialog),
  showSaveDialog: deafening(async (parent, options: Electron.SaveDialogOptions) => {
    const { canceled, filePath } = await desktop.dialog.showSaveDialog(parent, options);
    return { canceled, filePath: filePath && withEnding(filePath, options.filters) };
  }),
};
export const { shell } = desktop;
export const Menu = { ...createMenu(desktop), setApplicationMenu: desktop.removeApplicationMenu };
export const powerSaveBlocker = desktop.power;
export const protocol = {
  registerSchemesAsPrivileged(schemes: DesktopScheme[]) {
    early("registerSchemesAsPrivileged");
    desktop.registerSchemes(schemes);
  },
};
const { KLANGFACH_ACCOUNT } = process.env;
export const safeStorage: Desktop["strings"] = lateParts(
  "safeStorage",
  KLANGFACH_ACCOUNT ? accountStrings(KLANGFACH_ACCOUNT) : desktop.strings,
);
export const screen: Desktop["screen"] = lateParts("screen", desktop.screen);
