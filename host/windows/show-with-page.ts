/** Shows a window with its page in it, and not empty before. */
import { setTimeout as wait } from "node:timers/promises";
import type { DesktopWindow } from "../../desktop/desktop";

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
  await Promise.race([drawn, wait(LONGEST_DRAWING_MS, undefined, { ref: false })]);
  // One that was minimised meanwhile isn't visible either, and stays out of the way.
  if (!window.isDestroyed() && !window.isVisible() && !window.isMinimized()) window.show();
}
