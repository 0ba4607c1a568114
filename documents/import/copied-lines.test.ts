/** Lines stand twice in a table where somebody has copied an album, and where somebody has put two exports together. */
import { expect, test } from "vitest";
import type { MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { type Edit, editCsv, editWorkbook, type Line, takeOver } from "../testing/edited-tables";
import { type ImportDecision, planImport } from "./decide/plan";
import type { Draft } from "./join/join-lines";
import { createPart, joinMedia } from "./join/table-parts";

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
const linesOf = (lines: readonly Line[], id: string) => lines.filter(({ Kennung }) => Kennung === id);
const fill = (lines: readonly Line[], cells: Line) => {
  for (const line of lines) Object.assign(line, cells);
};

/** The table with an older export below, or above. */
const twice =
  (change: Edit, isAbove = false): Edit =>
  (lines) => {
    const older = structuredClone(lines);
    change(lines);
    if (isAbove) lines.unshift(...older);
    else lines.push(...older);
  };

test.each<{ name: string; change: Edit; titles: string[] }>([
  { name: "untouched", change: () => {}, titles: ["Intro", "Mitte", "Ende"] },
  {
    name: "with another title of a song",
    change: (lines) => fill(linesOf(lines, "b").slice(0, 1), { Liedtitel: "Auftakt" }),
    titles: ["Auftakt", "Mitte", "Ende"],
  },
  {
    name: "with a further song",
    change: (lines) => lines.push({ ...linesOf(lines, "b")[0], Liedtitel: "Dazu" }),
    titles: ["Intro", "Mitte", "Ende", "Dazu"],
  },
])("two exports in one table give each medium and each song once: $name", async ({ change, titles }) => {
  for (const isAbove of [false, true]) {
    const source = await editCsv(items, true, twice(change, isAbove));
    for (const before of [items, []]) {
      const after = takeOver(before, source);
      expect(after.map(({ id }) => id)).toEqual(["a", "b", "c"]);
      expect(after[1]?.tracks.map(({ title }) => title).toSorted()).toEqual(titles.toSorted());
      expect([after[0]?.tracks, after[2]]).toEqual([items[0]?.tracks, items[2]]);
    }
  }
  const bare = await editCsv(
    items,
    false,
    twice(() => {}),
  );
  expect(takeOver([], bare)).toHaveLength(items.length);
});

test("another title in one of two exports is a correction, and asked for where nothing else knows the old one", async () => {
  const change: Edit = (lines) => fill(linesOf(lines, "b"), { Albumtitel: "Neu" });
  const source = await editCsv(items, true, twice(change));
  expect(takeOver(items, source)).toMatchObject([{}, { id: "b", title: "Neu" }, {}]);
  const doubts = planImport([], source).rows.map((row) => row.doubts);
  expect(doubts).toEqual([[], [{ field: "title", values: ["Neu", "Kreise"] }], []]);
});

test.each(["push", "unshift"] as const)(
  "an album that was copied and only has another title is one of its own, and needs a place (%s)",
  async (insert) => {
    const copy: Edit = (lines) => {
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
      const decision: ImportDecision = { action: "add", album: { position: "9" } };
      const decisions = new Map(open.map(({ candidate }) => [candidate.key, decision]));
      const after = planImport(items, source, decisions).items;
      expect(after.slice(0, 3)).toEqual(items);
      expect(after.slice(3)).toMatchObject([
        { title: "Kreise live", tracks: songs("Intro", "Mitte", "Ende") },
      ]);
    }
  },
);

test("a song that goes to another album takes nothing else along", async () => {
  const source = await editCsv(items, true, (lines) => {
    const [there = {}] = linesOf(lines, "b");
    const { Kennung = "", Albumtitel = "", "Medien-Nr.": position = "", Nummer = "" } = there;
    fill(linesOf(lines, "a").slice(0, 1), { Kennung, Albumtitel, "Medien-Nr.": position, Nummer });
  });
  const moved = (before: typeof items) =>
    takeOver(before, source).map(({ id, cover, tracks }) => [id, cover, tracks.map(({ title }) => title)]);
  const cover = items[0]?.cover;
  expect(moved(items)).toEqual([
    ["a", cover, ["Eins", "Zwei"]],
    ["b", "", ["Intro", "Mitte", "Ende", "Eins"]],
    ["c", "", []],
  ]);
  // What only that line says of the former album stays with it.
  expect(moved([]).toSorted()).toEqual([
    ["a", cover, ["Zwei"]],
    ["b", "", ["Eins", "Intro", "Mitte", "Ende"]],
    ["c", "", []],
  ]);
});

test("a line that only says another time than the one it was copied from takes no song away", async () => {
  const alike = Array.from({ length: 3 }, () => ({ title: "Ohne Titel", position: "", duration: "" }));
  for (const tracks of [songs("Eins"), songs("Eins", "Zwei"), alike]) {
    const albums = items.map((item) => (item.id === "b" ? { ...item, tracks } : item));
    const source = await editCsv(albums, true, (lines) =>
      lines.push({ ...linesOf(lines, "b")[0], Laufzeit: "9:09" }),
    );
    const timesOf = (from: readonly MediaTrack[] = []) => from.map(({ duration }) => duration).toSorted();
    expect(timesOf(takeOver([], source)[1]?.tracks)).toEqual([...timesOf(tracks), "9:09"]);
  }
});

test("a song that somebody makes the same as another one of its album stays a song", async () => {
  const parts = ["4:05", "3:07", "3:07"].map((duration) => ({ title: "Satz", position: "", duration }));
  const work = medium("a", { title: "Werk", position: "1", tracks: parts });
  const source = await editWorkbook([work], {
    Titel: (lines) => fill(linesOf(lines, "a").slice(0, 1), { Laufzeit: "3:07" }),
  });
  for (const before of [[work], []]) {
    expect(takeOver(before, source)[0]?.tracks.map(({ duration }) => duration)).toEqual([
      "3:07",
      "3:07",
      "3:07",
    ]);
  }
});

test("tens of thousands of songs with one id and places of their own don't wait for each other", () => {
  const parts = Array.from({ length: 40_000 }, (_, index) => {
    const album = { shelf: "1", position: `${index}` };
    const line: Draft = {
      key: `${index}`,
      album,
      present: ["shelf", "position"],
      tracks: songs("Eins"),
      errors: [],
      sourceRows: [index],
      identifiersComplete: false,
    };
    return createPart(line, undefined, false);
  });
  expect(joinMedia(parts, 1, () => false)).toHaveLength(parts.length);
});
