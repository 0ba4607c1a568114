/** Makes Windows treat the program as one thing: on the task bar, on the desktop and in the start menu. */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, isAbsolute, join, win32 } from "node:path";
import type { Desktop, DesktopApp, DesktopWindow } from "../../desktop/desktop";
import { errorCode, errorMessage } from "../../shared/errors";

/** Under this id Windows groups the process, its windows and its shortcuts. */
export const APP_ID = "de.velquor.klangfach";

const SHORTCUT = "Klangfach.lnk";
/** From earlier versions: one for the program itself, two for a chooser that ran as a script. */
const FORMER_SHORTCUT = "Klangfach Demo45.lnk";
const CHOOSERS = ["DIZ Startauswahl.lnk", "DIZ Startauswahl R3.lnk"];

type Shell = Pick<Desktop["shell"], "readShortcutLink" | "writeShortcutLink">;
type Paths = Pick<DesktopApp, "getPath" | "isPackaged">;

export interface WindowsIntegration {
  configureWindow(app: Paths, window: Pick<DesktopWindow, "setAppDetails">, version: string): void;
  /** Renews the shortcuts; gives what went wrong, empty when nothing did. */
  configureShortcuts(app: Paths, shell: Shell, version: string): { skipped?: true; error?: string };
}

export function createWindowsIntegration(platform: NodeJS.Platform = process.platform): WindowsIntegration {
  const isInstalled = ({ isPackaged }: Paths) => platform === "win32" && isPackaged;
  return {
    configureWindow(app, window, version) {
      if (!isInstalled(app)) return;
      const program = app.getPath("exe");
      window.setAppDetails({
        appId: APP_ID,
        appIconPath: program,
        appIconIndex: 0,
        relaunchCommand: `"${program}"`,
        relaunchDisplayName: version,
      });
    },
    configureShortcuts: (app, shell, version) =>
      isInstalled(app) ? { error: renewShortcuts(app, shell, version) } : { skipped: true },
  };
}

function renewShortcuts(app: Paths, shell: Shell, version: string): string {
  const program = app.getPath("exe");
  if (!isAbsolute(program) || /["\r\n]/.test(program)) throw new Error("Ungültiger DIZ-Programmpfad");
  const stampFile = join(app.getPath("userData"), "diz-shortcut-version.json");
  const stamp = readStamp(stampFile);
  const startMenu = "Microsoft/Windows/Start Menu/Programs/Velquor-Software";
  const folders = [app.getPath("desktop"), join(app.getPath("appData"), startMenu)];
  const failures: string[] = [];
  const collect = (work: () => void) => {
    try {
      work();
    } catch (error) {
      failures.push(errorMessage(error));
    }
  };

  for (const folder of folders) {
    collect(() => renewShortcut({ folder, program, shell, stamp, version }));
  }
  if (failures.length === 0 && stamp !== version) {
    writeFileSync(stampFile, `${JSON.stringify({ version })}\n`);
  }
  for (const folder of folders) {
    collect(() => {
      const former = join(folder, FORMER_SHORTCUT);
      if (failures.length > 0 || !existsSync(former)) return;
      const { args, target } = shell.readShortcutLink(former);
      if (isSamePath(target, program) && !args) rmSync(former);
    });
    for (const name of CHOOSERS) {
      collect(() => {
        const chooser = join(folder, name);
        if (!existsSync(chooser)) return;
        const { args = "", target } = shell.readShortcutLink(chooser);
        if (fileName(target) === "powershell.exe" && /DIZ-Startauswahl/i.test(args)) rmSync(chooser);
      });
    }
  }
  return failures.join(" ");
}

interface ShortcutOptions {
  folder: string;
  program: string;
  shell: Shell;
  /** The version for which the shortcuts were last written. */
  stamp: string | undefined;
  version: string;
}

function renewShortcut({ folder, program, shell, stamp, version }: ShortcutOptions): void {
  const file = join(folder, SHORTCUT);
  const icon = join(dirname(program), "resources/app/assets/klangfach-desktop.ico");
  const known = existsSync(file) ? shell.readShortcutLink(file) : undefined;
  const isOurs =
    !known ||
    known.appUserModelId === APP_ID ||
    isSamePath(known.target, program) ||
    fileName(known.target) === "klangfach.exe";
  if (!isOurs) {
    throw new Error("Der Name Klangfach wird bereits für eine andere Verknüpfung verwendet.");
  }
  const isWhole = isSamePath(known?.target, program) && isSamePath(known?.icon, icon) && !known?.args;
  if (isWhole && known?.appUserModelId === APP_ID && stamp === version) return;

  // A person may have written a description of their own, which lasts until the next version.
  const keepsDescription = known && (stamp === version || (stamp === undefined && isWhole));
  mkdirSync(folder, { recursive: true });
  const isWritten = shell.writeShortcutLink(file, "create", {
    target: program,
    cwd: dirname(program),
    args: "",
    description: (keepsDescription && known.description) || version,
    icon,
    iconIndex: 0,
    appUserModelId: APP_ID,
  });
  if (!isWritten) throw new Error("Windows konnte die Verknüpfung nicht speichern.");
}

function readStamp(file: string): string | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8"))?.version;
  } catch (error) {
    if (error instanceof SyntaxError || errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}

const plain = (path: string) => win32.normalize(path).toLowerCase();
const fileName = (path: string) => win32.basename(path).toLowerCase();

function isSamePath(one: string | undefined, other: string): boolean {
  return one !== undefined && plain(one) === plain(other);
}
