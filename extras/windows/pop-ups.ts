/**
 * Windows that the main window's page fills: each begins empty, gets the page's styles, colours and language, and offers
 * one element to draw into. They have no code of their own.
 */
import type { PlayerWindowRole } from "../../shared/bridge";
import { workspaceTexts } from "../../texts/music/workspace";
import { keyedText } from "../../texts/read";

export type PopUpTargets = Partial<Record<PlayerWindowRole, HTMLElement>>;

interface PopUps {
  /** Opens the window, or brings the one that is open to the front. */
  open(role: PlayerWindowRole, toFront: boolean): void;
  closeAll(): void;
  /** Keeps language and colours of the windows on those of the page, until the returned function is called. */
  follow(): () => void;
}

const popupFeatures110: Readonly<Record<PlayerWindowRole, string>> = {
  library: "popup,width=920,height=820",
  queue: "popup,width=640,height=780",
  radio: "popup,width=410,height=330",
};
const LOOK_INTERVAL_MS = 200;
/** Timers that are due find their way only through a real pause. */
const REST_MS = 10;

function popupTitle110(role: PlayerWindowRole): string {
  return role === "radio" ? "Radio" : keyedText(workspaceTexts, document.documentElement.lang, role);
}

/** `onChange` hears what can be drawn into now. */
export function createPopUps(onChange: (targets: PopUpTargets) => void): PopUps {
  const windows = new Map<PlayerWindowRole, Window>();
  let targets: PopUpTargets = {};
  let looking: number | undefined;

  function change(next: PopUpTargets): void {
    targets = next;
    onChange(targets);
  }

  /** Nobody tells when a window without code of its own is closed. */
  function look(): void {
    const closed = [...windows].filter(([, view]) => view.closed).map(([role]) => role);
    for (const role of closed) windows.delete(role);
    if (windows.size === 0) {
      window.clearInterval(looking);
      looking = undefined;
    }
    if (closed.length === 0) return;
    const rest = Object.entries(targets).filter(([role]) => windows.has(role as PlayerWindowRole));
    change(Object.fromEntries(rest));
  }

  function prepare(role: PlayerWindowRole, view: Window): void {
    const page = view.document;
    showRoot(role, page);
    page.body.className = "diz110-window";
    page.body.dataset.role110 = role;
    copyStyles(page);
    const content = page.createElement("div");
    content.className = "diz110-window-content";
    page.body.append(content);
    change({ ...targets, [role]: content });
  }

  function showRoot(role: PlayerWindowRole, page: Document): void {
    const { attributes, lang } = document.documentElement;
    page.title = popupTitle110(role);
    page.documentElement.lang = lang;
    for (const { name, value } of attributes) {
      if (name.startsWith("data-")) page.documentElement.setAttribute(name, value);
    }
  }

  function closeAll(): void {
    for (const view of windows.values()) view.close();
    look();
  }

  return {
    open(role, toFront) {
      const known = windows.get(role);
      if (known && !known.closed) {
        if (toFront) known.focus();
        return;
      }
      const view = window.open("about:blank", `diz110-${role}`, popupFeatures110[role]);
      // The host may refuse.
      if (!view) return;
      windows.set(role, view);
      looking ??= window.setInterval(look, LOOK_INTERVAL_MS);
      // The opening alone takes its time: keys, and the music's next title, come before the rest.
      setTimeout(() => {
        if (view.closed) return;
        try {
          prepare(role, view);
          if (toFront) view.focus();
        } catch {
          view.close();
        }
      }, REST_MS);
    },

    closeAll,

    follow() {
      const showAll = () => {
        for (const [role, view] of windows) if (!view.closed) showRoot(role, view.document);
      };
      const observer = new MutationObserver(showAll);
      observer.observe(document.documentElement, { attributes: true });
      // Whatever was drawn there is dead without this page.
      window.addEventListener("pagehide", closeAll);
      return () => {
        observer.disconnect();
        window.removeEventListener("pagehide", closeAll);
        closeAll();
      };
    },
  };
}

/** As they are now, so that the window is whole when it is first seen. */
function copyStyles(page: Document): void {
  const { CSSStyleSheet } = page.defaultView as Window & typeof globalThis;
  page.adoptedStyleSheets = [...document.styleSheets].map(({ cssRules, href }) => {
    const copy = new CSSStyleSheet({ baseURL: href ?? document.baseURI });
    copy.replaceSync([...cssRules].map(({ cssText }) => cssText).join("\n"));
    return copy;
  });
}
