/**
 * Loads the page's program as an ordinary script. Of a module the browser engine keeps no compiled code from one start to
 * the next, which would cost a tenth of a second each time.
 */
import { programAddress } from "../base/last-picture";

/** Windows that nobody sees are never drawn. */
const LONGEST_DRAWING_MS = 200;

const root = document.getElementById("root");

function load(): void {
  const program = document.createElement("script");
  program.src = programAddress();
  program.addEventListener("load", () => waiting.abort());
  // Nobody shall take the picture for the program.
  program.addEventListener("error", () => root?.replaceChildren());
  document.head.append(program);
}

// What closes the window until then has nothing to ask.
const waiting = new AbortController();
window.addEventListener("kf-window-close", () => window.KFNative?.closeApp?.(), { signal: waiting.signal });

// The program would hold the last picture up.
if (root?.hasChildNodes()) {
  await new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, LONGEST_DRAWING_MS);
  });
}
load();
