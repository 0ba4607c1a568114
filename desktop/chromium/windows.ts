/** The program's windows, and the pop-ups that its pages were allowed to open. */
import type { DesktopWindow, DesktopWindowOptions } from "../desktop";
import { type ChromiumWindow, createWindow, type OpenedPage, type WindowSurroundings } from "./window";

interface Windows {
  readonly all: ReadonlySet<ChromiumWindow>;
  create(options: DesktopWindowOptions): ChromiumWindow;
  /** A page opened another one: it becomes a window, or goes before it has shown anything. */
  enterPopUp(popUp: OpenedPage): void;
  withPage(targetId: string): ChromiumWindow | undefined;
}

export function createWindows(surroundings: WindowSurroundings, onClosed: () => void): Windows {
  const all = new Set<ChromiumWindow>();
  const parents = new WeakMap<ChromiumWindow, DesktopWindow | undefined>();
  let last = 0;

  function create(options: DesktopWindowOptions, popUp?: OpenedPage): ChromiumWindow {
    last += 1;
    const window = createWindow({
      id: last,
      options,
      surroundings,
      popUp,
      onClosed() {
        // One listener of each child would be one too many after ten manuals.
        for (const other of all) if (parents.get(other) === window) other.destroy();
        all.delete(window);
        onClosed();
      },
    });
    all.add(window);
    parents.set(window, options.parent);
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
