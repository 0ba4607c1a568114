/** Renders the little guest's sheets of pictures from its drawing. */
import { mkdir, readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { drawAnimal, drawFace } from "./animal";
import { colours } from "./ink";
import { sheets } from "./poses";
import { SIDE } from "./space";

/**
 * The test of the sheets counts on this number to find the cells.
 */
const COLUMNS = 4;

interface Sheet {
  /**
   * A function, so that nothing is drawn while the files are still up to date.
   */
  draw(): readonly string[];
  /** The side of a cell in pixels: as large as it is shown on most displays. */
  side: number;
}

const SHEETS: Readonly<Record<string, Sheet>> = {
  "pet-walk2000": { draw: () => sheets.walk.map(drawAnimal), side: 560 },
  "pet-rest2000": { draw: () => sheets.rest.map(drawAnimal), side: 440 },
  "pet-front2000": { draw: () => sheets.front.map(drawAnimal), side: 560 },
  "pet-impact2000": { draw: () => sheets.impact.map(drawAnimal), side: 720 },
  "pet-face2000": { draw: () => [drawFace()], side: 128 },
};

/** Gives the files that there are now. They are made again only after the drawing has changed. */
export async function writePetSheets(folder: string): Promise<string[]> {
  // Every entry beside this module counts as a source, so a change to a test also leads to new
  // sheets.
  const sources = (await readdir(import.meta.dirname)).map((name) => join(import.meta.dirname, name));
  const drawn = Math.max(...(await Promise.all(sources.map(changed))));
  const files = Object.keys(SHEETS).map((name) => join(folder, `${name}.webp`));
  const oldest = Math.min(...(await Promise.all(files.map(changed))));
  // A missing sheet has the time 0 and makes the oldest 0, so one gap redraws them all.
  if (oldest > drawn) return files;
  await mkdir(folder, { recursive: true });
  // Keys and values of an object come in the same order, so the index finds each sheet's own file.
  await Promise.all(Object.values(SHEETS).map((sheet, index) => render(sheet, files[index] as string)));
  return files;
}

async function changed(file: string): Promise<number> {
  return (await stat(file).catch(() => undefined))?.mtimeMs ?? 0;
}

async function render({ draw, side }: Sheet, file: string): Promise<void> {
  const cells = draw();
  // A single picture gets one column instead of three empty cells beside it.
  const columns = Math.min(COLUMNS, cells.length);
  const rows = Math.ceil(cells.length / columns);
  const placed = cells.map((cell, index) => {
    const [x, y] = [(index % columns) * SIDE, Math.floor(index / columns) * SIDE];
    // A nested svg has its own origin and cuts off what reaches beyond it, so no picture spills
    // into its neighbour.
    return `<svg x="${x}" y="${y}" width="${SIDE}" height="${SIDE}">${cell}</svg>`;
  });
  // The viewBox counts in drawing units and the size in pixels: with a side of 560, one unit is
  // 0.56 pixels.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${columns * side}" height="${rows * side}" viewBox="0 0 ${columns * SIDE} ${rows * SIDE}">${colours}${placed.join("")}</svg>`;
  await sharp(Buffer.from(svg)).webp({ quality: 88, alphaQuality: 95, effort: 5 }).toFile(file);
}
