/** Whatever cell of the program's own tables somebody writes into: it comes in, or the person is told. */
import { expect, test } from "vitest";
import type { MediaRecord } from "../../records/record";
import { medium } from "../../records/testing/media";
import { type Edit, editCsv, editWorkbook, type Line } from "../testing/edited-tables";
import type { ImportSource1010 } from "./candidate";
import { type ImportDecision, planImport } from "./decide/plan";

const song = { title: "Eins", position: "1", duration: "3:07" };
const items: readonly MediaRecord[] = [
  medium("a", { title: "Kreise", position: "1", tracks: [song] }),
  medium("b", { kind: "VC", title: "Abende", position: "2", video: { tape_type: "E-180" }, tracks: [song] }),
  medium("c", { kind: "VC", title: "Leer", position: "3" }),
  medium("d", { kind: "Buch", title: "Das Haus", position: "4", book: { author: "Dora", isbn: "3-16" } }),
];
const WRITTEN = "77";

/** Whether the file changes anything, or says why not. */
function isNoticed({ candidates, warnings }: Pick<ImportSource1010, "candidates" | "warnings">): boolean {
  const { rows } = planImport(items, { candidates });
  if (warnings.length > 0 || rows.some(({ issues }) => issues.length > 0)) return true;
  const update: ImportDecision = { action: "update" };
  return (
    planImport(items, { candidates }, new Map(rows.map((row) => [row.candidate.key, update]))).updated > 0
  );
}

/** The cells that people see, by their line and title. */
function shownCells(lines: readonly Line[]) {
  const isShown = (title: string) => !/^(?:KF|Klangfach|Kennung$)/.test(title);
  return lines.flatMap((line, place) =>
    Object.keys(line)
      .filter(isShown)
      .map((title) => ({ place, title })),
  );
}

const sheets = ["Tonträger", "Titel", "Bücher - Comics", "Videokassetten"];

test.each([
  { name: "a text table", read: (change: Edit) => editCsv(items, true, change) },
  ...sheets.map((name) => ({ name, read: (change: Edit) => editWorkbook(items, { [name]: change }) })),
])("nothing that somebody writes into a cell is lost without a word: $name", async ({ read }) => {
  let cells: ReturnType<typeof shownCells> = [];
  const untouched = await read((lines) => {
    cells = shownCells(lines);
  });
  expect(isNoticed(untouched)).toBe(false);
  const lost = [];
  for (const { place, title } of cells) {
    const source = await read((lines) => {
      const line = lines[place];
      if (line) line[title] = WRITTEN;
    });
    if (!isNoticed(source)) lost.push(`${title} ${place}`);
  }
  expect(cells.length).toBeGreaterThan(10);
  expect(lost).toEqual([]);
});
