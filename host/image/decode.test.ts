import sharp from "sharp";
import { expect, test } from "vitest";
import { decodeImage } from "./decode";

test("a picture is whole when it decodes to the size that its header promises", async () => {
  const picture = sharp({ create: { width: 40, height: 30, channels: 3, background: "teal" } });
  for (const format of ["jpeg", "png", "webp"] as const) {
    expect(await decodeImage(await picture.toFormat(format).toBuffer())).toEqual({
      mime: `image/${format}`,
      width: 40,
      height: 30,
    });
  }
  const png = await picture.png().toBuffer();
  await expect(decodeImage(png.subarray(0, 60))).rejects.toThrow("Invalid image");
  await expect(decodeImage(await picture.gif().toBuffer())).rejects.toThrow("Invalid image");
});

test("a small file that would unpack to a huge picture is not decoded", async () => {
  const huge = sharp({ create: { width: 4001, height: 4001, channels: 3, background: "teal" } });
  await expect(decodeImage(await huge.png().toBuffer())).rejects.toThrow("Invalid image");
});
