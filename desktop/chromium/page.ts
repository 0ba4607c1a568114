/** The page in a window: what it loads, what it may do, and its talk with the program. */
import { randomUUID } from "node:crypto";
import { EventEmitter, once } from "node:events";
import { readFileSync } from "node:fs";
import type { DesktopFrame, DesktopMessage, DesktopPage, DesktopWindow } from "../desktop";
import { toPageAddress, toProgramAddress } from "./addresses";
import type { PageTarget } from "./browser";
import type { DevToolsSession } from "./devtools";
import {
  MESSAGES_PATH,
  PART_LENGTH,
  type PageMessage,
  type PageMessages,
  type PageSettings,
} from "./page-messages";
import { handleRequests } from "./page-requests";
import { EMPTY_PAGE, TOKEN_COOKIE } from "./page-server";
import mainWorld from "./pages/main-world.js?raw" with { type: "text" };
import pageScript from "./pages/page-script.js?raw" with { type: "text" };
import { isPrevented } from "./preventable";
import { printToViewer, renderPdf } from "./printing";
import type { ChromiumSession } from "./session";

type OpenHandler = Parameters<DesktopPage["setWindowOpenHandler"]>[0];
type OpenDetails = Parameters<OpenHandler>[0];
type OpenAnswer = ReturnType<OpenHandler>;

interface PopUpRequest {
  details: OpenDetails;
  options: NonNullable<Extract<OpenAnswer, { action: "allow" }>["overrideBrowserWindowOptions"]>;
}

export interface PageOptions {
  session: ChromiumSession;
  pageMessages: PageMessages;
  /** Hands a message to the program and gives what it answered. */
  deliver(channel: string, event: Omit<DesktopMessage, "returnValue">, args: unknown[]): unknown;
  /** File of the program's own script that runs before the page's. */
  preload?: string;
  scripts: boolean;
  openFile(path: string): Promise<string>;
  close(): void;
  onLoad(): void;
  onFocus(focused: boolean): void;
  onTitle(title: string): void;
  /** The person closes the window; false holds it back. */
  onClose(): boolean;
}

export interface ChromiumPage extends DesktopPage {
  /** Takes over a waiting page and lets it run. */
  attach(target: PageTarget): Promise<void>;
  /** The page has gone, and another will come in its place. */
  detach(): void;
  load(address: string): Promise<void>;
  /** The pop-up that the program allowed and that now comes. */
  takeAllowedPopUp(): PopUpRequest | undefined;
  noteCreatedWindow(window: DesktopWindow, details: OpenDetails): void;
  tools(): Promise<DevToolsSession>;
  end(): void;
}

/** At once. A text of many megabytes comes in many messages, and all of them would pile up on their way. */
const MOST_SENT = 6;

/** Longer texts are fetched by the page, which is faster and holds nothing up. */
const LONG = 100_000;

/** The program's script and the desktop's own run apart from the page's scripts, as they do on Electron. */
const WORLD = "desktop";

