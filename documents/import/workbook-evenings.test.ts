/** Random evenings with an exported workbook: whatever somebody writes on any of its sheets comes in, and nothing else changes. */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { randomCases } from "../../shared/testing/random-cases";
import { type Edit, editWorkbook, type Line, takeOver } from "../testing/edited-tables";
import { type ImportDecision, type ImportPlanRow, planImport } from "./decide/plan";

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
  const property = fc.asyncProperty(evenings, async ({ written, sorted, hasIds }) => {
    const items = makeItems(hasIds);
    const expected = structuredClone(items);
    const edits = Object.entries(sheets).map(([sheet, title]): [string, Edit] => {
      const edit = (lines: Line[]) => {
        const before = [...lines];
        for (const number of written) {
          const [id, name, place, column, means] = cells[number] as (typeof cells)[number];
          const line = before.filter((one) => Object.values(one).includes(id))[place];
          if (name !== sheet || !line) continue;
          line[column] = `${1970 + number}`;
          means(expected.find((record) => record.id === id) as MediaRecord, `${1970 + number}`);
        }
        if (sorted.includes(sheet))
          lines.sort((one, other) => ((one[title] ?? "") < (other[title] ?? "") ? -1 : 1));
      };
      return [sheet, edit];
    });
    const source = await editWorkbook(items, Object.fromEntries(edits));
    const after = takeOver(items, source);
    expect(after.map(({ version, ...record }) => record)).toEqual(expected);
    // Who goes on with the same file, and says what the medium says wherever that is asked, changes nothing.
    const decide = ({ doubts, targetId }: ImportPlanRow): ImportDecision => {
      const known = Object.entries(after.find(({ id }) => id === targetId) ?? {});
      const asked = known.filter(([field]) => doubts.some((doubt) => doubt.field === field));
      return { action: "update", album: Object.fromEntries(asked) };
    };
    const open = planImport(after, source).rows.filter(({ resolved }) => !resolved);
    const decisions = new Map(open.map((row) => [row.candidate.key, decide(row)]));
    expect(planImport(after, source, decisions).items).toEqual(after);
  });
  await fc.assert(property, randomCases(30));
});
