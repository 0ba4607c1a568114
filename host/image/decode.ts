import { type ImageInfo, imageInfo } from "./info";

/** No cover may be larger, and a small file may unpack to any size. */
const MOST_PIXELS = 16_000_000;

/** Proves that a picture can be shown, and has the size that its header promises. */
export async function decodeImage(bytes: Uint8Array): Promise<ImageInfo> {
  const info = imageInfo(bytes);
  if (info === undefined) throw new Error("Invalid image");
  // Loaded when the first picture comes: the program starts without it.
  const { default: sharp } = await import("sharp");
  const decoded = await sharp(bytes, { failOn: "error", limitInputPixels: MOST_PIXELS })
    .raw()
    .toBuffer({ resolveWithObject: true })
    .catch((cause) => {
      throw new Error("Invalid image", { cause });
    });
  if (decoded.info.width !== info.width || decoded.info.height !== info.height) {
    throw new Error("Invalid dimensions");
  }
  return info;
}
