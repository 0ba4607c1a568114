/** Where a window opens, so that it can be seen and taken hold of on the displays of today. */
import type { DesktopScreen, Display, Rectangle } from "../../desktop/desktop";
import { centreIn, displayBounds, fitInto, sameRect, validRect } from "./displays";
import type { WindowPlacement110 } from "./layout-file";

/** Where a window opens. */
export interface RestoredPlacement110 {
  options: Rectangle;
  fullscreen: boolean;
  maximized: boolean;
}

/** Without a position a window opens in the middle of the display. */
export type FallbackPlace = Pick<Rectangle, "width" | "height"> & Partial<Rectangle>;

interface RestoredPlaceOptions {
  screen: DesktopScreen;
  fallback: FallbackPlace;
  /** What is remembered. */
  prior: Partial<WindowPlacement110> | undefined;
  /** The user confirmed this place for these very displays. */
  exact: boolean;
}

export function restoredPlace({
  exact,
  fallback,
  prior,
  screen,
}: RestoredPlaceOptions): RestoredPlacement110 {
  const known = validRect(prior?.bounds) ? prior.bounds : undefined;
  const bounds = known ?? { ...fallback, x: fallback.x || 0, y: fallback.y || 0 };
  const matching = screen.getDisplayMatching(bounds);
  const isSaved =
    exact && prior?.displayBounds
      ? (display: Display) => sameRect(displayBounds(display), prior.displayBounds)
      : ({ id }: Display) => id === prior?.displayId;
  const target = screen.getAllDisplays().find(isSaved) ?? matching;
  const fullscreen = prior?.fullscreen === true;
  const maximized = prior?.maximized === true;
  const staysOnDisplay = !(fullscreen || maximized) || matching.id === target.id;
  if (exact && isTitleBarVisible(screen, bounds) && staysOnDisplay) {
    return { options: bounds, fullscreen, maximized };
  }
  const { workArea } = target;
  const hasPlace = known !== undefined || Number.isInteger(fallback.x);
  const options = hasPlace ? fitInto(workArea, bounds) : centreIn(workArea, bounds);
  return { options, fullscreen, maximized };
}

/** Enough of the title bar to take hold of it. */
function isTitleBarVisible(screen: DesktopScreen, { width, x, y }: Rectangle): boolean {
  return screen.getAllDisplays().some(({ workArea: area }) => {
    const isBeside = x < area.x + area.width - 40 && x + width > area.x + 40;
    return isBeside && y >= area.y && y < area.y + area.height - 24;
  });
}
