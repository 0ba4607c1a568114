/** Who corrects an album in only some of its lines means the album, whether or not the collection still has it. */
import { expect, test } from "vitest";
import type { MediaRecord } from "../../records/record";
import { medium } from "../../records/testing/media";
import { type Edit, editCsv, editWorkbook, type Line, takeOver } from "../testing/edited-tables";
import { CONTRARY_LINES } from "./candidate";
import { type PlannedSource, planImport } from "./decide/plan";
import { readImportFile } from "./read-file";

const songs = (...titles: string[]) =>
  titles.map((title, index) => ({ title, position: `${index + 1}`, duration: "3:07" }));
const album = medium("a", {
  title: "Kreise",
  artist: "Ana",
  notes: "Alt",
  identifiers: [
    { type: "Matrix", value: "M" },
    { type: "Barcode", value: "4711" },
  ],
  tracks: songs("Eins", "Zwei", "Drei"),
});
const at = (lines: Line[], index: number): Line => lines[index] ?? {};
const inAll = (lines: Line[], cells: Line) => {
  for (const line of lines) Object.assign(line, cells);
};

/** The collection after somebody has taken the medium over, and chosen these texts where the card asks. */
function answer(before: readonly MediaRecord[], source: PlannedSource, chosen: Partial<MediaRecord>) {
  const [row] = planImport(before, source).rows;
  if (!row || row.resolved) return before;
  const album = Object.fromEntries(
    row.doubts.map(({ field }) => [field, chosen[field as keyof MediaRecord]]),
  );
  const action = row.targetId ? "update" : "add";
  const { canCommit, items } = planImport(before, source, new Map([[row.candidate.key, { action, album }]]));
  return canCommit || row.targetId ? items : [];
}

test.each<{ name: string; change: Edit; gets: Partial<MediaRecord>; says: string[] }>([
  {
    name: "a title in the first line, which is sorted to the end",
    change(lines) {
      at(lines, 0).Albumtitel = "Neu";
      lines.reverse();
    },
    gets: { title: "Neu" },
    says: [CONTRARY_LINES, "Nicht in allen Zeilen gleich: title"],
  },
  {
    name: "a barcode in the last line",
    change: (lines) => (at(lines, 2)["EAN / Barcode"] = "0815"),
    gets: {
      identifiers: [
        { type: "Matrix", value: "M" },
        { type: "Barcode", value: "0815" },
      ],
    },
    says: [],
  },
  {
    name: "the artist, whom its songs follow",
    change: (lines) => inAll(lines, { Albuminterpret: "Anna" }),
    gets: { artist: "Anna" },
    says: ["Vorhandene Angaben weichen ab: trackArtist"],
  },
  {
    name: "a title and the packaging",
    change: (lines) => inAll(lines, { Albumtitel: "Neu", Verpackung: "Box" }),
    gets: { title: "Neu", packaging: "box" },
    says: [],
  },
  {
    name: "a year that only one line says",
    change: (lines) => (at(lines, 1).Suchjahr = "1999"),
    gets: { year: "1999" },
    says: [],
  },
  {
    name: "nothing but an emptied cell",
    change: (lines) => (at(lines, 1).Notizen = ""),
    gets: {},
    says: ["Leer in der Datei, bleibt erhalten: notes"],
  },
])("a table changes $name", async ({ change, gets, says }) => {
  const source = await editCsv([album], true, change);
  expect(planImport([], source).rows[0]?.issues).toEqual(says);
  for (const before of [[album], []]) {
    const after = answer(before, source, gets);
    expect(after).toMatchObject([{ ...album, ...gets }]);
    // People go on with the same table another evening.
    expect(answer(after, await editCsv([album], true, change), gets)).toEqual(after);
  }
});

test.each<{ title: string; edited: string; field: keyof MediaRecord; values: unknown[] }>([
  { title: "Albumtitel", edited: "Neu", field: "title", values: ["Neu", "Kreise"] },
  { title: "Notizen", edited: "Neu", field: "notes", values: ["Neu", "Alt"] },
])("where nobody can tell which of two lines was corrected, the person says it ($title)", async (one) => {
  const { title, edited, field, values } = one;
  const single = { ...album, year: "1985", tracks: songs("Eins", "Zwei") };
  const source = await editCsv([single], true, (lines) => (at(lines, 0)[title] = edited));
  const decide = (typed: Partial<MediaRecord>) =>
    planImport([], source, new Map([["CSV:2", { action: "add", album: typed }]]));
  expect(decide({}).rows).toMatchObject([
    { resolved: false, issues: [CONTRARY_LINES, `Nicht in allen Zeilen gleich: ${field}`] },
  ]);
  expect(decide({}).rows[0]?.doubts).toEqual([{ field, values }]);
  for (const value of values) {
    expect(decide({ [field]: value })).toMatchObject({ canCommit: true, items: [{ [field]: value }] });
  }
});

test("also in a list that somebody else keeps the person says which line counts", async () => {
  const lines = ["1;CD;Bo;Neu;2;1;leise;Eins", "1;CD;Bo;Neu;2;1;laut;Zwei"];
  const text = ["Kennung;Medium;Interpret;Titel;Fach;Platz;Notizen;Liedtitel", ...lines].join("\n");
  const source = await readImportFile({ name: "a.csv", text });
  const decide = (typed: Partial<MediaRecord>) =>
    planImport([], source, new Map([["CSV:2", { action: "add", album: typed }]]));
  expect(decide({}).rows).toMatchObject([
    { resolved: false, doubts: [{ field: "notes", values: ["leise", "laut"] }] },
  ]);
  const { items } = decide({ notes: "laut" });
  expect(items).toMatchObject([{ notes: "laut", tracks: [{ title: "Eins" }, { title: "Zwei" }] }]);
  // The same list comes again some day.
  expect(planImport(items, source).rows).toMatchObject([{ targetId: items[0]?.id, resolved: false }]);
});

