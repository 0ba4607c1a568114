import type { ImageInfo } from "./info";

const LONGEST_SIDE = 8192;
const MOST_PIXELS = 16_000_000;

/** A small file may hold a picture that no memory can. Its header tells the size before anything is decoded. */
export function isPossibleCover({ width, height }: Pick<ImageInfo, "width" | "height">): boolean {
  return Math.max(width, height) <= LONGEST_SIDE && width * height <= MOST_PIXELS;
}

/** The picture as a JPEG whose longer side has exactly so many pixels. Fails for what can't be decoded. */
export async function scaleToJpeg(
  bytes: Uint8Array,
  longestSide: number,
  quality: number,
): Promise<Buffer<ArrayBufferLike>> {
  // Loaded when the first picture comes: the program starts without it.
  const { default: sharp } = await import("sharp");
  return sharp(bytes, { limitInputPixels: MOST_PIXELS })
    .autoOrient()
    .resize({ width: longestSide, height: longestSide, fit: "inside" })
    .flatten({ background: "#fff" })
    .jpeg({ quality })
    .toBuffer();
}
