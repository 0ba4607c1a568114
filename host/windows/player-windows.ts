/** The windows that the player is spread over: the spectrum's, and the pop-ups that the main window's page fills. */
import type { Desktop, DesktopSession, DesktopWindow } from "../../desktop/desktop";
import type {
  PetWindowRect2000,
  PlayerWindowRole,
  PlayerWindowState110,
  WindowMode,
  WindowRole,
} from "../../shared/bridge";
import type { Language } from "../../shared/languages";
import { sequence } from "../../shared/player-editions120";
import type { WindowLayout } from "./layout";
import type { RestoredPlacement110 } from "./restored-place";
import { createSpectrumWindow1605 } from "./spectrum-window";

/** The pop-up's titles until its page has one in the interface's language. */
const titles: Readonly<Record<PlayerWindowRole, string>> = {
  library: "Musik-Bibliothek",
  queue: "Warteschlange",
  radio: "Radio",
};
const FRAME_NAME = /^diz110-(library|queue|radio)$/;
/** Smaller ones show nothing that could be visited. */
const LEAST_ROOM = 100;

export interface PlayerWindowsOptions {
  desktop: Pick<Desktop, "createWindow" | "dialog" | "screen">;
  session: DesktopSession;
  layout: WindowLayout;
  mainWindow: () => DesktopWindow | undefined;
  language: () => Language;
  /** The program ends, and its windows go without the user's wish. */
  isEnding: () => boolean;
  /** Which windows may open now. */
  windowState110: () => Pick<PlayerWindowState110, "allowed">;
  sendWindowState110: () => void;
  /** Holds a new window to its own page. */
  secureWindow: (window: DesktopWindow) => void;
  spectrumPreload: string;
  icon: string;
}

export interface PlayerWindows {
  /** The open pop-ups in the order of their opening. */
  open(): PlayerWindowRole[];
  spectrum(): DesktopWindow | undefined;
  openSpectrum100(): void;
  hidePlayerWindows120(): void;
  selectWindowMode110(mode: unknown): void;
  confirmWindow120(role: unknown): void;
  petWindows2000(): PetWindowRect2000[];
  /** How the pop-up of this frame name opens; nothing when it may not. */
  allowPopUp(frameName: string): Electron.BrowserWindowConstructorOptions | undefined;
  /** Takes a new pop-up over; false when nobody waits for it. */
  enterPopUp(frameName: string, window: DesktopWindow): boolean;
}

interface Pending {
  placement: RestoredPlacement110;
  fallback: RestoredPlacement110["options"];
  profile: WindowMode;
}

export function createPlayerWindows(options: PlayerWindowsOptions): PlayerWindows {
  const { desktop, layout, mainWindow, sendWindowState110, session } = options;
  const popUps = new Map<PlayerWindowRole, DesktopWindow>();
  const pending = new Map<PlayerWindowRole, Pending>();
  /** Windows that the program closes itself: they count as left open. */
  const layoutCloses = new Set<DesktopWindow>();
  let spectrum: DesktopWindow | undefined;

  const isAllowed = (role: WindowRole) => options.windowState110().allowed.includes(role);

  /** A window that was held back or hangs goes as well. */
  function closeForLayout(window: DesktopWindow | undefined): void {
    if (!window || window.isDestroyed()) return;
    layoutCloses.add(window);
    window.close();
  }

  function follow(role: WindowRole, window: DesktopWindow, mode: WindowMode, forget: () => boolean): void {
    layout.setOpen(role, true, mode);
    window.on("closed", () => {
      const wasOwnClose = layoutCloses.delete(window);
      if (!forget()) return;
      if (!wasOwnClose && !options.isEnding()) layout.setOpen(role, false, mode);
      sendWindowState110();
    });
    sendWindowState110();
  }

  function openSpectrum100(): void {
    const parent = mainWindow();
    if (!parent || !isAllowed("spectrum")) return;
    closeForLayout(popUps.get("radio"));
    // One that is just closing is no longer open.
    if (spectrum && !spectrum.isDestroyed() && !layoutCloses.has(spectrum)) {
      if (spectrum.isMinimized()) spectrum.restore();
      spectrum.show();
      spectrum.focus();
      return;
    }
    const mode = layout.getMode();
    const window = createSpectrumWindow1605({
      desktop,
      session,
      preload: options.spectrumPreload,
      icon: options.icon,
      parent,
      language: options.language(),
      layout,
      profile: mode,
      onReopen: openSpectrum100,
    });
    spectrum = window;
    follow("spectrum", window, mode, () => {
      if (spectrum !== window) return false;
      spectrum = undefined;
      return true;
    });
  }

  function hidePlayerWindows120(): void {
    closeForLayout(spectrum);
    for (const window of [...popUps.values()]) closeForLayout(window);
  }

  const windowOf = (role: WindowRole): DesktopWindow | undefined => {
    if (role === "main") return mainWindow();
    return role === "spectrum" ? spectrum : popUps.get(role);
  };

  return {
    open: () => [...popUps.keys()],
    spectrum: () => spectrum,
    openSpectrum100,
    hidePlayerWindows120,

    selectWindowMode110(mode) {
      if ((mode !== "r2" && mode !== "dj") || mode === layout.getMode()) return;
      hidePlayerWindows120();
      layout.select(mode);
    },

    confirmWindow120(role) {
      if (layout.getMode() === "dj") layout.confirm(role as WindowRole);
    },

    petWindows2000() {
      const confirmed = layout.getMode() === "dj" ? layout.confirmedRoles() : undefined;
      return sequence.flatMap((role) => {
        const window = windowOf(role);
        const mayShow = role === "main" || !confirmed || confirmed.includes(role);
        if (!mayShow || !window || window.isDestroyed()) return [];
        if (!window.isVisible() || window.isMinimized()) return [];
        const { height: h, width: w, x, y } = window.getContentBounds();
        return w < LEAST_ROOM || h < LEAST_ROOM ? [] : [{ role, x, y, w, h }];
      });
    },

    allowPopUp(frameName) {
      const role = roleOf(frameName);
      const parent = mainWindow();
      if (!role || !parent || !isAllowed(role) || (role === "radio" && spectrum)) return undefined;
      const profile = layout.getMode();
      const fallback = layout.defaults(role, parent.getBounds());
      const placement = layout.restore(role, fallback, profile);
      pending.set(role, { placement, fallback, profile });
      return {
        ...placement.options,
        minWidth: 320,
        minHeight: 235,
        title: titles[role],
        icon: options.icon,
        show: true,
        autoHideMenuBar: true,
        webPreferences: { sandbox: true, contextIsolation: true, nodeIntegration: false, webSecurity: true },
      };
    },

    enterPopUp(frameName, window) {
      const role = roleOf(frameName);
      const awaited = role && pending.get(role);
      if (!role || !awaited) return false;
      pending.delete(role);
      const mode = layout.getMode();
      const former = popUps.get(role);
      // The order of the table is that of their opening.
      popUps.delete(role);
      popUps.set(role, window);
      closeForLayout(former);
      options.secureWindow(window);
      window.removeMenu();
      layout.attach(role, window, awaited.placement, awaited.fallback, awaited.profile);
      follow(role, window, mode, () => popUps.get(role) === window && popUps.delete(role));
      return true;
    },
  };
}

function roleOf(frameName: string): PlayerWindowRole | undefined {
  return FRAME_NAME.exec(frameName)?.[1] as PlayerWindowRole | undefined;
}
