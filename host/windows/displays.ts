/** Displays and rectangles, as the places of windows are kept by them. */
import type { DesktopScreen, Display, Rectangle } from "../../desktop/desktop";
import { isPlainRecord } from "../../shared/json";

const FARTHEST = 100_000;
const LEAST = { width: 250, height: 200 };

export function validRect(value: unknown): value is Rectangle {
  if (!isPlainRecord(value)) return false;
  const { height, width, x, y } = value;
  const isWithin = (side: unknown) => Number.isSafeInteger(side) && Math.abs(side as number) <= FARTHEST;
  return (
    [x, y, width, height].every(isWithin) &&
    (width as number) >= LEAST.width &&
    (height as number) >= LEAST.height
  );
}

export function sameRect(a: Partial<Rectangle> | undefined, b: Partial<Rectangle> | undefined): boolean {
  return a?.x === b?.x && a?.y === b?.y && a?.width === b?.width && a?.height === b?.height;
}

export function displayBounds({ bounds, workArea }: Display): Rectangle {
  return bounds ?? workArea;
}

/** Names an arrangement of displays; with their ids, one of these very displays. */
export function topology(screen: Pick<DesktopScreen, "getAllDisplays">, withIds: boolean): string {
  const texts = screen.getAllDisplays().map((display) => {
    const { height, width, x, y } = displayBounds(display);
    const values = [x, y, width, height, display.scaleFactor || 1, display.rotation || 0];
    return (withIds ? [display.id, ...values] : values).join(":");
  });
  return texts.sort((a, b) => (a < b ? -1 : Number(a > b))).join("|");
}

/** As large as the area allows, and wholly inside it. */
export function fitInto(area: Rectangle, { height, width, x, y }: Rectangle): Rectangle {
  const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
  return {
    x: Math.max(area.x, Math.min(x, area.x + area.width - size.width)),
    y: Math.max(area.y, Math.min(y, area.y + area.height - size.height)),
    ...size,
  };
}

export function centreIn(area: Rectangle, size: Pick<Rectangle, "width" | "height">): Rectangle {
  const width = Math.min(size.width, area.width);
  const height = Math.min(size.height, area.height);
  return {
    x: area.x + Math.floor((area.width - width) / 2),
    y: area.y + Math.floor((area.height - height) / 2),
    width,
    height,
  };
}
