// @ts-check
/**
 * The desktop's end in each page of the program, placed before the page's own scripts. `desktop` and `preload`
 * come with it.
 */
if (window === window.top && location.protocol !== "data:") {
  const LARGE = 1_000_000;

  /** @type {PageMessage[]} */
  const waiting = [];
  let number = 0;

  /** One-way messages that still wait go first, so that all arrive in their order. @param {PageMessage[]} more */
  const envelope = (...more) =>
    JSON.stringify({
      key: desktop.key,
      url: location.href,
      number: number++,
      messages: [...waiting.splice(0), ...more],
    });

  /** @param {string} method @param {string} address @param {string} [body] */
  const request = (method, address, body) => {
    const call = new XMLHttpRequest();
    call.open(method, address, false);
    call.send(body);
    return JSON.parse(call.responseText);
  };

  /** Long texts go to the server; all others are answered on their way there. @param {string} text */
  const post = (text) => request("POST", desktop.messages + (text.length > LARGE ? "?long" : ""), text).value;

  /** @param {PageMessage} message */
  const ask = (message) => post(envelope(message));

  const tellHost = globalThis.desktopTell;
  const sendWaiting = () => {
    if (waiting.length === 0) return;
    const text = envelope();
    if (text.length > LARGE) post(text);
    else tellHost(text);
  };
  /** @param {PageMessage} message */
  const tell = (message) => {
    if (waiting.push(message) === 1) setTimeout(sendWaiting);
  };

  /** @type {Map<string, ((event: object, ...args: unknown[]) => void)[]>} */
  const listeners = new Map();
  Object.defineProperty(window, "desktopReceive", {
    /** @param {string} channel @param {unknown[] | string} args values, or where they are to be fetched */
    value(channel, args) {
      const values = typeof args === "string" ? request("GET", args) : args;
      for (const listener of listeners.get(channel) ?? []) listener({}, ...values);
    },
  });

  preload?.(() => ({
    contextBridge: {
      exposeInMainWorld: (name, value) => Object.defineProperty(window, name, { value, enumerable: true }),
    },
    ipcRenderer: {
      send: (channel, ...args) => tell({ kind: "send", channel, args }),
      sendSync: (channel, ...args) => ask({ kind: "call", channel, args }),
      on: (channel, listener) => listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
    },
  }));

  // A refusal must give the page no window at all, so the host is asked before the browser is.
  const openWindow = window.open;
  /** @type {Map<string, WindowProxy>} */
  const opened = new Map();
  window.open = (address = "", name = "") => {
    if (opened.get(name)?.closed === false) return openWindow.call(window, address, name);
    const url = address === "" ? "about:blank" : new URL(address, document.baseURI).href;
    const features = ask({ kind: "open", url, frameName: name });
    const popUp = features === null ? null : openWindow.call(window, address, name, features);
    if (popUp && name) opened.set(name, popUp);
    return popUp;
  };

  // The browser asks before it closes a window, but also before a page goes elsewhere, which is no close.
  let leaving = false;
  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (event.downloadRequest === null && !/^(https?|about|blob|data):/.test(url)) {
      // The browser would hand it to another program before the host could refuse.
      event.preventDefault();
      tell({ kind: "navigate", url });
      return;
    }
    leaving = true;
    setTimeout(() => {
      leaving = false;
    });
  });
  window.addEventListener("beforeunload", (event) => {
    if (!leaving) event.preventDefault();
  });

  const watchTitle = () => {
    const observer = new MutationObserver(() => tell({ kind: "title", title: document.title }));
    observer.observe(document.head, { subtree: true, childList: true, characterData: true });
  };
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", watchTitle);
  else watchTitle();

  window.addEventListener("focus", () => tell({ kind: "focus", focused: true }));
  window.addEventListener("blur", () => tell({ kind: "focus", focused: false }));

  window.addEventListener(
    "keydown",
    (event) => {
      if (!/^(Escape|F\d+)$/.test(event.key)) return;
      if (!ask({ kind: "key", key: event.key, isAutoRepeat: event.repeat })) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  // The browser's own shortcuts and menu have no place in a program; editing and zoom stay.
  window.addEventListener("keydown", (event) => {
    const { key, ctrlKey, altKey } = event;
    const isBrowsers = ctrlKey ? !altKey && /^[^acvxyz+0-]$/i.test(key) : /^F\d+$/.test(key);
    if (isBrowsers || (altKey && /^Arrow(Left|Right)$/.test(key))) event.preventDefault();
  });
  window.addEventListener("contextmenu", (event) => event.preventDefault());
}
