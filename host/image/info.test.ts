import sharp from "sharp";
import { describe, expect, test } from "vitest";
import { imageInfo } from "./info";

const picture = sharp({ create: { width: 301, height: 17, channels: 4, background: "#80402080" } });

const kinds = {
  "baseline JPEG": ["image/jpeg", () => picture.clone().jpeg()],
  "progressive JPEG with a profile": [
    "image/jpeg",
    () => picture.clone().withMetadata({ orientation: 6 }).jpeg({ progressive: true }),
  ],
  PNG: ["image/png", () => picture.clone().png()],
  "lossless WebP": ["image/webp", () => picture.clone().webp({ lossless: true })],
  "lossy WebP": ["image/webp", () => picture.clone().removeAlpha().webp()],
  "extended WebP": ["image/webp", () => picture.clone().withMetadata({ orientation: 6 }).webp()],
} as const;

describe.each(Object.entries(kinds))("a %s", (_, [mime, encode]) => {
  test("tells its size, and a cut one tells the same or nothing", async () => {
    const bytes = await encode().toBuffer();
    const info = { mime, width: 301, height: 17 };
    expect(imageInfo(bytes)).toEqual(info);
    for (let length = 0; length < bytes.length; length++) {
      expect([undefined, info]).toContainEqual(imageInfo(bytes.subarray(0, length)));
    }
  });
});

test("every JPEG frame type counts, tables between them do not", () => {
  for (let marker = 0xc0; marker <= 0xcf; marker++) {
    const frame = [0xff, marker, 0, 11, 8, 0, 2, 0, 3, 1, 1, 0x11, 0];
    const bytes = Uint8Array.of(0xff, 0xd8, 0xff, ...frame, 0xff, 0xd9);
    const isTable = [0xc4, 0xc8, 0xcc].includes(marker);
    expect(imageInfo(bytes), marker.toString(16)).toEqual(
      isTable ? undefined : { mime: "image/jpeg", width: 3, height: 2 },
    );
  }
});

test("other data is no picture", async () => {
  expect(imageInfo(await picture.clone().gif().toBuffer())).toBeUndefined();
  expect(imageInfo(new Uint8Array(1000).fill(0xff))).toBeUndefined();
});
