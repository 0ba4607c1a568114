/** Lines stand twice in a table where somebody has copied an album, and where somebody has put two exports together. */
import { expect, test } from "vitest";
import type { MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { type Edit, editCsv, editWorkbook, type Line, takeOver } from "../testing/edited-tables";
import { CONTRARY_LINES } from "./candidate";
import { type ImportDecision, planImport } from "./decide/plan";
import { tableImportSource } from "./read-file";
import { defaultColumnMapping } from "./understand/fields";

/**
 * Positions count up from "1" and each song lasts 3:07, so the songs of one album differ only in
 * title and position.
 */
const songs = (...titles: string[]) =>
  titles.map((title, index) => ({ title, position: `${index + 1}`, duration: "3:07" }));
const items = [
  medium("a", {
    title: "Bögen",
    position: "1",
    cover: "data:image/png;base64,AAAA",
    tracks: songs("Eins", "Zwei"),
  }),
  medium("b", { title: "Kreise", position: "2", tracks: songs("Intro", "Mitte", "Ende") }),
  medium("c", { title: "Linien", position: "3" }),
];
/**
 * Hands out the line objects of the table itself, so what fill writes into them stands in the
 * table.
 */
const linesOf = (lines: readonly Line[], id: string) => lines.filter(({ Kennung }) => Kennung === id);
const fill = (lines: readonly Line[], cells: Line) => {
  for (const line of lines) Object.assign(line, cells);
};

/** The table with an older export below, or above. */
const twice =
  (change: Edit, isAbove = false): Edit =>
  (lines) => {
    // Copied before the change is made; otherwise both halves would say the same.
    const older = structuredClone(lines);
    change(lines);
    if (isAbove) lines.unshift(...older);
    else lines.push(...older);
  };

test.each<{ name: string; change: Edit; says: string }>([
  {
    name: "nothing else",
    change: () => {},
    says: "Doppelte Liedzeile in der Importdatei",
  },
  {
    name: "another title of a song",
    // The first line of "b" is its song at position 1, so one export says "Auftakt" there and the
    // other "Intro".
    change: (lines) => fill(linesOf(lines, "b").slice(0, 1), { Liedtitel: "Auftakt" }),
    says: "Doppelte Liedzeile in der Importdatei",
  },
  {
    name: "another state of the medium",
    // Just one line gets the other version; the other lines of "b" in both halves contradict it.
    change: (lines) => fill(linesOf(lines, "b").slice(0, 1), { "KF-version": "3" }),
    says: "Widersprüchliche Zeilen derselben internen Kennung",
  },
  {
    name: "another title of the album",
    // With each of its lines renamed, the changed half counts as an album of its own, which wants
    // the place where the stored "b" stands.
    change: (lines) => fill(linesOf(lines, "b"), { Albumtitel: "Neu" }),
    says: "Fach und Mediennummer sind bereits belegt. Bitte einen freien Standort eintragen.",
  },
])("where two exports in one table say $name of a medium, its card tells it", async ({ change, says }) => {
  for (const isAbove of [false, true]) {
    const source = await editCsv(items, true, twice(change, isAbove));
    const { rows, items: after } = planImport(items, source);
    const open = rows.filter(({ resolved }) => !resolved);
    expect(open.flatMap(({ issues }) => issues)).toContain(says);
    // No decisions are passed, so no row gets as far as being added or completed, and the
    // collection stays as it was.
    expect(after).toEqual(items);
  }
});

test.each(["push", "unshift"] as const)(
  "an album that was copied and only has another title is one of its own, and needs a place (%s)",
  async (insert) => {
    const copy: Edit = (lines) => {
      // Without the clone, the new title would also reach the original lines.
      const copied = structuredClone(linesOf(lines, "b"));
      fill(copied, { Albumtitel: "Kreise live" });
      lines[insert](...copied);
    };
    for (const source of [
      await editCsv(items, true, copy),
      await editWorkbook(items, { Tonträger: copy, Titel: copy }),
    ]) {
      const open = planImport(items, source).rows.filter(({ resolved }) => !resolved);
      expect(open).toMatchObject([{ status: "invalid", candidate: { album: { title: "Kreise live" } } }]);
      // The typed position replaces the copied "2", which is taken. Only then is the row no longer
      // blocked.
      const decision: ImportDecision = { action: "add", album: { position: "9" } };
      const decisions = new Map(open.map(({ candidate }) => [candidate.key, decision]));
      const after = planImport(items, source, decisions).items;
      // Media that are there keep their index and added ones go to the end, so whatever stands
      // from index 3 on came with the import.
      expect(after.slice(0, 3)).toEqual(items);
      expect(after.slice(3)).toMatchObject([
        { title: "Kreise live", tracks: songs("Intro", "Mitte", "Ende") },
      ]);
    }
  },
);

test("a song that goes to another album takes nothing along without a word", async () => {
  for (const place of [0, 1]) {
    // Only the id is rewritten: the line still says "Bögen", now under the id of "Kreise".
    const source = await editCsv(items, true, (lines) =>
      fill(linesOf(lines, "a").slice(place, place + 1), { Kennung: "b" }),
    );
    const { rows, items: after } = planImport(items, source);
    expect(after).toEqual(items);
    // The first line also has what is stored of the album that it comes from: it looks like one that was copied.
    const says = place === 0 ? "bereits belegt" : CONTRARY_LINES;
    const open = rows.filter(({ resolved }) => !resolved);
    // A list with one matcher also demands that exactly one row stays open.
    expect(open.map(({ issues }) => issues.join())).toEqual([expect.stringContaining(says)]);
  }
});

test("a line that only says another time than the one it was copied from takes no song away", async () => {
  // Nothing tells these three apart, so only their number can show that one was lost.
  const alike = Array.from({ length: 3 }, () => ({ title: "Ohne Titel", position: "", duration: "" }));
  for (const tracks of [songs("Eins"), songs("Eins", "Zwei"), alike]) {
    const albums = items.map((item) => (item.id === "b" ? { ...item, tracks } : item));
    const source = await editCsv(albums, true, (lines) =>
      lines.push({ ...linesOf(lines, "b")[0], Laufzeit: "9:09" }),
    );
    const timesOf = (from: readonly MediaTrack[] = []) => from.map(({ duration }) => duration).toSorted();
    // Index 1 is "b". "9:09" sorts behind "3:07" and the empty text, so it can simply be appended:
    // two songs of 3:07 must become 3:07, 3:07, 9:09.
    expect(timesOf(takeOver([], source)[1]?.tracks)).toEqual([...timesOf(tracks), "9:09"]);
  }
});

test("a song that somebody makes the same as another one of its album stays a song", async () => {
  const parts = ["4:05", "3:07", "3:07"].map((duration) => ({ title: "Satz", position: "", duration }));
  const work = medium("a", { title: "Werk", position: "1", tracks: parts });
  const source = await editWorkbook([work], {
    // Turns 4:05 into 3:07, after which all three lines are alike and could be mistaken for
    // repeats.
    Titel: (lines) => fill(linesOf(lines, "a").slice(0, 1), { Laufzeit: "3:07" }),
  });
  // Once into a collection that has the work, once into an empty one, where no stored songs help
  // to tell how many there are.
  for (const before of [[work], []]) {
    expect(takeOver(before, source)[0]?.tracks.map(({ duration }) => duration)).toEqual([
      "3:07",
      "3:07",
      "3:07",
    ]);
  }
});

test("tens of thousands of songs with one id and places of their own don't wait for each other", () => {
  // Comparing each line with each other one would take about 800 million comparisons (40,000 ×
  // 39,999 / 2). What matters here is the time, so the check below only asks that something comes
  // out.
  const rows = Array.from({ length: 40_000 }, (_, place) => ["a", `${place}`, "1", "Eins", "1"]);
  const headers = ["Kennung", "Fach-Nr.", "Medien-Nr.", "Liedtitel", "KlangfachCSV1"];
  const table = { name: "CSV", headers, rows };
  expect(tableImportSource(table, defaultColumnMapping(table)).candidates.length).toBeGreaterThan(0);
});
