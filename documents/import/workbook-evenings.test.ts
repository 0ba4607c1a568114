/** Random evenings with an exported workbook: whatever somebody writes on any of its sheets comes in, and nothing else changes. */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { randomCases } from "../../shared/testing/random-cases";
import { type Edit, editWorkbook, type Line, takeOver } from "../testing/edited-tables";
import { planImport } from "./decide/plan";

type Means = (record: MediaRecord, text: string) => unknown;
const own =
  (field: keyof MediaRecord): Means =>
  (record, text) =>
    Object.assign(record, { [field]: text });
const detail =
  (part: "book" | "video", field: string): Means =>
  (record, text) =>
    Object.assign(record, { [part]: { ...record[part], [field]: text } });
const song =
  (place: number, field: keyof MediaTrack): Means =>
  ({ tracks }, text) =>
    Object.assign(tracks[place] ?? {}, { [field]: text });

/** Where somebody writes, in which of the medium's lines there, and what it means. */
const cells: readonly [id: string, sheet: string, line: number, column: string, means: Means][] = [
  ["cd", "Tonträger", 0, "Albumtitel", own("title")],
  ["cd", "Tonträger", 0, "Notizen", own("notes")],
  ["cd", "Titel", 0, "Liedtitel", song(0, "title")],
  ["cd", "Titel", 1, "Liednummer", song(1, "position")],
  ["cd", "Titel", 3, "Laufzeit", song(3, "duration")],
  ["vc", "Tonträger", 0, "Suchjahr", own("year")],
  ["vc", "Titel", 2, "Liedtitel", song(2, "title")],
  ["vc", "Videokassetten", 0, "Hauptdarsteller", song(0, "lead_actor")],
  ["vc", "Videokassetten", 1, "Inhaltstitel", song(1, "title")],
  ["vc", "Videokassetten", 1, "Bandtyp / Laufzeit", detail("video", "tape_type")],
  ["vc", "Videokassetten", 2, "Kassettenbezeichnung", own("title")],
  ["b", "Tonträger", 0, "Albuminterpret", detail("book", "author")],
  ["b", "Bücher - Comics", 0, "Titel", own("title")],
  ["b", "Bücher - Comics", 0, "Verlag", detail("book", "publisher")],
];
const sheets = {
  Tonträger: "Albumtitel",
  Titel: "Liedtitel",
  Videokassetten: "Inhaltstitel",
  "Bücher - Comics": "Titel",
};

const evenings = fc.record({
  written: fc.uniqueArray(fc.nat(cells.length - 1), { maxLength: 6 }),
  /** What changes in the program until the workbook comes in. */
  meanwhile: fc.uniqueArray(fc.nat(cells.length - 1), { maxLength: 4 }),
  sorted: fc.subarray(Object.keys(sheets)),
  hasIds: fc.boolean(),
});

function makeItems(hasIds: boolean): MediaRecord[] {
  const songs = (...titles: string[]) =>
    titles.map((title, place) => ({
      title,
      position: `${place + 1}`,
      duration: "3:07",
      ...(hasIds && { id: `s${place}` }),
    }));
  const [film = {}, ...clips] = songs("Der Film", "Intro", "Intro");
  return [
    medium("cd", { title: "Kreise", position: "1", tracks: songs("Intro", "0815", "Intro", "Ende") }),
    medium("vc", {
      kind: "VC",
      title: "Abende",
      position: "2",
      video: { tape_type: "E-180" },
      tracks: [{ ...film, video_kind: "film", lead_actor: "Cora" } as MediaTrack, ...clips],
    }),
    medium("b", { kind: "Buch", title: "Das Haus", position: "3", book: { author: "Dora" } }),
  ];
}

test("an evening with a workbook comes back as just that evening's work, and costs nothing the next time", async () => {
  const property = fc.asyncProperty(evenings, async ({ written, meanwhile, sorted, hasIds }) => {
    const items = makeItems(hasIds);
    const now = structuredClone(items);
    const change = (records: readonly MediaRecord[], number: number, year: number) => {
      const [id, , , , means] = cells[number] as (typeof cells)[number];
      means(records.find((record) => record.id === id) as MediaRecord, `${year + number}`);
    };
    for (const number of meanwhile) change(now, number, 1940);
    const expected = structuredClone(now);
    for (const number of written) change(expected, number, 1970);
    const edits = Object.entries(sheets).map(([sheet, title]): [string, Edit] => {
      const edit = (lines: Line[]) => {
        const before = [...lines];
        for (const number of written) {
          const [id, name, place, column] = cells[number] as (typeof cells)[number];
          const line = before.filter((one) => Object.values(one).includes(id))[place];
          if (name === sheet && line) line[column] = `${1970 + number}`;
        }
        if (sorted.includes(sheet))
          lines.sort((one, other) => ((one[title] ?? "") < (other[title] ?? "") ? -1 : 1));
      };
      return [sheet, edit];
    });
    const source = await editWorkbook(items, Object.fromEntries(edits));
    // Who has written nothing asks what differs.
    if (written.length === 0) return;
    const after = takeOver(now, source);
    expect(after.map(({ version, ...record }) => record)).toEqual(expected);
    expect(planImport(after, source).rows.map(({ issues }) => issues)).toEqual(items.map(() => []));
  });
  await fc.assert(property, randomCases(40));
});
