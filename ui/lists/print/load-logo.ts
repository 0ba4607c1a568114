/*
 * Turns a picture file into a data URL short enough to store, or throws an error with a German
 * message. Type and file size are checked before the picture is opened, and the result is checked
 * once more.
 */
import { isPrintLogoDataUrl } from "../../../records/settings/print-template";
import { encodePicture, openPicture, type PictureEncoding } from "../../shell/base/picture";

const TYPES: ReadonlySet<string> = new Set(["image/png", "image/jpeg", "image/webp"]);
const MOST_BYTES = 5 * 1024 * 1024;
export const MOST_LOGO_PIXELS = 40_000_000;
/**
 * Counts characters of the data URL; base64 takes four for three bytes, so the picture has just
 * under 48,000 bytes.
 */
const MOST_CHARACTERS = 64_000;

/**
 * Sixteen attempts from large to small: at each size PNG first, then WebP with falling quality.
 */
const ENCODINGS = [600, 480, 360, 240].flatMap((longestSide): PictureEncoding[] => [
  { longestSide, type: "image/png" },
  ...[0.88, 0.72, 0.55].map((quality) => ({ longestSide, type: "image/webp" as const, quality })),
]);

/** A picture file as a logo: small, because every printed list and every backup carries it. */
export async function loadPrintLogo1200(file: Blob): Promise<string> {
  if (!TYPES.has(file.type) || file.size > MOST_BYTES) {
    throw new Error("Bitte ein PNG-, JPEG- oder WebP-Logo bis 5 MB wählen.");
  }
  let logo: string;
  try {
    logo = encodePicture(await openPicture(file, MOST_LOGO_PIXELS), ENCODINGS, MOST_CHARACTERS);
  } catch {
    throw new Error("Logo konnte nicht geladen werden.");
  }
  // Stands outside the try, or its message would be replaced by the one above.
  if (logo.length > MOST_CHARACTERS || !isPrintLogoDataUrl(logo)) {
    throw new Error("Logo ist zu groß. Bitte eine kleinere Bilddatei wählen.");
  }
  return logo;
}
