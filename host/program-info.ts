/** What the page may know of the running program, worked out anew at each question. */
import type { AppInfo, PlayerWindowState110, StartupState, WindowRole } from "../shared/bridge";
import { canOpenRole } from "../shared/player-editions120";
import type { BuildMetadata } from "./build-edition";
import { readLanguageBootstrap3000 } from "./data/language";
import type { Host } from "./services";
import { APP_ID } from "./windows/shell-integration";

export interface ProgramInfo {
  appInfo(): AppInfo;
  startupState(): StartupState;
  windowState110(): PlayerWindowState110;
}

export function createProgramInfo(host: Host, build: BuildMetadata, userDataPath: string): ProgramInfo {
  const { desktop, state, services } = host;
  return {
    appInfo: () => ({
      appId: APP_ID,
      version: build.version,
      versionCode: build.versionCode,
      platform: "windows",
      nativeBridge: 4,
      displayVersion: build.mainWindowTitle,
      languageBootstrap: readLanguageBootstrap3000({
        userDataPath,
        privateEdition: build.privateEdition,
        locale: desktop.app.getLocale(),
      }),
      cloudFolder: true,
      directCloudLogin: false,
      ...(services.speech?.isAvailable() === false && { speech: false }),
    }),

    startupState() {
      const window = state.mainWindow;
      const shown =
        window !== undefined && !window.isDestroyed() && window.isVisible() && !window.isMinimized();
      return { launchId: state.launchId, foreground: shown && window.isFocused(), shown };
    },

    windowState110() {
      const { windowLayout, playerWindows } = services;
      const mode = windowLayout?.getMode() ?? "dj";
      const confirmed = windowLayout?.confirmedRoles() ?? [];
      return {
        mode,
        confirmed,
        allowed: OPENABLE_ROLES.filter((role) => canOpenRole(mode, role, confirmed)),
        spectrum: playerWindows?.spectrum() !== undefined,
        preferred: windowLayout?.preferred() ?? {},
        open: playerWindows?.open() ?? [],
        layoutKey: windowLayout?.displayLayout() ?? "",
        positions: windowLayout?.positionStatus() ?? {},
      };
    },
  };
}

const OPENABLE_ROLES: readonly WindowRole[] = ["spectrum", "library", "queue", "radio"];
