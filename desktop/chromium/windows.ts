/** The program's windows, and the pop-ups that its pages were allowed to open. */
import type { DesktopWindowOptions } from "../desktop";
import { type ChromiumWindow, createWindow, type OpenedPage, type WindowSurroundings } from "./window";

export interface Windows {
  readonly all: ReadonlySet<ChromiumWindow>;
  create(options: DesktopWindowOptions): ChromiumWindow;
  /** A page opened another one: it becomes a window, or goes before it has shown anything. */
  enterPopUp(popUp: OpenedPage): void;
  withPage(targetId: string): ChromiumWindow | undefined;
}

export function createWindows(surroundings: WindowSurroundings, onClosed: () => void): Windows {
  const all = new Set<ChromiumWindow>();
  let last = 0;

  function create(options: DesktopWindowOptions, popUp?: OpenedPage): ChromiumWindow {
    last += 1;
    const window = createWindow({
      id: last,
      options,
      surroundings,
      popUp,
      onClosed() {
        all.delete(window);
        onClosed();
      },
    });
    all.add(window);
    options.parent?.once("closed", window.destroy);
    return window;
  }

  const withPage = (targetId: string) => [...all].find((window) => window.target()?.id === targetId);

  return {
    all,
    create: (options) => create(options),
    withPage,
    enterPopUp(popUp) {
      const { browser, target } = popUp;
      const opener = withPage(target.openerId ?? "");
      const request = opener?.webContents.takeAllowedPopUp();
      if (!opener || !request) {
        browser.session.send("Target.closeTarget", { targetId: target.id }).catch(() => {});
        return;
      }
      const { width, height, x, y, minWidth, minHeight, title } = request.options;
      const { session } = opener;
      const window = create(
        { width, height, x, y, minWidth, minHeight, title, parent: opener, webPreferences: { session } },
        popUp,
      );
      const note = () => opener.webContents.noteCreatedWindow(window, request.details);
      window.webContents.tools().then(note, note);
    },
  };
}
