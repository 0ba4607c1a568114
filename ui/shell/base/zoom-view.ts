/** How a picture lies in its frame: `scale` from 1 to 5, `x` and `y` in screen pixels off the middle. */
export interface ZoomView {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}

export const initialZoomView: ZoomView = { scale: 1, x: 0, y: 0 };

/** Keeps the picture's edges outside the frame; a picture that fits into it can't be moved. */
export function clampZoomView(
  view: ZoomView,
  imageWidth: number,
  imageHeight: number,
  frameWidth: number,
  frameHeight: number,
): ZoomView {
  const scale = clamp(finiteOr(view.scale, 1), 1, 5);
  const farthestX = Math.max(0, (imageWidth * scale - frameWidth) / 2);
  const farthestY = Math.max(0, (imageHeight * scale - frameHeight) / 2);
  return {
    scale,
    x: clamp(finiteOr(view.x, 0), -farthestX, farthestX),
    y: clamp(finiteOr(view.y, 0), -farthestY, farthestY),
  };
}

function finiteOr(value: number, otherwise: number): number {
  return Number.isFinite(value) ? value : otherwise;
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}
