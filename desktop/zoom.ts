/** Enlarging a page with the keys and the wheel of every browser. Electron leaves that to a menu. */
import type { WebContents } from "electron";

const STEPS: Readonly<Record<string, number>> = { "+": 0.5, "=": 0.5, "-": -0.5 };

export function addZoom(page: Pick<WebContents, "getZoomLevel" | "on" | "setZoomLevel">): void {
  const change = (step: number) => page.setZoomLevel(page.getZoomLevel() + step);

  page.on("before-input-event", (event, { alt, control, key, type }) => {
    // With Alt, which AltGr brings along, these keys write other characters.
    if (type !== "keyDown" || !control || alt) return;
    const step = STEPS[key];
    if (step === undefined && key !== "0") return;
    event.preventDefault();
    if (step === undefined) page.setZoomLevel(0);
    else change(step);
  });
  page.on("zoom-changed", (_event, direction) => change(direction === "in" ? 0.5 : -0.5));
}
