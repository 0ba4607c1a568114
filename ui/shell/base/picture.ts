/** Reading pictures and making them small enough to store. */
import { CodedError } from "../../../shared/errors";
import { loadableAddress } from "./address";

/** A decoded picture or a drawing made from one. */
type Picture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

/**
 * Opens a picture file, or the address of one. Fails with the code `unreadable`, or with `too_large` when it has more
 * pixels than allowed; that is known before anything is decoded.
 */
export async function openPicture(source: Blob | string, maxPixels: number): Promise<HTMLImageElement> {
  const address = typeof source === "string" ? loadableAddress(source) : URL.createObjectURL(source);
  try {
    const image = new Image();
    // Without it, a drawing of a picture from elsewhere could not be exported.
    image.crossOrigin = "anonymous";
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = () => reject(new CodedError("unreadable", "Picture not readable"));
      image.src = address;
    });
    const pixels = image.naturalWidth * image.naturalHeight;
    if (pixels === 0) throw new CodedError("unreadable", "Picture without a size");
    if (pixels > maxPixels) throw new CodedError("too_large", "Picture has too many pixels");
    return image;
  } finally {
    if (typeof source !== "string") URL.revokeObjectURL(address);
  }
}

/** Draws a picture with at most this many pixels on its longer side, never enlarged; on white unless told otherwise. */
export function drawPicture(picture: Picture, longestSide: number, background = "#fff"): HTMLCanvasElement {
  const width = picture instanceof HTMLImageElement ? picture.naturalWidth : picture.width;
  const height = picture instanceof HTMLImageElement ? picture.naturalHeight : picture.height;
  const scale = Math.min(1, longestSide / Math.max(width, height));
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext("2d");
  if (!context) throw new CodedError("no_surface", "No drawing surface");
  context.imageSmoothingQuality = "high";
  context.fillStyle = background;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

export interface PictureEncoding {
  longestSide: number;
  type: "image/jpeg" | "image/png" | "image/webp";
  quality?: number;
}

/**
 * The picture as a data address: the first of the encodings that keeps to the length limit, otherwise the last one,
 * whose length is for the caller to judge. JPEG stands on white; the other types keep what is transparent.
 */
export function encodePicture(
  picture: Picture,
  encodings: Iterable<PictureEncoding>,
  maxCharacters: number,
): string {
  let address = "";
  for (const { longestSide, type, quality } of encodings) {
    const drawing = drawPicture(picture, longestSide, type === "image/jpeg" ? "#fff" : "transparent");
    address = drawing.toDataURL(type, quality);
    if (address.length <= maxCharacters) break;
  }
  return address;
}
