/** The window that shows the spectrum large, on a display of its own where there is one. */
import {
  type Desktop,
  type DesktopSession,
  type DesktopWindow,
  RETURN_NOTICES,
  type Rectangle,
} from "../../desktop/desktop";
import { APP_ORIGIN, type WindowMode } from "../../shared/bridge";
import type { Language } from "../../shared/languages";
import {
  SPECTRUM_HOST_CHANNELS,
  SPECTRUM_WINDOW_TITLES,
  type SpectrumWindowState,
} from "../../shared/spectrum";
import { centreIn } from "./displays";
import type { WindowLayout } from "./layout";
import { attachWindowRecovery100 } from "./recovery";
import { showWithPage } from "./show-with-page";

/** On the only display. */
const BESIDE_PLAYER = { width: 650, height: 400 };

interface SpectrumWindowOptions {
  desktop: Pick<Desktop, "createWindow" | "dialog" | "screen">;
  /** That of the main window, so that both have the same storage. */
  session: DesktopSession;
  /** The script that gives the page its small bridge. */
  preload: string;
  icon: string;
  parent: DesktopWindow;
  language: Language;
  layout: WindowLayout;
  profile: WindowMode;
  onReopen: () => void;
}

export function createSpectrumWindow1605(options: SpectrumWindowOptions): DesktopWindow {
  const { desktop, icon, language, layout, parent, preload, profile, session } = options;
  const fallback = firstPlace(desktop.screen, parent);
  const placement = layout.restore("spectrum", fallback, profile);
  const window = desktop.createWindow({
    ...placement.options,
    minWidth: 360,
    minHeight: 290,
    title: SPECTRUM_WINDOW_TITLES[language],
    icon,
    show: false,
    autoHideMenuBar: true,
    webPreferences: {
      session,
      preload,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      webSecurity: true,
      // It is watched while the main window has the focus.
      backgroundThrottling: false,
      spellcheck: false,
    },
  });
  const page = window.webContents;
  page.setWindowOpenHandler(() => ({ action: "deny" }));
  page.on("will-navigate", (event) => event.preventDefault());
  page.on("will-attach-webview", (event) => event.preventDefault());
  layout.attach("spectrum", window, placement, fallback, profile);

  const tell = (change: Partial<SpectrumWindowState> = {}) => {
    if (window.isDestroyed() || page.isDestroyed()) return;
    const state = { fullscreen: window.isFullScreen(), shown: !window.isMinimized() };
    page.send(SPECTRUM_HOST_CHANNELS.window, { ...state, ...change } satisfies SpectrumWindowState);
  };
  for (const notice of ["minimize", ...RETURN_NOTICES] as const) window.on(notice, () => tell());
  // Some desktops tell of it before it is so.
  window.on("enter-full-screen", () => tell({ fullscreen: true }));
  window.on("leave-full-screen", () => tell({ fullscreen: false }));

  attachWindowRecovery100({
    window,
    role: "spectrum",
    getParent: () => parent,
    screen: desktop.screen,
    dialog: desktop.dialog,
    language: () => language,
    isClosing: () => parent.isDestroyed(),
    onRestart() {
      window.destroy();
      options.onReopen();
    },
    onQuit: () => window.destroy(),
  });

  showWithPage(window, `${APP_ORIGIN}/index.html?spectrum1605=1&lang=${language}`).catch(() => {
    if (!window.isDestroyed()) window.close();
  });
  return window;
}

function firstPlace(screen: Desktop["screen"], parent: DesktopWindow): Rectangle {
  const own = screen.getDisplayMatching(parent.getBounds());
  const other = screen.getAllDisplays().find(({ id }) => id !== own.id);
  const { height, width, x, y } = (other ?? own).workArea;
  // Beside what the player is used with: its menu stands at the top, its buttons on the right.
  if (!other) return { ...BESIDE_PLAYER, x, y: y + Math.max(0, height - BESIDE_PLAYER.height) };
  const size = { width: Math.max(640, width - 96), height: Math.max(380, height - 96) };
  return centreIn({ x, y, width: Math.max(width, size.width), height: Math.max(height, size.height) }, size);
}
