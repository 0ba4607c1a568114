/*
 * Draws small test pictures, sends them through opening, scaling and encoding, and judges the
 * results by size and by single pixels. The half red, half transparent picture shows in one
 * drawing both whether the content survived and what lies behind it. The last test covers the
 * rewriting of addresses on its own.
 */
import { expect, test } from "vitest";
import { loadableAddress } from "./address";
import { drawPicture, encodePicture, openPicture } from "./picture";

/** A PNG whose left half is red and whose right half is transparent. */
async function halfRed(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d") as OffscreenCanvasRenderingContext2D;
  context.fillStyle = "#f00";
  // The right half is never painted, so its pixels keep an alpha of zero.
  context.fillRect(0, 0, width / 2, height);
  return canvas.convertToBlob();
}

/**
 * Red, green, blue and alpha of one pixel in the top row; an empty list when there is no context.
 */
function pixel(drawing: HTMLCanvasElement, x: number): number[] {
  return [...(drawing.getContext("2d")?.getImageData(x, 0, 1, 1).data ?? [])];
}

test("a picture is made smaller, never larger, and stands on white", async () => {
  const image = await openPicture(await halfRed(1200, 300), 1_000_000);
  // The longer side goes from 1200 to 600, a scale of 0.5, so 300 becomes 150. For 5000 the scale
  // would be above 1 and is held at 1.
  const small = drawPicture(image, 600);
  const same = drawPicture(image, 5000);
  expect([small.width, small.height, same.width, same.height]).toEqual([600, 150, 1200, 300]);
  expect([pixel(small, 10), pixel(small, 590)]).toEqual([
    [255, 0, 0, 255],
    [255, 255, 255, 255],
  ]);
});

test("the first encoding within the limit is taken, else the last; only JPEG loses what is transparent", async () => {
  const image = await openPicture(await halfRed(400, 400), 1_000_000);
  const encodings = [400, 100, 10].map((longestSide) => ({ longestSide, type: "image/png" as const }));
  // With a single encoding in the list the limit of 0 doesn't matter: the last one is returned
  // even if it is too long.
  const lengths = encodings.map((encoding) => encodePicture(image, [encoding], 0).length);
  // The limit is exactly the length of the second encoding, which still counts as fitting. With a
  // limit of 10 characters none fits, and the last is taken.
  const fitting = await openPicture(encodePicture(image, encodings, lengths[1] ?? 0), 1_000_000);
  const last = await openPicture(encodePicture(image, encodings, 10), 1_000_000);
  expect([fitting.naturalWidth, last.naturalWidth]).toEqual([100, 10]);
  expect(pixel(drawPicture(fitting, 100, "transparent"), 90)).toEqual([0, 0, 0, 0]);
  const jpeg = await openPicture(
    encodePicture(image, [{ longestSide: 100, type: "image/jpeg" }], 0),
    1_000_000,
  );
  // Drawn on a transparent ground, so the white at 90, in the right half, can only come from the
  // JPEG itself.
  expect(pixel(drawPicture(jpeg, 100, "transparent"), 90)).toEqual([255, 255, 255, 255]);
});

test("what is no picture, or too large a one, is refused", async () => {
  await expect(openPicture(new Blob(["text"]), 1_000_000)).rejects.toMatchObject({ code: "unreadable" });
  // 101 by 100 makes 10,100 pixels, just over the 10,000 allowed.
  await expect(openPicture(await halfRed(101, 100), 10_000)).rejects.toMatchObject({ code: "too_large" });
});

test("only the program's own addresses are led to this page's origin", () => {
  // The second address merely begins like the program's own and must stay as it is.
  const addresses = [
    "app://klangfach/kf-cover/1?x=2",
    "app://klangfach.example/a",
    "https://example.org/a.jpg",
    "",
  ];
  expect(addresses.map(loadableAddress)).toEqual([
    `${location.origin}/kf-cover/1?x=2`,
    ...addresses.slice(1),
  ]);
});
