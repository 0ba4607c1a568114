/**
 * All that the program asks of a desktop, in one list. The member types come from Electron's own types, so
 * that the compiler proves that the real thing fits; `desktop/chromium` does the same on a plain Chromium.
 * Host code takes a `Desktop` and never imports a shell itself.
 */
import type {
  App,
  BrowserWindow,
  BrowserWindowConstructorOptions,
  Dialog,
  Display,
  IpcMainEvent,
  Rectangle,
  SafeStorage,
  Shell,
  WebContents,
  WebFrameMain,
} from "electron";

export type { Display, Rectangle };

type Preventable = { preventDefault(): void };

export interface DesktopApp
  extends Pick<
    App,
    | "disableHardwareAcceleration"
    | "exit"
    | "getLocale"
    | "getPath"
    | "quit"
    | "relaunch"
    | "requestSingleInstanceLock"
    | "setAppUserModelId"
    | "setName"
    | "setPath"
    | "whenReady"
  > {
  readonly isPackaged: boolean;
  on(event: "second-instance" | "window-all-closed" | "will-quit", listener: () => void): unknown;
  on(event: "before-quit", listener: (event: Preventable) => void): unknown;
  on(
    event: "child-process-gone",
    listener: (event: unknown, details: { type: string; reason: string; exitCode: number }) => void,
  ): unknown;
}

/** The frame that sent a message: only what the sender test looks at. */
export type DesktopFrame = Pick<WebFrameMain, "url">;

/** A page on A4; margins in inches. */
export interface PdfSetup
  extends Pick<
    Electron.PrintToPDFOptions,
    "landscape" | "margins" | "preferCSSPageSize" | "printBackground"
  > {
  pageSize: "A4";
}

/** The same for paper. Margins are the document's own: Electron loses those that it is given here. */
export interface PrintSetup extends Pick<Electron.WebContentsPrintOptions, "landscape" | "printBackground"> {
  pageSize: "A4";
  silent: false;
}

export interface DesktopPage
  extends Pick<WebContents, "close" | "executeJavaScript" | "getURL" | "isDestroyed" | "send"> {
  readonly mainFrame: DesktopFrame;
  print(setup: PrintSetup, callback: (success: boolean, failureReason: string) => void): void;
  printToPDF(setup: PdfSetup): Promise<Buffer>;
  setWindowOpenHandler(
    handler: (details: {
      url: string;
      frameName: string;
    }) =>
      | { action: "deny" }
      | { action: "allow"; overrideBrowserWindowOptions?: BrowserWindowConstructorOptions },
  ): void;
  on(
    event: "did-create-window",
    listener: (window: DesktopWindow, details: { url: string; frameName: string }) => void,
  ): unknown;
  on(event: "will-navigate", listener: (details: Preventable & { url: string }) => void): unknown;
  on(event: "will-attach-webview", listener: (event: Preventable) => void): unknown;
  on(
    event: "render-process-gone",
    listener: (event: unknown, details: { reason: string; exitCode: number }) => void,
  ): unknown;
  /** Escape and the function keys, before the page sees them. */
  on(
    event: "before-input-event",
    listener: (event: Preventable, input: { type: string; key: string; isAutoRepeat: boolean }) => void,
  ): unknown;
}

export interface DesktopWindow
  extends Pick<
    BrowserWindow,
    | "close"
    | "destroy"
    | "focus"
    | "getBounds"
    | "getContentBounds"
    | "getNormalBounds"
    | "hide"
    | "isDestroyed"
    | "isFocused"
    | "isFullScreen"
    | "isMaximized"
    | "isMinimized"
    | "isVisible"
    | "loadURL"
    | "maximize"
    | "minimize"
    | "removeMenu"
    | "restore"
    | "setAppDetails"
    | "setBounds"
    | "setFullScreen"
    | "setTitle"
    | "show"
    | "unmaximize"
  > {
  readonly id: number;
  readonly webContents: DesktopPage;
  on(event: "close" | "page-title-updated", listener: (event: Preventable) => void): unknown;
  on(event: DesktopWindowNotice, listener: () => void): unknown;
  once(event: DesktopWindowNotice, listener: () => void): unknown;
}

export type DesktopWindowNotice =
  | "blur"
  | "closed"
  | "enter-full-screen"
  | "focus"
  | "hide"
  | "leave-full-screen"
  | "maximize"
  | "minimize"
  | "move"
  | "ready-to-show"
  | "resize"
  | "responsive"
  | "restore"
  /** Windows is about to shut down or to log the person off, unless another program stops it. */
  | "query-session-end"
  /** Now it does, and ends the program in a moment. */
  | "session-end"
  | "show"
  | "unmaximize"
  | "unresponsive";

