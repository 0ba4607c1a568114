/** The single main window. */
import { join } from "node:path";
import { type DesktopSession, type DesktopWindow, RETURN_NOTICES } from "../desktop/desktop";
import { APP_ORIGIN } from "../shared/bridge";
import { errorMessage } from "../shared/errors";
import type { Links } from "./links";
import type { ProgramInfo } from "./program-info";
import type { Quit } from "./quit";
import type { Host, ServiceFactories } from "./services";
import { showWithPage } from "./windows/show-with-page";

const FALLBACK_SIZE = { width: 1200, height: 850 };
const MINIMUM_SIZE = { minWidth: 370, minHeight: 620 };

interface MainWindowOptions {
  host: Host;
  factories: ServiceFactories;
  title: string;
  /** Where the window's place is remembered. */
  userDataPath: string;
  session: DesktopSession;
  info: ProgramInfo;
  links: Links;
  quit: Quit;
}

/** Opens the main window and waits until its page has loaded. */
export async function openMainWindow(options: MainWindowOptions): Promise<void> {
  const { host, factories, title, session, info, links, quit } = options;
  const { desktop, state, services, emit } = host;

  const sendWindowState110 = () => emit("kf-window-state110", info.windowState110());
  services.windowLayout = factories.windowLayout?.({
    directory: options.userDataPath,
    screen: desktop.screen,
    onPositionChange: sendWindowState110,
  });
  const icon = join(host.hostDirectory, "assets/klangfach.png");
  services.playerWindows =
    services.windowLayout &&
    factories.playerWindows?.({
      desktop,
      session,
      layout: services.windowLayout,
      mainWindow: () => state.mainWindow,
      language: () => state.uiLanguage,
      isEnding: () => state.allowQuit,
      windowState110: info.windowState110,
      sendWindowState110,
      secureWindow: links.secureWindow,
      spectrumPreload: join(host.hostDirectory, "spectrum-preload.cjs"),
      icon,
    });
  for (const change of ["display-added", "display-removed", "display-metrics-changed"] as const) {
    desktop.screen.on(change, sendWindowState110);
  }

  const { mode } = info.windowState110();
  const placement = services.windowLayout?.restore("main", FALLBACK_SIZE, mode);
  const window = desktop.createWindow({
    ...(placement?.options ?? FALLBACK_SIZE),
    ...MINIMUM_SIZE,
    title,
    icon,
    show: false,
    autoHideMenuBar: true,
    webPreferences: {
      session,
      preload: join(host.hostDirectory, "preload.cjs"),
      sandbox: true,
      contextIsolation: true,
      webSecurity: true,
      backgroundThrottling: false,
      spellcheck: false,
    },
  });
  state.mainWindow = window;
  if (placement) services.windowLayout?.attach("main", window, placement, FALLBACK_SIZE, mode);

  window.on("page-title-updated", (event) => event.preventDefault());
  factories.windowsIntegration?.configureWindow(desktop.app, window, title);
  window.once("show", () => setImmediate(refreshShortcuts));
  links.secureWindow(window, { primary: true });

  window.on("close", (event) => {
    if (state.allowQuit) return;
    event.preventDefault();
    quit.requestClose();
  });
  window.on("query-session-end", () => {
    quit.saveEarly();
    Promise.resolve(session.flushStorageData()).catch(() => {});
  });
  window.once("session-end", quit.endWithSession);
  window.on("closed", () => {
    services.radio?.stop();
    state.mainWindow = undefined;
    state.mainRecovery100 = undefined;
    services.playerWindows?.spectrum()?.close();
  });
  for (const change of ["focus", "blur", "minimize", ...RETURN_NOTICES, "show", "hide"] as const) {
    window.on(change, () => emit("kf-app-state", info.startupState()));
  }

  /** The display window, while a question about the main one takes its place. */
  let hidden: DesktopWindow | undefined;
  state.mainRecovery100 = factories.windowRecovery?.({
    window,
    screen: desktop.screen,
    dialog: desktop.dialog,
    language: () => state.uiLanguage,
    isClosing: () => state.allowQuit,
    hideSecondary() {
      const spectrum = services.playerWindows?.spectrum();
      if (!spectrum?.isVisible()) return;
      hidden = spectrum;
      spectrum.hide();
    },
    onRestart: () => quit.abandon({ restart: true }),
    onQuit: () => quit.abandon({ restart: false }),
  });

  // What went out of the question's way comes back with the page.
  window.on("responsive", () => {
    if (hidden && !hidden.isDestroyed()) hidden.show();
    hidden = undefined;
  });

  await showWithPage(window, `${APP_ORIGIN}/index.html`);

  function refreshShortcuts(): void {
    try {
      const result = factories.windowsIntegration?.configureShortcuts(desktop.app, desktop.shell, title);
      if (result?.error) console.error("DIZ shortcut:", result.error);
    } catch (error) {
      console.error("DIZ shortcut:", errorMessage(error));
    }
  }
}

/** A second start of the program shows the one that runs. */
export function bringForward(window: DesktopWindow): void {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}
