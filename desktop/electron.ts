/** The real desktop shell. It can't be run where the program is built, so it only hands things over. */
import { dirname } from "node:path";
import {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  type OpenDialogOptions,
  powerSaveBlocker,
  protocol,
  type Session,
  safeStorage,
  screen,
  session,
  shell,
} from "electron";
import type { Desktop, DesktopSession, DesktopWindow } from "./desktop";
import { isThere } from "./is-there";
import { textMenu } from "./text-menu";
import { addZoom } from "./zoom";

// Otherwise it may take a minute until the page's settings reach the disk.
app.commandLine.appendSwitch("enable-aggressive-domstorage-flushing");

/** Shows a dialog of Windows, after which a page would hear no key until somebody clicks into it. */
async function shown<Answer>(
  parent: DesktopWindow,
  show: (parent: BrowserWindow) => Promise<Answer>,
): Promise<Answer> {
  const window = parent as BrowserWindow;
  const answer = await show(window);
  if (!window.isDestroyed()) window.webContents.focus();
  return answer;
}

/** Where a file or folder was last chosen. Without a place Electron begins each time among the downloads. */
let lastFolder = "";

async function showOpenDialog(parent: BrowserWindow, options: OpenDialogOptions) {
  const defaultPath = lastFolder;
  // Windows would take the name of a folder that has gone with its stick for that of the wanted file.
  const isUsable = await isThere(defaultPath);
  const answer = await dialog.showOpenDialog(parent, { ...(isUsable && { defaultPath }), ...options });
  const [chosen] = answer.filePaths;
  if (chosen) lastFolder = dirname(chosen);
  return answer;
}

/**
 * Each session asks the internet for spelling dictionaries, also where no page checks its spelling. Only an address at
 * which nothing can be asked for keeps it from that.
 */
function withoutDictionaries(session: Session): Session {
  session.setSpellCheckerDictionaryDownloadURL("http://127.0.0.1:9/");
  session.setSpellCheckerEnabled(false);
  return session;
}

export const electronDesktop: Desktop = {
  engineVersion: process.versions.chrome,
  app,
  messages: ipcMain,
  dialog: {
    showErrorBox: dialog.showErrorBox,
    // Without `noLink` Windows draws own buttons as large links.
    showMessageBox: (parent, options) =>
      parent
        ? shown(parent, (window) => dialog.showMessageBox(window, { noLink: true, ...options }))
        : dialog.showMessageBox({ noLink: true, ...options }),
    showOpenDialog: (parent, options) => shown(parent, (window) => showOpenDialog(window, options)),
    showSaveDialog: (parent, options) => shown(parent, (window) => dialog.showSaveDialog(window, options)),
  },
  strings: safeStorage,
  shell,
  power: powerSaveBlocker,
  get screen() {
    return screen;
  },
  executable: app.getPath("exe"),
  createWindow: (options): DesktopWindow =>
    new BrowserWindow(options as Electron.BrowserWindowConstructorOptions),
  registerSchemes: (schemes) => protocol.registerSchemesAsPrivileged(schemes),
  removeApplicationMenu() {
    Menu.setApplicationMenu(null);
    const allPages = () => BrowserWindow.getAllWindows().map(({ webContents }) => webContents);
    app.on("web-contents-created", (_event, page) => addZoom(page, allPages));
  },
  addTextMenu(words) {
    app.on("web-contents-created", (_event, page) => {
      page.on("context-menu", (_event, clicked) => {
        const items = textMenu(clicked, words());
        // The keyboard asks for it, too, and then it belongs to the text and not to the mouse.
        if (items.length > 0) Menu.buildFromTemplate(items).popup({ x: clicked.x, y: clicked.y });
      });
    });
  },
  sessionAt: (folder): DesktopSession => withoutDictionaries(session.fromPath(folder)),
  sessionInMemory: (name): DesktopSession => withoutDictionaries(session.fromPartition(name)),
  scriptCommand: (script) => ({
    command: process.execPath,
    args: [script],
    env: { ELECTRON_RUN_AS_NODE: "1" },
  }),
};
