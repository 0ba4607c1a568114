/** The page's half of the bridge as it is built, run against the host's half without a browser. */
import { buildSync } from "esbuild";
import { HOST_EVENT, HOST_TEXT, type HostEvent, type KFNative, PAGE_TEXT } from "../../shared/bridge";
import { createLongTexts, type TextAhead } from "../../shared/long-text";
import type { FakeDesktop } from "./fake-desktop";
import type { FakeWindow } from "./fake-window";

const { outputFiles } = buildSync({
  entryPoints: [`${import.meta.dirname}/../preload.ts`],
  bundle: true,
  external: ["electron"],
  format: "cjs",
  write: false,
});
const runPreload = new Function("require", "window", "document", outputFiles[0]?.text ?? "");

interface FakePage {
  native: KFNative;
  /** The events that reached the page's own scripts. */
  events: HostEvent[];
  /** The channels of the messages that went to the host. */
  channels: string[];
  /** Lets a text go ahead, and gives the name that stands for it. */
  tellText(text: TextAhead): string;
  documentElement: { lang: string };
  /** The document has been parsed. */
  parsed(): void;
}

/** Another frame than the window's top frame may be named as the sender. */
export function openPage(
  { messages }: FakeDesktop,
  { webContents }: FakeWindow,
  frame: { url: string } | null = webContents.mainFrame,
): FakePage {
  const events: HostEvent[] = [];
  const channels: string[] = [];
  const documentElement = { lang: "" };
  const document = Object.assign(new EventTarget(), { documentElement });
  const texts = createLongTexts();
  const window = new EventTarget();
  const hear = (name: string, take: (detail: string) => void) =>
    window.addEventListener(name, (event) => take((event as CustomEvent<string>).detail));
  hear(HOST_TEXT, texts.take);
  hear(HOST_EVENT, (json) => void events.push(texts.unpack(json) as HostEvent));

  function send(channel: string, ...args: unknown[]): unknown {
    channels.push(channel);
    const message = { sender: webContents, senderFrame: frame, returnValue: undefined };
    messages.emit(channel, message, ...structuredClone(args));
    return structuredClone(message.returnValue);
  }
  let native: KFNative | undefined;
  const electron = {
    contextBridge: {
      exposeInMainWorld(name: string, operations: KFNative) {
        if (name === "KFNative") native = operations;
      },
    },
    ipcRenderer: {
      send: (channel: string, ...args: unknown[]) => void send(channel, ...args),
      sendSync: send,
      on(channel: string, listener: (event: unknown, text: string) => void) {
        webContents.on("sent", (sentOn: string, text: string) => {
          if (sentOn === channel) listener({}, text);
        });
      },
    },
  };
  runPreload((name: string) => (name === "electron" ? electron : undefined), window, document);
  if (!native) throw new Error("The preload script offers no bridge");
  return {
    native,
    events,
    channels,
    tellText({ name, pieces }) {
      for (const detail of pieces) window.dispatchEvent(new CustomEvent(PAGE_TEXT, { detail }));
      return name;
    },
    documentElement,
    parsed: () => document.dispatchEvent(new Event("DOMContentLoaded")),
  };
}
