// @ts-check
/**
 * The desktop's end in each page of the program. It runs before the page's own scripts and in another world, as
 * does the program's script; `desktop` and `preload` come with it.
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
    return call.responseText;
  };

  /** Long texts go to the server; all others are answered on their way there. @param {string} text */
  const post = (text) =>
    JSON.parse(request("POST", desktop.messages + (text.length > LARGE ? "?long" : ""), text)).value;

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

  /** @type {Map<string, (...args: unknown[]) => unknown>} */
  const operations = new Map([
    ["open", (url, frameName) => ask({ kind: "open", url: `${url}`, frameName: `${frameName}` })],
  ]);
  /** @param {string} type @param {unknown} detail */
  const cross = (type, detail) =>
    window.dispatchEvent(new CustomEvent(`${desktop.crossing}-${type}`, { detail }));
  /** @type {unknown[]} */
  const values = [];
  window.addEventListener(`${desktop.crossing}-value`, ({ detail }) => void values.push(detail));
  window.addEventListener(`${desktop.crossing}-call`, ({ detail }) => {
    try {
      cross("answer", operations.get(detail)?.(...values.splice(0)));
    } catch (error) {
      cross("error", error instanceof Error ? error.message : `${error}`);
    }
  });
  /** @param {string} name @param {object} api operations and plain values */
  const exposeInMainWorld = (name, api) => {
    const members = Object.entries(api);
    const calls = members.filter(([, member]) => typeof member === "function");
    for (const [key, operation] of calls) operations.set(`${name}.${key}`, operation);
    cross("expose", {
      name,
      operations: calls.map(([key]) => key),
      values: Object.fromEntries(members.filter(([, member]) => typeof member !== "function")),
    });
  };

  /** @type {Map<string, ((event: object, ...args: unknown[]) => void)[]>} */
  const listeners = new Map();
  Object.defineProperty(window, "desktopReceive", {
    /** @param {string} channel @param {{ value?: unknown, text?: string }[]} args each there, or a text to fetch */
    value(channel, args) {
      const values = args.map(({ text, value }) => (text === undefined ? value : request("GET", text)));
      for (const listener of listeners.get(channel) ?? []) listener({}, ...values);
    },
  });

  preload?.(() => ({
    contextBridge: { exposeInMainWorld },
    ipcRenderer: {
      send: (channel, ...args) => tell({ kind: "send", channel, args }),
      sendSync: (channel, ...args) => ask({ kind: "call", channel, args }),
      on: (channel, listener) => listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
    },
  }));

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
