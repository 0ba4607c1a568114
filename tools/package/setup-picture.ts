/** The picture beside the last page of the set-up program. */
import sharp from "sharp";

/** Twice the size at which Windows shows it, for sharp screens. */
const [WIDTH, HEIGHT] = [328, 628];
const ICON = 200;
const BACKGROUND = "#1f1a33";
const HEADER_BYTES = 54;

/** The only kind of picture that the set-up program reads: a bitmap without compression, its last row first. */
export async function setupPicture(icon: string): Promise<Buffer> {
  const place = { left: (WIDTH - ICON) / 2, top: (HEIGHT - ICON) / 2 };
  const picture = await sharp({
    create: { width: WIDTH, height: HEIGHT, channels: 3, background: BACKGROUND },
  })
    .composite([{ input: await sharp(icon).resize(ICON).toBuffer(), ...place }])
    .png()
    .toBuffer();
  const pixels = await sharp(picture)
    .flip()
    .removeAlpha()
    // Blue stands before green and red.
    .recomb([
      [0, 0, 1],
      [0, 1, 0],
      [1, 0, 0],
    ])
    .raw()
    .toBuffer();
  const header = Buffer.alloc(HEADER_BYTES);
  header.write("BM");
  header.writeUInt32LE(HEADER_BYTES + pixels.length, 2);
  header.writeUInt32LE(HEADER_BYTES, 10);
  header.writeUInt32LE(HEADER_BYTES - 14, 14);
  header.writeInt32LE(WIDTH, 18);
  header.writeInt32LE(HEIGHT, 22);
  header.writeUInt16LE(1, 26);
  header.writeUInt16LE(24, 28);
  return Buffer.concat([header, pixels]);
}