test("two lines of a cassette that name another tape type are a question, whether or not it is still there", async () => {
  const cassette = medium("v", {
    kind: "VC",
    title: "Abende",
    video: { tape_type: "E-180" },
    tracks: songs("Eins", "Zwei", "Drei"),
  });
  const retype = (...types: string[]) =>
    editWorkbook([cassette], {
      Videokassetten: (lines) => {
        for (const [index, type] of types.entries()) at(lines, index)["Bandtyp / Laufzeit"] = type;
      },
    });
  const [one, two] = [await retype("E-240"), await retype("E-240", "E-300")];
  for (const before of [[cassette], []]) {
    expect(takeOver(before, one)).toMatchObject([{ video: { tape_type: "E-240" } }]);
    expect(planImport(before, two).rows).toMatchObject([
      { resolved: false, doubts: [{ field: "video", details: ["tape_type"] }] },
    ]);
    expect(planImport(before, two).rows[0]?.issues).toContain(
      "Nicht in allen Zeilen gleich: Bandtyp / Laufzeit",
    );
  }
});

test("a correction counts beside lines that somebody has given another place", async () => {
  const source = await editCsv([album], true, (lines) => {
    at(lines, 1).Albumtitel = "Neu";
    for (const line of lines.slice(0, 2)) line["Medien-Nr."] = "9";
  });
  expect(takeOver([album], source)).toMatchObject([{ title: "Neu", position: "a" }]);
  const chosen = { title: "Neu", position: "9" };
  expect(answer([], source, chosen)).toMatchObject([chosen]);
});

test("a guest whom somebody has deleted beside a song doesn't come back with an album that is gone", async () => {
  const guests = { ...album, tracks: album.tracks.map((song) => ({ ...song, artist: "Gast" })) };
  const source = await editCsv([guests], true, (lines) => (at(lines, 0).Liedinterpret = ""));
  expect(planImport([guests], source).rows[0]?.issues).toEqual([
    "Leer in der Datei, bleibt erhalten: trackArtist",
  ]);
  expect(takeOver([guests], source)).toEqual([guests]);
  expect(takeOver([], source)[0]?.tracks[0]).not.toHaveProperty("artist");
});

test("a book that is gone comes back as somebody has corrected it on either of its sheets", async () => {
  const book = medium("b", {
    kind: "Buch",
    title: "Das Haus",
    year: "1985",
    book: { author: "Dora", isbn: "3-16" },
  });
  const plan = async (cells: Line) => {
    const source = await editWorkbook([book], { "Bücher - Comics": (lines) => inAll(lines, cells) });
    expect(takeOver([], source)).toMatchObject([{ ...book, title: cells.Titel ?? book.title }]);
    return planImport([], source).rows[0]?.issues;
  };
  expect(await plan({})).toEqual([]);
  expect(await plan({ Titel: "Neu" })).toEqual([]);
  expect(await plan({ ISBN: "" })).toEqual(["Leer in der Datei, bleibt erhalten: ISBN"]);
});

test("who goes on with a file that has come in before gets no former text back unasked", async () => {
  const single = { ...album, tracks: songs("Eins", "Zwei") };
  const book = medium("b", { kind: "Buch", title: "Alt" });
  const text = await editCsv([single], true, (lines) => (at(lines, 0).Notizen = "Neu"));
  const after = takeOver([single, book], text);
  expect(planImport(after, text).rows).toMatchObject([{ doubts: [{ values: ["Neu", "Alt"] }] }]);
  // A workbook also has what it said before.
  const workbook = await editWorkbook([book], { "Bücher - Comics": (lines) => (at(lines, 0).Titel = "Neu") });
  expect(planImport(takeOver([book], workbook), workbook).rows).toMatchObject([{ status: "unchanged" }]);
});

test("an older text table takes back neither a new cover nor, unasked, a title that somebody has changed since", async () => {
  const source = await editCsv([album], true, (lines) => inAll(lines, { Albumtitel: "Neu" }));
  const [taken] = takeOver([album], source);
  const now = [{ ...(taken as MediaRecord), title: "Noch neuer", cover: "data:image/png;base64,AAAA" }];
  expect(planImport(now, source).rows).toMatchObject([{ doubts: [{ values: ["Noch neuer", "Neu"] }] }]);
  const keep = new Map([["CSV:2", { action: "update", album: { title: "Noch neuer" } } as const]]);
  expect(planImport(now, source, keep).items).toEqual(now);
});

test("a title that somebody has replaced in the whole text table comes in", async () => {
  const bare = { ...album, tracks: album.tracks.map((song) => ({ ...song, position: "" })) };
  for (const before of [album, bare]) {
    const source = await editCsv([before], true, (lines) => {
      for (const line of lines)
        for (const key in line) line[key] = line[key]?.replaceAll("Zwei", "Zweitens") ?? "";
    });
    const titles = takeOver([before], source)[0]?.tracks.map(({ title }) => title);
    expect(titles).toEqual(["Eins", "Zweitens", "Drei"]);
  }
});
