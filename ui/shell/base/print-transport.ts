/** Hands a prepared document to whoever prints it: the host, or the browser where the page runs without one. */
import type { PrintOrientation } from "../../../shared/bridge";
import { ABORTED, CodedError } from "../../../shared/errors";
import { joinText, type LongText, lengthOf, textParts } from "../../../shared/long-text";
import { handOver } from "./bridge";
import type { BusyFlags } from "./busy-flags";

/** Settles as soon as the person is asked; what they choose then is not told. */
export type PrintHtmlDocument = (
  html: LongText,
  title?: string,
  orientation?: PrintOrientation,
) => Promise<void>;

const MOST_CHARACTERS = 16 * 1024 * 1024;
const START_LIMIT = 35_000;
const LOAD_LIMIT = 30_000;
const LONGEST_DIALOG = 60_000;
const FRAME_POLICY =
  "default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src data:; form-action 'none'; base-uri 'none'";

const MESSAGES: ReadonlyMap<string, string> = new Map([
  ["print-unavailable", "Drucken ist auf diesem Gerät nicht verfügbar."],
  ["print", "Der Druck- oder PDF-Dialog konnte nicht geöffnet werden."],
  ["print-busy", "Ein Druckdialog ist bereits geöffnet."],
  ["aborted", ABORTED],
]);

function printError(code: string): CodedError {
  return new CodedError(code, MESSAGES.get(code) ?? MESSAGES.get("print") ?? "");
}

export function createPrintTransport(flags: BusyFlags): PrintHtmlDocument {
  return async (html, title = "Klangfach", orientation = "portrait") => {
    if (isBlank(html) || lengthOf(html) > MOST_CHARACTERS) throw printError("print");
    if (!window.KFNative) return printInHiddenFrame(joinText(html), flags);
    if (!window.KFNative.printDocument) throw printError("print-unavailable");
    await printInHost(await handOver(html), title, orientation);
  };
}

function isBlank(text: LongText): boolean {
  for (const part of textParts(text)) if (part.trim() !== "") return false;
  return true;
}

function printInHost(html: string, title: string, orientation: PrintOrientation): Promise<void> {
  const id = crypto.randomUUID();
  return new Promise((resolve, reject) => {
    const waiting = new AbortController();
    const { signal } = waiting;
    function end(failure?: string): void {
      clearTimeout(timer);
      waiting.abort();
      if (failure === undefined) resolve();
      else reject(printError(failure));
    }
    const timer = setTimeout(() => {
      end("print");
      window.KFNative?.cancelPrintDocument?.(id);
    }, START_LIMIT);
    window.addEventListener("kf-print-started", ({ detail }) => detail.requestId === id && end(), { signal });
    window.addEventListener(
      "kf-print-error",
      ({ detail }) => detail.requestId === id && end(detail.code || "print"),
      { signal },
    );
    try {
      window.KFNative?.printDocument?.(html, title, orientation, id);
    } catch {
      end("print");
    }
  });
}

async function printInHiddenFrame(html: string, flags: BusyFlags): Promise<void> {
  if (flags.printFrameBusy) throw printError("print-busy");
  flags.printFrameBusy = true;
  const frame = document.createElement("iframe");
  function clear(): void {
    // Another frame may be at work by the time that the last call comes.
    if (!frame.isConnected) return;
    frame.remove();
    flags.printFrameBusy = false;
  }
  frame.setAttribute("sandbox", "allow-same-origin allow-modals");
  frame.ariaHidden = "true";
  frame.tabIndex = -1;
  frame.style.cssText = "position:fixed;top:0;left:-10000px;width:1200px;height:900px;border:0";
  const policy = `<meta http-equiv="Content-Security-Policy" content="${FRAME_POLICY}">`;
  frame.srcdoc = /<head[^>]*>/i.test(html)
    ? html.replace(/<head[^>]*>/i, (head) => head + policy)
    : policy + html;
  try {
    const page = await loadFrame(frame);
    page.addEventListener("afterprint", clear, { once: true });
    page.focus();
    page.print();
    setTimeout(clear, LONGEST_DIALOG);
  } catch {
    clear();
    throw printError("print");
  }
}

/** The frame's window, once all that it shows is drawn. */
function loadFrame(frame: HTMLIFrameElement): Promise<Window> {
  return new Promise((resolve, reject) => {
    setTimeout(reject, LOAD_LIMIT);
    frame.onerror = reject;
    frame.onload = async () => {
      const { contentWindow, contentDocument } = frame;
      if (!contentWindow || !contentDocument) return reject();
      await Promise.allSettled(Array.from(contentDocument.images, (image) => image.decode()));
      await contentDocument.fonts.ready;
      requestAnimationFrame(() => requestAnimationFrame(() => resolve(contentWindow)));
    };
    document.body.append(frame);
  });
}
