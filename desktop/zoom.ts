/** Enlarging pages with the keys and the wheel of every browser. Electron leaves that to a menu. */
import type { WebContents } from "electron";

const STEPS: Readonly<Record<string, number>> = { "+": 0.5, "=": 0.5, "-": -0.5 };

type ZoomedPage = Pick<WebContents, "getZoomLevel" | "on" | "session" | "setZoomLevel">;

/**
 * All windows of one session grow together. Left to itself, Chromium remembers one size for the program's own pages and
 * another for the pop-ups that the player's page fills.
 */
export function addZoom(page: ZoomedPage, allPages: () => readonly ZoomedPage[]): void {
  const zoom = (level: number) => {
    for (const each of allPages()) if (each.session === page.session) each.setZoomLevel(level);
  };
  const change = (step: number) => zoom(page.getZoomLevel() + step);

  page.on("before-input-event", (event, { alt, control, key, type }) => {
    // With Alt, which AltGr brings along, these keys write other characters.
    if (type !== "keyDown" || !control || alt) return;
    const step = STEPS[key];
    if (step === undefined && key !== "0") return;
    event.preventDefault();
    if (step === undefined) zoom(0);
    else change(step);
  });
  page.on("zoom-changed", (_event, direction) => change(direction === "in" ? 0.5 : -0.5));
}
