/*
 * Draws the sheets into a temporary folder and measures the opacity of each cell. Paint must not
 * touch a cell's edge, a cell must not be empty, and on the sheets the lowest paint must lie near
 * one common height. Faults are gathered first, so that a failure names each bad picture.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import sharp from "sharp";
import { expect, onTestFinished } from "vitest";
import { linuxTest } from "../../host/testing/linux-test";
import { writePetSheets } from "./sheets";

linuxTest(
  "no picture of the guest is empty or cut off, and it stands on one line in all of them",
  async () => {
    // A new folder holds no sheets, so they are really drawn.
    const folder = mkdtempSync(join(tmpdir(), "pet-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const files = await writePetSheets(folder);
    const faults: string[] = [];
    for (const file of files) {
      const { data, info } = await sharp(file)
        .extractChannel("alpha")
        .raw()
        .toBuffer({ resolveWithObject: true });
      const name = basename(file, "2000.webp");
      const isSheet = !/impact|face/.test(name);
      // Sheets are four cells wide; impact and face are one cell.
      const side = isSheet ? info.width / 4 : info.width;
      // Up to 40 of 255 counts as empty, which passes over faint edges.
      const isPainted = (x: number, y: number) => (data[y * info.width + x] ?? 0) > 40;
      for (let cell = 0; cell < (info.width / side) * (info.height / side); cell++) {
        const [left, top] = [(cell * side) % info.width, Math.floor((cell * side) / info.width) * side];
        const line = Array.from({ length: side }, (_, index) => index);
        const isCut = line.some((at) =>
          [
            [left + at, top],
            [left + at, top + side - 1],
            [left, top + at],
            [left + side - 1, top + at],
          ].some(([x = 0, y = 0]) => isPainted(x, y)),
        );
        const lowest = line.findLast((y) => line.some((x) => isPainted(left + x, top + y))) ?? 0;
        const isInAir = name === "pet-front" && cell >= 4 && cell < 8;
        // Allows 0.855 to 0.925 of the cell's height, around the ground line at 0.88.
        const stands = !isSheet || isInAir || Math.abs(lowest / side - 0.89) < 0.035;
        if (isCut || lowest === 0 || !stands) faults.push(`${name} ${cell}: ${isCut} ${lowest / side}`);
      }
    }
    expect(faults).toEqual([]);
  },
);
