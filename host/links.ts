/** Holds each window to its own page: whatever else the page wants to open goes outside it, or nowhere. */
import type { DesktopSession, DesktopWindow } from "../desktop/desktop";
import { APP_ORIGIN } from "../shared/bridge";
import { appUrl, assetPath, isTrustedAppUrl } from "./addresses";
import type { Host, ServiceFactories } from "./services";
import { savingAdvice, tr } from "./texts";

const MANUALS = "/manuals/";
const HISTORY_TEXT = /^\/history\/KF-Historie-1010-(?:DE|EN|NL|FR|ES|PT|RU|EL)\.txt$/;

interface LinkOptions {
  host: Host;
  session: DesktopSession;
  interfaceFolder: string;
  /** The folder in which a manual is offered to be saved. */
  exportFolder: () => string;
  openBundledPdf: ServiceFactories["bundledPdf"];
}

export interface Links {
  /** The primary window is the only one whose page may open player windows. */
  secureWindow(window: DesktopWindow, options?: { primary: boolean }): void;
  openLink(address: string): Promise<void>;
}

export function createLinks(options: LinkOptions): Links {
  const { host, session, interfaceFolder } = options;
  const { desktop, state, services } = host;

  function secureWindow(window: DesktopWindow, { primary } = { primary: false }): void {
    const page = window.webContents;
    page.setWindowOpenHandler(({ url, frameName }) => {
      if (url !== "about:blank") {
        void openLink(url);
        return { action: "deny" };
      }
      const mayOpen = primary && isTrustedAppUrl(page.getURL());
      const popUp = mayOpen ? services.playerWindows?.allowPopUp(frameName) : undefined;
      return popUp ? { action: "allow", overrideBrowserWindowOptions: popUp } : { action: "deny" };
    });
    if (primary) {
      page.on("did-create-window", (popUp, { frameName }) => {
        if (!services.playerWindows?.enterPopUp(frameName, popUp)) popUp.destroy();
      });
    }
    page.on("will-attach-webview", (event) => event.preventDefault());
    page.on("will-navigate", (event) => {
      // A page may load itself again.
      if (event.url === page.getURL()) return;
      event.preventDefault();
      void openLink(event.url);
    });
  }

  async function openLink(address: string): Promise<void> {
    try {
      await open(address);
    } catch (error) {
      const parent = state.mainWindow;
      if (!parent) return;
      const message = tr("Die Anleitung oder der Link konnte nicht geöffnet werden.", state.uiLanguage);
      const detail = savingAdvice(error, state.uiLanguage);
      // The window may go while the box opens.
      await desktop.dialog
        .showMessageBox(parent, { type: "error", title: "Klangfach", message, ...(detail && { detail }) })
        .catch(() => {});
    }
  }

  async function open(address: string): Promise<void> {
    if (!URL.canParse(address)) return;
    const { protocol, href } = new URL(address);
    const path = appUrl(address)?.pathname ?? "";
    if (path.startsWith(MANUALS) || HISTORY_TEXT.test(path)) await openManual(path);
    else if (protocol === "https:") await desktop.shell.openExternal(href);
  }

  async function openManual(path: string): Promise<void> {
    const parent = state.mainWindow;
    const file = await assetPath(interfaceFolder, APP_ORIGIN + path);
    if (!parent) return;
    if (file.toLowerCase().endsWith(".pdf")) {
      if (!options.openBundledPdf) throw new Error("Manual cannot be saved");
      await options.openBundledPdf({
        file,
        parent,
        documentsPath: options.exportFolder(),
        dialog: desktop.dialog,
        shell: desktop.shell,
        title: `Klangfach – ${tr("PDF speichern", state.uiLanguage)}`,
      });
      return;
    }
    const window = desktop.createWindow({
      width: 1000,
      height: 820,
      title: HISTORY_TEXT.test(path) ? "DI-Z – Historie" : `Klangfach – ${tr("Anleitung", state.uiLanguage)}`,
      parent,
      autoHideMenuBar: true,
      webPreferences: { session, sandbox: true, contextIsolation: true, javascript: false },
    });
    window.on("page-title-updated", (event) => event.preventDefault());
    secureWindow(window);
    try {
      await window.loadURL(APP_ORIGIN + path);
    } catch (error) {
      // Closed by the user before it was there: no failure.
      if (window.isDestroyed()) return;
      window.destroy();
      throw error;
    }
  }

  return { secureWindow, openLink };
}
