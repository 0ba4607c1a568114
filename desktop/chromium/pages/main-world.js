// @ts-check
/**
 * What the page's own scripts get of their desktop. The program's script runs in a world of its own, which shares
 * nothing with them but the document; `desktop` comes with both.
 */
if (window === window.top && !location.href.startsWith(desktop.emptyPage)) {
  /** @type {{ value?: unknown, error?: string }} */
  let outcome = {};
  window.addEventListener(`${desktop.crossing}-answer`, ({ detail }) => {
    outcome = { value: detail };
  });
  window.addEventListener(`${desktop.crossing}-error`, ({ detail }) => {
    outcome = { error: detail };
  });
  /** @param {string} type @param {unknown} detail */
  const cross = (type, detail) => {
    // Texts cross as they are, all else as a copy, and what can't be copied is refused.
    if (Object(detail) === detail) structuredClone(detail);
    window.dispatchEvent(new CustomEvent(`${desktop.crossing}-${type}`, { detail }));
  };
  /** @param {string} operation @param {unknown[]} args */
  const call = (operation, args) => {
    for (const value of args) cross("value", value);
    cross("call", operation);
    if (outcome.error !== undefined) throw new Error(outcome.error);
    return outcome.value;
  };

  window.addEventListener(`${desktop.crossing}-expose`, ({ detail: { name, operations, values } }) => {
    const calls = operations.map((/** @type {string} */ key) => [
      key,
      (/** @type {unknown[]} */ ...args) => call(`${name}.${key}`, args),
    ]);
    const value = Object.freeze({ ...values, ...Object.fromEntries(calls) });
    Object.defineProperty(window, name, { value, enumerable: true });
  });

  // A refusal must give the page no window at all, so the host is asked before the browser is.
  const openWindow = window.open;
  /** @type {Map<string, WindowProxy>} */
  const opened = new Map();
  window.open = (address = "", name = "") => {
    if (opened.get(name)?.closed === false) return openWindow.call(window, address, name);
    const url = address === "" ? "about:blank" : new URL(address, document.baseURI).href;
    const features = /** @type {string | null} */ (call("open", [url, name]));
    const popUp = features === null ? null : openWindow.call(window, address, name, features);
    if (popUp && name) opened.set(name, popUp);
    return popUp;
  };
}