/** How a minimised window tells that it is back: it takes the form again that it had before. */
export const RETURN_NOTICES = ["restore", "maximize", "enter-full-screen"] as const;

/** A message from a page. A blocking call waits until `returnValue` is set. */
export interface DesktopMessage extends Pick<IpcMainEvent, "returnValue"> {
  readonly sender: DesktopPage;
  readonly senderFrame: DesktopFrame | null;
}

export interface DesktopMessages {
  on(channel: string, listener: (event: DesktopMessage, ...args: unknown[]) => void): unknown;
}

/** A page's storage and network context: on a folder of its own, or in memory. */
export interface DesktopSession {
  flushStorageData(): void | Promise<void>;
  /** Answers every request of one private scheme in this session. */
  readonly protocol: {
    handle(scheme: string, handler: (request: Request) => Response | Promise<Response>): void;
  };
  /** The program grants no permission, ever. */
  setPermissionRequestHandler(
    handler: (page: unknown, permission: string, callback: (granted: false) => void) => void,
  ): void;
  setPermissionCheckHandler(handler: () => false): void;
  readonly webRequest: {
    onBeforeRequest(
      listener: (details: { url: string }, callback: (response: { cancel?: boolean }) => void) => void,
    ): void;
  };
}

export interface DesktopScreen {
  getAllDisplays(): Display[];
  getDisplayMatching(rectangle: Rectangle): Display;
  getPrimaryDisplay(): Display;
  on(event: "display-added" | "display-removed" | "display-metrics-changed", listener: () => void): unknown;
}

export interface DesktopDialog {
  showErrorBox: Dialog["showErrorBox"];
  /** Without a parent where the program has no window yet. */
  showMessageBox(
    parent: DesktopWindow | undefined,
    options: Electron.MessageBoxOptions,
  ): Promise<Pick<Electron.MessageBoxReturnValue, "response">>;
  showOpenDialog(
    parent: DesktopWindow,
    options: Electron.OpenDialogOptions,
  ): Promise<Pick<Electron.OpenDialogReturnValue, "canceled" | "filePaths">>;
  showSaveDialog(
    parent: DesktopWindow,
    options: Electron.SaveDialogOptions,
  ): Promise<Pick<Electron.SaveDialogReturnValue, "canceled" | "filePath">>;
}

/** What the menu of a text says, in the language of the moment. */
export type TextMenuWords = Readonly<Record<"cut" | "copy" | "paste", string>>;

/** One private scheme and its rights, registered before the platform is ready. */
export type DesktopScheme = Electron.CustomScheme;

/** Window options: the session is one of this desktop's own. */
export interface DesktopWindowOptions
  extends Omit<BrowserWindowConstructorOptions, "parent" | "webPreferences"> {
  parent?: DesktopWindow;
  webPreferences?: Omit<NonNullable<BrowserWindowConstructorOptions["webPreferences"]>, "session"> & {
    session: DesktopSession;
  };
}

export interface Desktop {
  /** The version of the browser engine that opens the pages' storage, where a program may bring an older one. */
  readonly engineVersion: string | undefined;
  readonly app: DesktopApp;
  readonly messages: DesktopMessages;
  readonly dialog: DesktopDialog;
  readonly strings: Pick<
    SafeStorage,
    "decryptStringAsync" | "encryptStringAsync" | "isAsyncEncryptionAvailable"
  >;
  readonly shell: Pick<
    Shell,
    "openExternal" | "openPath" | "readShortcutLink" | "trashItem" | "writeShortcutLink"
  >;
  /** The program that people start, on a system where an update can replace it. */
  readonly executable?: string;
  readonly power: Pick<Electron.PowerSaveBlocker, "isStarted" | "start" | "stop">;
  /** The displays; only to be asked once the platform is ready. */
  readonly screen: DesktopScreen;
  createWindow(options: DesktopWindowOptions): DesktopWindow;
  registerSchemes(schemes: DesktopScheme[]): void;
  removeApplicationMenu(): void;
  /** Lets a right click on a text offer what it does in every browser. */
  addTextMenu(words: () => TextMenuWords): void;
  /** The session whose storage lies in this folder. */
  sessionAt(folder: string): DesktopSession;
  /** A session in memory; the same name gives the same session. */
  sessionInMemory(name: string): DesktopSession;
  /**
   * The command that runs a script of this program in a process of its own instead of opening the program
   * again: what to spawn, the arguments that come before the script's own, and what to add to the environment.
   */
  scriptCommand(script: string): { command: string; args: string[]; env: Record<string, string> };
}
