/** Pictures that a person took: checked, drawn, and made small enough to be kept in a record. */

import type { CoverSource } from "../../records/record";
import { LONGEST_COVER } from "../../records/validate";
import { errorCode } from "../../shared/errors";
import { drawPicture, encodePicture, openPicture, type PictureEncoding } from "../../ui/shell/base/picture";
import { loadCover } from "../covers/cover-requests";

/** A picture file, or the address of a stored picture. */
export type Photo = Blob | string;

export const PHOTO_TYPES = "image/jpeg,image/png,image/webp";
const MOST_FILE_BYTES = 16 * 1024 * 1024;
const MOST_PIXELS = 50_000_000;
const TOO_LARGE = "Das Bild ist zu groß.";
/** Phones with more of them mostly join pixels in their usual setting. */
const PHOTO_TOO_LARGE = "Das Bild ist zu groß. Stelle die Kamera auf 12 Megapixel.";

const STORED_SIDE = 900;
/** The first of them that makes the photo short enough is taken. */
const QUALITIES = [0.84, 0.76, 0.68, 0.6, 0.52, 0.44, 0.36];
const WANTED_CHARACTERS = 150_000;
const MOST_CHARACTERS = 600_000;

/** What is enough to read small print. */
const ANALYSIS_SIDE = 2400;

/** The photo on white, with at most so many pixels on its longer side. */
export async function drawPhoto(photo: Photo, longestSide = ANALYSIS_SIDE): Promise<HTMLCanvasElement> {
  // A drawing that holds a picture from elsewhere gives nothing away again.
  const source = typeof photo === "string" && /^https:/i.test(photo) ? await loadCover(photo) : photo;
  try {
    const picture = await openPicture(source, MOST_PIXELS);
    if (typeof source === "string") return drawPicture(picture, longestSide);
    // A camera's picture would stop the page for a moment; this way it is made smaller beside it.
    const scale = Math.min(1, longestSide / Math.max(picture.naturalWidth, picture.naturalHeight));
    const resizeWidth = Math.max(1, Math.round(picture.naturalWidth * scale));
    const resizeHeight = Math.max(1, Math.round(picture.naturalHeight * scale));
    return drawPicture(
      await createImageBitmap(source, { resizeWidth, resizeHeight, resizeQuality: "high" }),
      longestSide,
    );
  } catch (error) {
    const isTooLarge = errorCode(error) === "too_large";
    throw new Error(
      isTooLarge
        ? PHOTO_TOO_LARGE
        : "Foto konnte nicht gelesen werden. Wähle ein Bild als JPEG, PNG oder WebP.",
    );
  }
}

/** Where the picture came from that the person has just chosen. */
export function ownPhoto(file: File): CoverSource {
  return { provider: "Eigenes Foto", url: "", title: file.name, retrieved_at: new Date().toISOString() };
}

/** The photo as a cover that can be looked at closely. */
export function preparePhoto(file: File): Promise<string> {
  const encodings = QUALITIES.map((quality) => jpeg(STORED_SIDE, quality));
  return encodeFile(file, encodings, WANTED_CHARACTERS, MOST_CHARACTERS);
}

/** The photo as a cover among many. */
export function prepareCover(file: File): Promise<string> {
  return encodeFile(file, [jpeg(600, 0.82)], LONGEST_COVER, LONGEST_COVER);
}

function jpeg(longestSide: number, quality: number): PictureEncoding {
  return { longestSide, type: "image/jpeg", quality };
}

async function encodeFile(
  file: File,
  encodings: readonly PictureEncoding[],
  wanted: number,
  most: number,
): Promise<string> {
  if (!PHOTO_TYPES.split(",").includes(file.type)) {
    throw new Error("Bitte ein JPG-, PNG- oder WebP-Bild wählen.");
  }
  if (file.size > MOST_FILE_BYTES) throw new Error(PHOTO_TOO_LARGE);
  const drawing = await drawPhoto(file, encodings[0]?.longestSide);
  const address = encodePicture(drawing, encodings, wanted);
  if (address.length > most) throw new Error(TOO_LARGE);
  return address;
}
