/**
 * The page's half of the bridge. It runs before the page's own scripts, apart from them, and is the only code in
 * the page that can reach the host.
 */
import { contextBridge, ipcRenderer } from "electron";
import {
  BRIDGE_OPERATIONS,
  HOST_EVENT,
  HOST_TEXT,
  type KFNative,
  PAGE_TEXT,
  TEXT_CHANNEL,
} from "../shared/bridge";

/** What this script needs of its page; host code is compiled without a page's types. */
declare const window: EventTarget;
declare const document: EventTarget & { readonly documentElement: { readonly lang: string } };

/** The host speaks the page's language in its dialogs, so it hears of it before every message. */
function send(channel: string, ...args: unknown[]): void {
  ipcRenderer.send("kf:locale", document.documentElement.lang || "de");
  ipcRenderer.send(channel, ...args);
}

type Call = (...args: never[]) => unknown;
interface AnyOperation {
  channel: string;
  blocking: boolean;
  pack?: (...args: never[]) => unknown[];
}

function callOf({ channel, blocking, pack }: AnyOperation): Call {
  if (blocking) return (...args) => ipcRenderer.sendSync(channel, ...args);
  return (...args) => send(channel, ...(pack ? pack(...args) : args));
}

const calls = Object.entries<AnyOperation>(BRIDGE_OPERATIONS).map(([name, operation]) => [
  name,
  callOf(operation),
]);
const operations: KFNative = Object.fromEntries(calls);

const native: KFNative = {
  ...operations,
  inflateXlsx1010(base64, expected) {
    const answer = operations.inflateXlsx1010(base64, expected) as unknown as {
      success: boolean;
      base64: string;
    };
    if (!answer.success) throw new Error("Invalid XLSX compression");
    return answer.base64;
  },
};

contextBridge.exposeInMainWorld("KFNative", Object.freeze(native));

function passOn(channel: string, event: string): void {
  ipcRenderer.on(channel, (_event, detail: string) => {
    window.dispatchEvent(new CustomEvent(event, { detail }));
  });
}
passOn(TEXT_CHANNEL, HOST_TEXT);
passOn("kf:event", HOST_EVENT);
window.addEventListener(PAGE_TEXT, (event) => {
  ipcRenderer.send(TEXT_CHANNEL, (event as CustomEvent<string>).detail);
});
document.addEventListener("DOMContentLoaded", () => send("kf:ready"), { once: true });
