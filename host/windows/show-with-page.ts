/** Shows a window with its page in it, and not empty before. */
import type { DesktopWindow } from "../../desktop/desktop";
import { waitWithin } from "../../shared/async";

/** Some windows are never told to be ready, and a program without a window looks dead. */
const LONGEST_DRAWING_MS = 1000;

/** Settles when the page is there to be seen. A page is mostly loaded before anything of it is drawn. */
export async function showWithPage(window: DesktopWindow, address: string): Promise<void> {
  const drawn = new Promise<void>((resolve) => {
    window.once("ready-to-show", () => {
      window.show();
      resolve();
    });
  });
  await window.loadURL(address);
  const timeout = { milliseconds: LONGEST_DRAWING_MS, error: () => new Error("Not drawn") };
  await waitWithin(() => drawn, { timeout }).catch(() => {});
  // One that was minimised meanwhile isn't visible either, and stays out of the way.
  if (!window.isDestroyed() && !window.isVisible() && !window.isMinimized()) window.show();
}
