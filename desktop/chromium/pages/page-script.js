// @ts-check
/**
 * The desktop's end in each page of the program. It runs before the page's own scripts and in another world, as
 * does the program's script; `desktop` and `preload` come with it.
 */
if (window === window.top && !location.href.startsWith(desktop.emptyPage)) {
  /** Whoever has no connection by then won't have one soon. */
  const CONNECTION_MS = 300;

  /** @type {PageMessage[]} */
  const waiting = [];
  let number = 0;
  const tellHost = globalThis.desktopTell;
  /** Longer texts travel as they are: in the JSON both sides would look at each of their characters once more. */
  const NAMED_LENGTH = 10_000;

  /** @param {string} body @param {string} [text] the long text of which the body is a part */
  const envelope = (body, text) => {
    const { timeOrigin: since } = performance;
    return `${JSON.stringify({ key: desktop.key, since, url: location.href, number: number++, text })}\n${body}`;
  };

  /**
   * Gives messages as JSON. Their long texts are only named there and go ahead in parts, between which the page can do
   * something else. @param {PageMessage[]} messages @returns {Generator<void, string>}
   */
  function* pack(messages) {
    /** @type {Map<string, string>} */
    const texts = new Map();
    const body = JSON.stringify(messages, (_, value) => {
      if (typeof value !== "string" || value.length <= NAMED_LENGTH) return value;
      const name = `${desktop.key} ${texts.size}`;
      texts.set(name, value);
      return name;
    });
    for (const [name, text] of texts) {
      for (let start = 0; start < text.length; start += desktop.partLength) {
        tellHost(envelope(text.slice(start, start + desktop.partLength), name));
        if (start + desktop.partLength < text.length) yield;
      }
    }
    return body;
  }

  /** How much text it brings. @param {PageMessage} message */
  const lengthOf = (message) => {
    let length = 0;
    for (const value of "args" in message ? message.args : []) {
      if (typeof value === "string") length += value.length;
    }
    return length;
  };
  /** Takes the next messages off the list: as many as both sides handle together in a moment. */
  const takeNext = () => {
    let length = 0;
    const end = waiting.findIndex((message) => {
      length += lengthOf(message);
      return length > desktop.partLength;
    });
    return waiting.splice(0, end < 0 ? waiting.length : Math.max(1, end));
  };
  function* tellWaiting() {
    while (waiting.length > 0) {
      tellHost(envelope(yield* pack(takeNext())));
      if (waiting.length > 0) yield;
    }
  }
  let telling = tellWaiting();
  /** Goes on to the next part, and gives whether more is to come. */
  const tellMore = () => {
    const { done } = telling.next();
    if (done) telling = tellWaiting();
    return !done;
  };
  const tellAll = async () => {
    while (tellMore()) await scheduler.postTask(() => {});
  };
  /** @param {PageMessage} message */
  const tell = (message) => {
    if (waiting.push(message) === 1) setTimeout(tellAll);
    // A text of many megabytes comes in many of these. They would pile up, and be cleared away in one long moment.
    if (lengthOf(message) > NAMED_LENGTH) tellMore();
  };

  /** @param {string} method @param {string} address @param {string} [body] */
  const request = (method, address, body) => {
    const call = new XMLHttpRequest();
    call.open(method, address, false);
    call.send(body);
    return call.responseText;
  };

  /** A question comes after all that was said before it, and the page stops until it is answered. @param {PageMessage} message */
  const ask = (message) => {
    while (tellMore());
    const packing = pack([message]);
    let step = packing.next();
    while (!step.done) step = packing.next();
    return JSON.parse(request("POST", desktop.messages, envelope(step.value))).value;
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
  /** The server gives each text once. @param {string} address */
  const fetchText = async (address) => {
    // In the browser's cache two requests for one address would wait for each other.
    const found = fetch(address, { cache: "no-store" });
    const response = await Promise.race([
      found,
      new Promise((resolve) => setTimeout(resolve, CONNECTION_MS)),
    ]);
    // Music may hold all connections, and only a request that stops the page gets past it.
    const text = response ? "" : request("GET", address);
    if (text !== "") {
      found.catch(() => {});
      return text;
    }
    /** @type {string[]} */
    const parts = [];
    const reader = (await found).body?.pipeThrough(new TextDecoderStream()).getReader();
    for (let step = await reader?.read(); step && !step.done; step = await reader?.read()) {
      parts.push(step.value);
    }
    return parts.join("");
  };

  /** @param {string} channel @param {unknown[]} values */
  const hear = (channel, values) => {
    for (const listener of listeners.get(channel) ?? []) listener({}, ...values);
  };
  /** @typedef {{ value?: unknown, text?: string }} Arrived there as it is, or a text to fetch */
  /** @param {string} channel @param {Arrived[]} args @param {Promise<void> | undefined} former */
  const hearLater = async (channel, args, former) => {
    const values = Promise.all(args.map(({ text, value }) => (text === undefined ? value : fetchText(text))));
    await Promise.allSettled([values, former]);
    hear(channel, await values);
  };
  /** While a pop-up opens or a message box waits, a page stands still: it hears no event, and its timers rest. */
  const isStill = () => {
    const name = `${desktop.crossing}-still`;
    let isHeard = false;
    const listen = () => {
      isHeard = true;
    };
    window.addEventListener(name, listen);
    window.dispatchEvent(new Event(name));
    window.removeEventListener(name, listen);
    return !isHeard;
  };
  /** The last message that has to wait, for its own texts or behind another one. Those after it wait as well. @type {Promise<void> | undefined} */
  let waitingFor;
  Object.defineProperty(window, "desktopReceive", {
    /** @param {string} channel @param {Arrived[]} args */
    value(channel, args) {
      if (isStill()) waitingFor ??= new Promise((resolve) => setTimeout(resolve));
      if (!waitingFor && args.every(({ text }) => text === undefined)) {
        const values = args.map(({ value }) => value);
        return hear(channel, values);
      }
      const current = hearLater(channel, args, waitingFor).finally(() => {
        if (waitingFor === current) waitingFor = undefined;
      });
      waitingFor = current;
      return current;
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
  window.addEventListener("contextmenu", (event) => {
    const isText = event.target instanceof Element && event.target.closest("input, textarea");
    if (!isText && `${getSelection()}` === "") event.preventDefault();
  });
}
