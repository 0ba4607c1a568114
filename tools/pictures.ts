/** Renders the program's drawings into the picture files that windows, shortcuts and pages show. */
import { mkdir, readFile, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import sharp from "sharp";

interface Picture {
  drawing: string;
  /** In the host's own files. */
  target: string;
  /** An icon file holds the picture in several widths. */
  widths: number[];
  /** Colour of a drawing in one ink, where it differs from the drawing's own. */
  ink?: string;
}

const PICTURES: Picture[] = [
  { drawing: "klangfach.svg", target: "assets/klangfach.png", widths: [512] },
  { drawing: "klangfach.svg", target: "assets/klangfach-desktop.ico", widths: [16, 24, 32, 48, 64, 256] },
  { drawing: "klangfach.svg", target: "web/klangfach.png", widths: [256] },
  { drawing: "crest.svg", target: "web/wappen.png", widths: [600] },
  { drawing: "crest.svg", target: "web/wappen-weiss.png", widths: [600], ink: "#fff" },
  { drawing: "crest.svg", target: "web/player-crest.webp", widths: [300] },
  { drawing: "crest.svg", target: "web/player-crest-light-ink.webp", widths: [300], ink: "#fff" },
];

/** Gives the files that there are now; one that is newer than its drawing stays as it is. */
export async function drawPictures(drawings: string, hostFolder: string): Promise<string[]> {
  const tableChanged = await changed(fileURLToPath(import.meta.url));
  return Promise.all(
    PICTURES.map(async (picture) => {
      const source = join(drawings, picture.drawing);
      const file = join(hostFolder, picture.target);
      if ((await changed(file)) > Math.max(await changed(source), tableChanged)) return file;
      const images = await render(await readFile(source, "utf8"), picture);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, file.endsWith(".ico") ? iconFile(picture.widths, images) : Buffer.concat(images));
      return file;
    }),
  );
}

async function changed(file: string): Promise<number> {
  return (await stat(file).catch(() => undefined))?.mtimeMs ?? 0;
}

function render(drawing: string, { target, widths, ink }: Picture): Promise<Buffer[]> {
  const source = Buffer.from(ink ? drawing.replaceAll("currentColor", ink) : drawing);
  return Promise.all(
    widths.map((width) => {
      const image = sharp(source, { density: 300 }).resize({ width });
      return (target.endsWith(".webp") ? image.webp({ quality: 90 }) : image.png()).toBuffer();
    }),
  );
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
