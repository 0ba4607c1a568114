/** Renders the program's drawings into the picture files that windows, shortcuts and pages show. */
import { mkdir, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import sharp from "sharp";

/** Targets in the host's own files; an icon file holds several widths. */
const PICTURES: { drawing: string; target: string; widths: number[] }[] = [
  { drawing: "klangfach.svg", target: "assets/klangfach.png", widths: [512] },
  { drawing: "klangfach.svg", target: "assets/klangfach-desktop.ico", widths: [16, 24, 32, 48, 64, 256] },
];

/** Gives the files that there are now; one that is newer than its drawing stays as it is. */
export async function drawPictures(drawings: string, hostFolder: string): Promise<string[]> {
  const tableChanged = await changed(fileURLToPath(import.meta.url));
  return Promise.all(
    PICTURES.map(async ({ drawing, target, widths }) => {
      const source = join(drawings, drawing);
      const file = join(hostFolder, target);
      if ((await changed(file)) > Math.max(await changed(source), tableChanged)) return file;
      const images = await Promise.all(widths.map((width) => render(source, width, target)));
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, target.endsWith(".ico") ? iconFile(widths, images) : Buffer.concat(images));
      return file;
    }),
  );
}

async function changed(file: string): Promise<number> {
  return (await stat(file).catch(() => undefined))?.mtimeMs ?? 0;
}

function render(source: string, width: number, target: string): Promise<Buffer> {
  const picture = sharp(source, { density: 300 }).resize({ width });
  return (target.endsWith(".webp") ? picture.webp({ quality: 90 }) : picture.png()).toBuffer();
}

/** A Windows icon file: a directory of the square PNG images that follow it. */
function iconFile(widths: number[], images: Buffer[]): Buffer {
  const directory = Buffer.alloc(6 + 16 * images.length);
  directory.writeUInt16LE(1, 2);
  directory.writeUInt16LE(images.length, 4);
  let offset = directory.length;
  images.forEach((image, index) => {
    const row = 6 + 16 * index;
    const width = widths[index] ?? 0;
    // One byte each for width and height, in which 0 stands for 256.
    directory.writeUInt8(width % 256, row);
    directory.writeUInt8(width % 256, row + 1);
    directory.writeUInt16LE(1, row + 4);
    directory.writeUInt16LE(32, row + 6);
    directory.writeUInt32LE(image.length, row + 8);
    directory.writeUInt32LE(offset, row + 12);
    offset += image.length;
  });
  return Buffer.concat([directory, ...images]);
}
