/**
 * The Chromium processes of the program: one with the windows that a person sees and, started only when needed,
 * one without a display for pages in memory.
 */
import type { Rectangle } from "../desktop";
import { type Browser, type BrowserOptions, launchBrowser } from "./browser";
import { chromiumFolder } from "./profile-folder";
import type { ChromiumSession } from "./session";
import type { OpenedPage } from "./window";

interface BrowsersOptions extends Omit<BrowserOptions, "folder" | "onEnd" | "onPopUp" | "storageFolder"> {
  programDirectory: string;
  onPopUp(popUp: OpenedPage): void;
  onPageEnd(targetId: string): void;
  /** Chromium ended although nobody asked it to. */
  onLoss(): void;
}

export function createBrowsers(options: BrowsersOptions) {
  const { programDirectory, headless } = options;
  const contexts = new Map<ChromiumSession, Promise<string>>();
  const running = new Map<string, Promise<Browser>>();
  /**
   * Without its storage the program can only say why, even while another one runs. So it mustn't wait for the
   * folder that the other one's windows use.
   */
  let seen = "messages";
  let storageFolder: string | undefined;
  let isClosing = false;

  async function launch(purpose: string, headless: boolean): Promise<Browser> {
    const browser = await launchBrowser({
      ...options,
      headless,
      folder: chromiumFolder(programDirectory, purpose),
      storageFolder: purpose === "seen" ? storageFolder : undefined,
      onPopUp: (target) => options.onPopUp({ browser, target }),
      onEnd() {
        running.delete(purpose);
        if (!isClosing) options.onLoss();
      },
    });
    browser.session.on("Target.targetDestroyed", ({ targetId }) => options.onPageEnd(targetId));
    await refusePermissions(browser);
    return browser;
  }

  function get(purpose: string): Promise<Browser> {
    const known = running.get(purpose);
    if (known) return known;
    const browser = launch(purpose, headless || purpose === "unseen");
    running.set(purpose, browser);
    browser.catch(() => running.delete(purpose));
    return browser;
  }

  async function createContext(browser: Browser): Promise<string> {
    const { browserContextId } = await browser.session.send("Target.createBrowserContext");
    await refusePermissions(browser, browserContextId);
    return browserContextId;
  }

  return {
    /** The one with the windows. */
    seen: () => get(seen),
    /** Lets the pages' storage lie in this folder; Chromium must not be running yet. */
    storeIn(folder: string) {
      if (running.has(seen)) throw new Error("Page storage must be set before the first window");
      seen = "seen";
      storageFolder = folder;
    },
    async openPage(session: ChromiumSession, bounds: Rectangle): Promise<OpenedPage> {
      const browser = await get(session.inMemory && !headless ? "unseen" : seen);
      if (!session.inMemory) return { browser, target: await browser.openWindow(bounds) };
      const context = contexts.get(session) ?? createContext(browser);
      contexts.set(session, context);
      return { browser, target: await browser.openWindow(bounds, await context) };
    },
    async close() {
      isClosing = true;
      await Promise.allSettled([...running.values()].map(async (browser) => (await browser).close()));
    },
  };
}

async function refusePermissions({ session }: Browser, browserContextId?: string): Promise<void> {
  await session.send("Browser.grantPermissions", { permissions: [], browserContextId });
  await session.send("Browser.setDownloadBehavior", { behavior: "deny", browserContextId });
}
