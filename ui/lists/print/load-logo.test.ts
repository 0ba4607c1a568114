/*
 * Runs loadPrintLogo1200 on pictures drawn on the spot, so it needs an environment with a real
 * canvas. One table lists files that become logos, with format and size; the other lists files
 * that are refused, with the message.
 */
import { expect, test } from "vitest";
import { openPicture } from "../../shell/base/picture";
import { loadPrintLogo1200 } from "./load-logo";

/** A picture file, blank or with so many spots on each side. */
async function draw(width: number, height: number, spots = 0): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (spots > 0) {
    const image = new ImageData(spots, spots);
    // Goes through bytes, four to a pixel; the fourth, at index 3, 7 and so on, is the opacity.
    for (let index = 0; index < image.data.length; index += 1) {
      // What is half transparent can hardly be made smaller.
      const isOpaque = index % 4 === 3 && spots < width;
      image.data[index] = isOpaque ? 255 : Math.random() * 256;
    }
    // Stretches the spots over the whole canvas: 25 spots on 900 pixels are 36 pixels wide each.
    context?.drawImage(await createImageBitmap(image), 0, 0, width, height);
  }
  return canvas.convertToBlob({ type: "image/png" });
}

// The longest side shrinks to 600 and the other keeps pace: 1200 by 300 becomes 600 by 150.
test.each<[what: string, width: number, height: number, spots: number, type: RegExp, size: number[]]>([
  ["a small one as it is", 100, 50, 0, /^data:image\/png/, [100, 50]],
  ["a wide one smaller", 1200, 300, 0, /^data:image\/png/, [600, 150]],
  ["a photograph in a lighter format", 900, 900, 25, /^data:image\/webp/, [600, 600]],
])("a logo is kept small: %s", async (_, width, height, spots, type, size) => {
  const logo = await loadPrintLogo1200(await draw(width, height, spots));
  expect(logo).toMatch(type);
  expect(logo.length).toBeLessThanOrEqual(64_000);
  // The limit is ample, as 600 by 600 is 360,000 pixels.
  const picture = await openPicture(logo, 1_000_000);
  expect([picture.naturalWidth, picture.naturalHeight]).toEqual(size);
});

// Files are made by functions, so drawing waits until the test runs. The large file is one byte
// over 5 MB, and 8000 by 6000 makes 48 million pixels, above the 40 million allowed.
test.each<[what: string, file: () => Blob | Promise<Blob>, message: string]>([
  [
    "another type",
    () => new Blob(["GIF89a"], { type: "image/gif" }),
    "Bitte ein PNG-, JPEG- oder WebP-Logo bis 5 MB wählen.",
  ],
  [
    "a large file",
    () => new Blob([new Uint8Array(5_242_881)], { type: "image/png" }),
    "Bitte ein PNG-, JPEG- oder WebP-Logo bis 5 MB wählen.",
  ],
  ["no picture", () => new Blob(["text"], { type: "image/png" }), "Logo konnte nicht geladen werden."],
  [
    "a picture of nothing but detail",
    () => draw(600, 600, 600),
    "Logo ist zu groß. Bitte eine kleinere Bilddatei wählen.",
  ],
  ["too many pixels", () => draw(8000, 6000), "Logo konnte nicht geladen werden."],
])("%s is no logo", async (_, file, message) => {
  await expect(loadPrintLogo1200(await file())).rejects.toThrow(message);
});
