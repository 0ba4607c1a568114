/** Random evenings with an exported table: whatever somebody has typed comes in, once, and nothing else changes. */
import fc from "fast-check";
import { expect, test } from "vitest";
import { randomCases } from "../../../shared/testing/random-cases";
import type { MediaRecord, MediaTrack } from "../../../ui/collection/rules/record";
import { medium } from "../../../ui/collection/rules/testing/media";
import { editCsv, type Line, takeOver } from "../testing/edited-tables";

const TITLES = ["Intro", "0815", "1-2", "Intro", "Ende"];
const NUMBERS = [(index: number) => `${index + 1}`, (index: number) => `A${index + 1}`, () => ""];
const TIMES = ["3:07", "", "0:00", "1:02:03"];

const albums = fc.array(
  fc.record({ songs: fc.array(fc.nat(3), { maxLength: 5 }), numbers: fc.nat(2), hasIds: fc.boolean() }),
  { minLength: 1, maxLength: 3 },
);
const edits = fc.array(
  fc.record({
    what: fc.constantFrom("title", "number", "time", "all numbers", "name", "note", "song", "copy", "sort"),
    album: fc.nat(2),
    song: fc.nat(4),
  }),
  { maxLength: 5 },
);

/** What spreadsheet programs make of the cells that they take for numbers and times. */
const asSaved = (cell: string) =>
  cell
    .replace(/^0+(?=\d+$)/, "")
    .replace(/^(\d):(\d\d)$/, "0$1:$2:00")
    .replace(/^(\d):(\d\d:\d\d)$/, "0$1:$2")
    .replace(/^1-2$/, "01. Feb")
    .replace(/^(?:true|false)$/, (word) => (word === "true" ? "WAHR" : "FALSCH"));

test("an evening with a table comes back as just that evening's work", async () => {
  await fc.assert(
    fc.asyncProperty(albums, edits, fc.boolean(), fc.boolean(), async (made, steps, isRetyped, isGone) => {
      const items = made.map(({ songs, numbers, hasIds }, index) =>
        medium(`m${index}`, {
          title: `Album ${index}`,
          position: `${index + 1}`,
          tracks: songs.map((time, place) => ({
            title: TITLES[place] ?? "",
            position: NUMBERS[numbers]?.(place) ?? "",
            duration: TIMES[time] ?? "",
            ...(hasIds && { id: `s${place}` }),
          })),
        }),
      );
      const expected: MediaRecord[] = structuredClone(items);
      const source = await editCsv(items, true, (lines) => {
        const tracks = new Map<Line, MediaTrack>();
        for (const { id, tracks: own } of expected) {
          const of = lines.filter(({ Kennung }) => Kennung === id);
          for (const [index, track] of own.entries()) tracks.set(of[index] as Line, track);
        }
        for (const [count, step] of steps.entries()) act(step, count, lines, tracks, expected);
        if (isRetyped) for (const line of lines) for (const key in line) line[key] = asSaved(line[key] ?? "");
      });
      const contentOf = ({ id, position, title, notes, tracks }: MediaRecord) => ({
        id: items.some((record) => record.id === id) ? id : "",
        position,
        title,
        notes,
        tracks: tracks.map((track) => JSON.stringify(Object.entries(track).toSorted())).toSorted(),
      });
      const contents = (records: readonly MediaRecord[]) =>
        records.map(contentOf).toSorted((one, other) => Number(one.position) - Number(other.position));
      // Whoever deletes what the table describes gets it back from there.
      expect(contents(takeOver(isGone ? [] : items, source))).toEqual(contents(expected));
    }),
    randomCases(60),
  );
});

type Step = typeof edits extends fc.Arbitrary<(infer One)[]> ? One : never;

/** Does the same to the table and to what is expected of it. */
function act(
  { what, album, song }: Step,
  count: number,
  lines: Line[],
  tracks: Map<Line, MediaTrack>,
  expected: MediaRecord[],
): void {
  const known = expected.filter(({ id }) => id !== "");
  const record = known[album % known.length] as MediaRecord;
  const own = lines.filter((line) => line.Kennung === record.id && line["Medien-Nr."] !== "" && !line.copy);
  const line = own[song % own.length] as Line;
  const track = tracks.get(line);
  if (what === "note") {
    for (const one of own) one.Notizen = `Notiz ${count}`;
    record.notes = `Notiz ${count}`;
  } else if (what === "name") {
    // One of two lines could as well be the old one.
    record.title = `Name ${count}`;
    for (const one of own)
      one.Albumtitel = own.length > 2 && one !== line ? `Album ${record.id.slice(1)}` : record.title;
  } else if (what === "sort") {
    lines.sort((one, other) => ((one.Liedtitel ?? "") < (other.Liedtitel ?? "") ? -1 : 1));
  } else if (what === "copy") {
    const position = `${90 + count}`;
    lines.push(...own.map((one) => ({ ...one, "Medien-Nr.": position, Nummer: position, copy: "1" })));
    const copied = own.flatMap((one) => tracks.get(one) ?? []);
    expected.push({ ...structuredClone(record), id: "", position, tracks: structuredClone(copied) });
  } else if (track && what === "title") {
    line.Liedtitel = track.title = `Neu ${count}`;
  } else if (track && what === "number") {
    line.Liednummer = track.position = `B${count}`;
  } else if (track && what === "time") {
    line.Laufzeit = track.duration = "4:05";
  } else if (what === "all numbers") {
    for (const [index, one] of own.entries()) {
      const numbered = tracks.get(one);
      if (numbered) one.Liednummer = numbered.position = `C${index}`;
    }
  } else if (track && what === "song") {
    const added = { title: `Dazu ${count}`, position: `D${count}`, duration: "" };
    const place = { "Fach-Nr.": line["Fach-Nr."] ?? "", "Medien-Nr.": line["Medien-Nr."] ?? "" };
    const written = { ...place, Kennung: record.id, Liedtitel: added.title, Liednummer: added.position };
    lines.splice(lines.indexOf(line), 0, written);
    tracks.set(written, added);
    record.tracks.push(added);
  }
}