export function createPage(options: PageOptions): ChromiumPage {
  const { session, pageMessages } = options;
  const events = new EventEmitter();
  const allowed: PopUpRequest[] = [];
  /** Names of the pop-ups that were allowed so far. */
  const allowedNames = new Set<string>();
  let openHandler: OpenHandler = () => ({ action: "deny" });
  let url = "";
  let ownLoad = "";
  let lastLoaded = "";
  let isDestroyed = false;
  /** The browser loads another document, or this one anew, on its own account. */
  let isLeaving = false;
  /** The desktop's world in the document that is there now. */
  let world = "";
  const key = pageMessages.register(take);

  /** Notices of the page's own life: "attached", "loaded" and, as its failure, "error". */
  const life = new EventEmitter().on("error", () => {});
  let tools: DevToolsSession | undefined;
  async function whenAttached(): Promise<DevToolsSession> {
    if (isDestroyed) throw new Error("The window is closed");
    if (!tools) await once(life, "attached");
    return tools as unknown as DevToolsSession;
  }

  async function evaluate(
    expression: string,
    where: { userGesture?: boolean; uniqueContextId?: string } = {},
  ): Promise<unknown> {
    const { result, exceptionDetails } = await (await whenAttached()).send("Runtime.evaluate", {
      expression,
      ...where,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  function take(message: PageMessage, address: string): unknown {
    url = toProgramAddress(address);
    switch (message.kind) {
      case "call":
      case "send":
        return options.deliver(message.channel, { sender: page, senderFrame: frame }, message.args);
      case "open":
        return askToOpen({ url: toProgramAddress(message.url), frameName: message.frameName });
      case "navigate":
        return isPrevented(events, "will-navigate", { url: message.url });
      case "key":
        return isPrevented(events, "before-input-event", {}, { type: "keyDown", ...message });
      case "focus":
        return options.onFocus(message.focused);
      case "title":
        return options.onTitle(message.title);
    }
  }

  /** The last messages, each until the page has heard it. */
  const sent: Promise<unknown>[] = [];
  function tell(call: () => Promise<unknown>): void {
    const former = sent.length < MOST_SENT ? undefined : sent.shift();
    // A page that has gone or isn't ready misses it.
    sent.push(
      Promise.resolve(former)
        .then(call)
        .catch(() => {}),
    );
  }

  function askToOpen(details: OpenDetails): string | null {
    const answer = openHandler(details);
    if (answer.action === "deny") return null;
    const popUp = { details, options: answer.overrideBrowserWindowOptions ?? {} };
    allowed.push(popUp);
    allowedNames.add(details.frameName);
    return popUpFeatures(popUp.options);
  }

  function listen(tools: DevToolsSession, mainFrameId: string): void {
    tools.on("Page.frameStartedNavigating", ({ frameId }) => {
      if (frameId === mainFrameId) isLeaving = true;
    });
    tools.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === mainFrameId) isLeaving = false;
    });
    tools.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== mainFrameId) return;
      isLeaving = false;
      url = toProgramAddress(frame.url);
    });
    tools.on("Page.lifecycleEvent", ({ frameId, loaderId, name }) => {
      if (name !== "load" || frameId !== mainFrameId) return;
      lastLoaded = loaderId;
      life.emit("loaded");
      if (/^(about:.*)?$/.test(url) || toPageAddress(url).startsWith(EMPTY_PAGE)) return;
      // Chromium asks before it closes a window only when the person has used the page.
      evaluate("0", { userGesture: true }).catch(() => {});
      options.onLoad();
    });
    tools.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name === WORLD && context.auxData?.frameId === mainFrameId) world = context.uniqueId;
    });
    tools.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      // The same question comes before a reload, which is no close.
      tools.send("Page.handleJavaScriptDialog", { accept: isLeaving || options.onClose() }).catch(() => {});
    });
    tools.on("Page.windowOpen", ({ url, windowName }) => {
      // Scripts asked before they opened anything; links come only here.
      if (!allowedNames.has(windowName)) openHandler({ url: toProgramAddress(url), frameName: windowName });
    });
    tools.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name === "desktopTell") pageMessages.receive(payload).catch(() => {});
    });
    tools.on("Inspector.targetCrashed", () => {
      events.emit("render-process-gone", {}, { reason: "crashed", exitCode: 1 });
    });
  }

  const frame: DesktopFrame = {
    get url() {
      return url;
    },
  };
  const page: ChromiumPage = {
    mainFrame: frame,
    on: events.on.bind(events) as DesktopPage["on"],
    getURL: () => url,
    isDestroyed: () => isDestroyed,
    close: options.close,
    executeJavaScript: (code) => evaluate(code),
    setWindowOpenHandler(handler) {
      openHandler = handler;
    },
    send(channel, ...args) {
      const values = args.map((value) =>
        typeof value === "string" && value.length > LONG ? { text: pageMessages.offer(value) } : { value },
      );
      const where = { uniqueContextId: world };
      tell(async () => {
        try {
          await evaluate(`desktopReceive(...${JSON.stringify([channel, values])})`, where);
        } finally {
          for (const { text } of values) if (text !== undefined) pageMessages.withdraw(text);
        }
      });
    },
    printToPDF: async (setup) => renderPdf(await whenAttached(), setup),
    print(setup, callback) {
      whenAttached()
        .then((tools) => printToViewer(tools, setup, options.openFile))
        .catch((error: Error) => error.message)
        .then((failure) => callback(failure === "", failure));
    },

    tools: whenAttached,
    async attach({ id, openerId, session: next }) {
      listen(next, id);
      const messages = toPageAddress(`app://klangfach${MESSAGES_PATH}`);
      const settings = {
        key,
        messages,
        crossing: `desktop-${randomUUID()}`,
        partLength: PART_LENGTH,
        emptyPage: EMPTY_PAGE,
      };
      // The document of a pop-up is there already.
      const runImmediately = openerId !== undefined;
      await Promise.all([
        next.send("Page.enable"),
        next.send("Page.setLifecycleEventsEnabled", { enabled: true }),
        next.send("Runtime.enable"),
        // Nobody reads them, and for the first error of a script all of it would be parsed once more.
        next.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 }),
        next.send("Runtime.addBinding", { name: "desktopTell", executionContextName: WORLD }),
        next.send("Page.addScriptToEvaluateOnNewDocument", {
          source: startScript(mainWorld, settings),
          runImmediately,
        }),
        next.send("Page.addScriptToEvaluateOnNewDocument", {
          source: startScript(pageScript, settings, options.preload),
          worldName: WORLD,
          runImmediately,
        }),
        next.send("Emulation.setScriptExecutionDisabled", { value: !options.scripts }),
        handleRequests({
          tools: next,
          mainFrameId: id,
          session,
          isOwnLoad: (address) => address === ownLoad || address.startsWith(EMPTY_PAGE),
          refusesNavigation: (url) => isPrevented(events, "will-navigate", { url }),
          answer: pageMessages.receive,
        }),
        next.send("Runtime.runIfWaitingForDebugger"),
      ]);
      tools = next;
      life.emit("attached");
    },
    detach() {
      tools = undefined;
    },
    async load(address) {
      const tools = await whenAttached();
      ownLoad = toPageAddress(address);
      await tools.send("Network.setCookie", {
        name: TOKEN_COOKIE,
        value: session.token,
        url: new URL(ownLoad).origin,
        httpOnly: true,
        sameSite: "Strict",
      });
      const { loaderId, errorText } = await tools.send("Page.navigate", { url: ownLoad });
      ownLoad = "";
      if (errorText) throw new Error(`${errorText} loading '${address}'`);
      while (lastLoaded !== loaderId) await once(life, "loaded");
    },
    takeAllowedPopUp: () => allowed.shift(),
    noteCreatedWindow(window, details) {
      if (!window.isDestroyed()) events.emit("did-create-window", window, details);
    },
    end() {
      isDestroyed = true;
      pageMessages.forget(key);
      life.emit("error", new Error("The window is closed"));
    },
  };
  return page;
}

function popUpFeatures({ x, y, width, height }: PopUpRequest["options"]): string {
  const features = Object.entries({ left: x, top: y, width, height }).filter(
    ([, value]) => value !== undefined,
  );
  return ["popup", ...features.map((feature) => feature.join("="))].join(",");
}

/** A script of the desktop, and in it the program's own for this window. */
function startScript(script: string, settings: PageSettings, preloadFile?: string): string {
  const preload = preloadFile
    ? `(require) => { const module = { exports: {} }; const { exports } = module;\n${readFileSync(preloadFile, "utf8")}\n}`
    : "undefined";
  return `((desktop, preload) => {\n${script}\n})(${JSON.stringify(settings)}, ${preload});`;
}
