/** The real desktop shell. It can't be run where the program is built, so it only hands things over. */
import {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  powerSaveBlocker,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
} from "electron";
import type { Desktop, DesktopSession, DesktopWindow } from "./desktop";
import { addZoom } from "./zoom";

export const electronDesktop: Desktop = {
  app,
  messages: ipcMain,
  dialog: {
    showErrorBox: dialog.showErrorBox,
    showMessageBox: (parent, options) => dialog.showMessageBox(parent as BrowserWindow, options),
    showOpenDialog: (parent, options) => dialog.showOpenDialog(parent as BrowserWindow, options),
    showSaveDialog: (parent, options) => dialog.showSaveDialog(parent as BrowserWindow, options),
  },
  strings: safeStorage,
  shell,
  power: powerSaveBlocker,
  get screen() {
    return screen;
  },
  createWindow: (options): DesktopWindow =>
    new BrowserWindow(options as Electron.BrowserWindowConstructorOptions),
  registerSchemes: (schemes) => protocol.registerSchemesAsPrivileged(schemes),
  removeApplicationMenu() {
    Menu.setApplicationMenu(null);
    app.on("web-contents-created", (_event, page) => addZoom(page));
  },
  sessionAt: (folder): DesktopSession => session.fromPath(folder),
  sessionInMemory: (name): DesktopSession => session.fromPartition(name),
  scriptCommand: (script) => ({
    command: process.execPath,
    args: [script],
    env: { ELECTRON_RUN_AS_NODE: "1" },
  }),
};
