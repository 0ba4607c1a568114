/*
 * Sends a collection out through the CSV, XLSX and JSON exports, reads the result back as an
 * import source and plans its import, mostly against the very same collection. An untouched file
 * must then give nothing but unchanged rows without issues. Further tests change the table in
 * between, as people and spreadsheet programs do, and check which changes count, which are undone
 * and which are told. The order is the same throughout: export, perhaps change, read, then plan,
 * with decisions looked up by the keys that reading gave to the candidates.
 */
import { expect, test } from "vitest";
import { validateCollectionItems } from "../../records/collection-items";
import { displayTitle } from "../../records/display";
import { markLocationConflicts } from "../../records/location";
import type { MediaRecord } from "../../records/record";
import { LANGUAGES } from "../../shared/languages";
import { joinText } from "../../shared/long-text";
import { exportXlsx } from "../../ui/lists/export/workbook";
import { exportCsv } from "../export/csv";
import type { SelectionExportOptions } from "../export/selection";
import { exportSelectionJson } from "../export/selection-json";
import { readWorkbook } from "../sheets/read-workbook";
import { asSaved } from "../testing/edited-tables";
import { richMedia } from "../testing/rich-media";
import { CONTRARY_LINES, type ImportSource1010 } from "./candidate";
import { settleAlbum } from "./compare/settled-album";
import { type ImportDecision, planImport } from "./decide/plan";
import { workbookCandidates } from "./join/workbook-candidates";
import { parseCsv } from "./read/delimited-text";
import { readImportFile } from "./read-file";

/**
 * Shared by the tests below, which name its media by index as well as by id: items[1] goes with
 * lp-2, items[2] with mc-3 and items[5] with vc-6. Putting a medium in between breaks them.
 */
const items = markLocationConflicts(richMedia);

const formats = {
  csv: async (records: readonly MediaRecord[], options: SelectionExportOptions) =>
    readImportFile({ name: "a.csv", text: joinText(await exportCsv(records, options)) }),
  xlsx: async (records: readonly MediaRecord[], options: SelectionExportOptions) =>
    readImportFile({ name: "a.XLSX", bytes: await exportXlsx(records, options) }),
  json: async (records: readonly MediaRecord[], options: SelectionExportOptions) =>
    readImportFile({ name: "a.json", text: joinText(await exportSelectionJson(records, options)) }),
} satisfies Record<string, (...list: Parameters<typeof exportXlsx>) => Promise<ImportSource1010>>;

const bySong = [{ key: "song", direction: "desc" }] as const;
/**
 * Three formats with three sets of options make nine cases, and each runs once for every language.
 */
const cases = Object.entries(formats).flatMap(([name, read]) => [
  { name: `${name} without songs`, read, options: { includeTracks: false } },
  { name: `${name} with songs`, read, options: { includeTracks: true } },
  { name: `${name} sorted by song`, read, options: { includeTracks: false, sort: bySong } },
]);

test.each(cases)("$name comes back without a change in every language", async ({ read, options }) => {
  validateCollectionItems(items);
  for (const lang of LANGUAGES) {
    const source = await read(items, { ...options, lang });
    const { rows } = planImport(items, source);
    if (source.format !== "json") expect(source.warnings).toEqual([]);
    // Keeps just the rows that went wrong, so that a failure shows language, key, status and
    // issues instead of the whole plan.
    const others = rows.filter(({ status, issues }) => status !== "unchanged" || issues.length > 0);
    expect(others.map(({ candidate, status, issues }) => [lang, candidate.key, status, issues])).toEqual([]);
    // Without this, a source that gave no candidates would pass, as an empty plan has no wrong
    // rows either.
    expect(rows).toHaveLength(items.length);
  }
});

test.each(Object.entries(formats))(
  "%s fills an empty collection with all that was exported",
  async (_, read) => {
    // A new medium needs a name, which a cassette has from its contents.
    const named = items.filter(({ title, tracks }) => title || tracks.length > 0);
    // The plan below starts from an empty collection, so no value can be taken from a stored
    // record: whatever comes back was read from the file, here with Greek titles and words.
    const source = await read(named, { includeTracks: true, lang: "el" });
    const add: ImportDecision = { action: "add" };
    const plan = planImport([], source, new Map(source.candidates.map(({ key }) => [key, add])));
    expect(plan.rows.flatMap(({ issues }) => issues)).toEqual([]);
    expect(plan.added).toBe(named.length);
    const back = new Map(plan.items.map((record) => [record.id, record]));
    for (const record of named) {
      const { id, kind, tracks, cover, book, video, shelf, position, notes, title, discs } = record;
      // The title is compared just where it is also what the medium is displayed as; otherwise the
      // file may bring back another one. Spreading false or undefined adds no key, so nothing is
      // asked about a book or video that the record lacks.
      expect(back.get(id)).toMatchObject({
        kind,
        discs,
        ...(displayTitle(record) === title && { title }),
        cover,
        shelf,
        position,
        notes,
        ...(book && { book }),
        ...(video && { video }),
      });
      // Tracks without a title are dropped on both sides, so this says nothing about whether they
      // come back.
      expect(back.get(id)?.tracks.filter(({ title }) => title)).toEqual(tracks.filter(({ title }) => title));
    }
  },
);

test("whoever edits an exported table changes just what the cells show", async () => {
  const text = joinText(await exportCsv(items, { includeTracks: true, lang: "de" }));
  // Applied one after the other to the text of the CSV, and the order matters: the last pattern
  // looks for "Cora", which is there only once "Gast" has been replaced. The quotes make a pattern
  // match whole cells, and a lookbehind leaves the neighbouring cell as it is. Patterns with the g
  // flag change every line, since a medium with songs repeats its cells on each of them.
  const edits = [
    [/"ca. 1985"/g, '"1986"'],
    [/"4006408 \| 4 006408"/g, '"4711"'],
    [/"G\+"/g, '"NM"'],
    [/(?<=;"CD";)"Änna & die „Töne“"/g, '"Anna"'],
    [/(?<=@home";)"Gast"/, '"Cora"'],
    [/"Dora"/, '"Dora X."'],
    // Some programs make just this of what stood there.
    [/"1985-03"/g, '"1985-03-01"'],
    [/(?<="Cora";)"3:07"/, '"03:07:00"'],
  ] as const;
  const edited = edits.reduce((table, [cell, value]) => table.replace(cell, value), text);
  const source = await readImportFile({ name: "a.csv", text: edited });
  // Plans twice: first without decisions, to find the rows that wait for one, then with an update
  // for exactly those.
  const undecided = planImport(items, source).rows.filter(({ resolved }) => !resolved);
  const update: ImportDecision = { action: "update" };
  const plan = planImport(items, source, new Map(undecided.map(({ candidate }) => [candidate.key, update])));
  expect(plan).toMatchObject({ updated: 3, unresolved: 0 });
  // The holes skip items[2] to items[5], so the book is items[6].
  const [cd, lp, , , , , book] = items;
  const changed = (record: MediaRecord | undefined, change: Partial<MediaRecord>) => ({
    ...record,
    ...change,
    version: 1,
  });
  // Compares the whole record, so a field that changed without an edit fails too. The one shown
  // barcode replaces both old ones and comes after the identifiers that are no barcodes. Date and
  // length are expected as the cells show them, although a program could have made them from
  // 1985-03 and 3:07.
  expect(plan.items[0]).toEqual(
    changed(cd, {
      artist: "Anna",
      year: "1986",
      released: "1985-03-01",
      identifiers: [
        { type: "Matrix / Runout", value: "X-1 | A" },
        { type: "Barcode", value: "4711" },
      ],
      tracks:
        cd?.tracks.map((track) => (track.id ? { ...track, artist: "Cora", duration: "03:07:00" } : track)) ??
        [],
    }),
  );
  expect(plan.items[1]).toEqual(changed(lp, { quality: "NM" }));
  // A book shows its author in the artist cell, so the edit has to land in book.author and leave
  // the record's own artist alone.
  expect(plan.items[6]).toEqual(changed(book, { book: { ...book?.book, author: "Dora X." } }));
});

/** What programs make of texts when they open a text table and save it. */
const programs: Readonly<Record<string, (cell: string) => string>> = {
  // Each pattern is anchored to the whole cell: 0815 becomes 815, 3:07 becomes 03:07:00 and
  // 1:02:03 becomes 01:02:03. The cut comes last, so it counts the characters that are left after
  // the line breaks have shrunk.
  German: (cell) =>
    cell
      .replace(/^0+(?=\d+$)/, "")
      .replace(/^(\d):(\d\d)$/, "0$1:$2:00")
      .replace(/^(\d):(\d\d:\d\d)$/, "0$1:$2")
      .replace(/^2-01$/, "02. Jan")
      .replace(/^1985-03$/, "Mrz 85")
      .replace(/^19\.05$/, "19. Mai")
      .replace(/^true$/, "WAHR")
      .replace(/^false$/, "FALSCH")
      .replaceAll("\r\n", "\n")
      .slice(0, 32_767),
  // Reads 2-01 as the first of February, where the German one makes the second of January of it. A
  // retyped cell therefore can't simply be turned back; it has to be compared with what the stored
  // text could become.
  English: (cell) =>
    cell
      .replace(/^0+(?=\d+$)/, "")
      .replace(/^(\d):(\d\d)$/, "0$1:$2:00 AM")
      .replace(/^2-01$/, "1-Feb")
      .replace(/^1985-03$/, "Mar-85")
      .replace(/^(?:true|false)$/, (word) => word.toUpperCase())
      .slice(0, 65_535),
};

/**
 * Gets the lines without the titles, and may return more or fewer of them.
 */
type Change = (rows: string[][], headers: readonly string[]) => readonly string[][];

/** The exported table after somebody had it in another program, and perhaps took columns out. */
async function saved(includeTracks: boolean, change: Change, isKept = (_header: string) => true) {
  const table = parseCsv(joinText(await exportCsv(items, { includeTracks, lang: "de" })));
  // The titles go through the same filter as the lines, so both lose the same columns. The change
  // runs before that and still sees every column at its exported index.
  const rows = [table.headers, ...change(table.rows, table.headers)].map((cells) =>
    cells.filter((_, column) => isKept(table.headers[column] ?? "")),
  );
  return readImportFile({ name: "a.csv", text: asSaved(rows) });
}

test.each(Object.entries(programs))(
  "a %s program that saves and sorts a table changes nothing, and no half cover comes in",
  async (_, write) => {
    const change: Change = (rows) => rows.map((row) => row.map(write)).reverse();
    const source = await saved(true, change);
    // Drops, among others, the KF- and Klangfach columns by which isOwnTable knows the program's
    // own tables. What is left to compare are the ids and the retyped cells.
    const bare = await saved(true, change, (header) => !header.startsWith("K") || header === "Kennung");
    for (const { candidates } of [source, bare]) {
      const { rows } = planImport(items, { candidates });
      const others = rows.filter(({ status, issues }) => status !== "unchanged" || issues.length > 0);
      expect(others.map(({ candidate, issues }) => [candidate.album.id, issues])).toEqual([]);
      // Both programs turn 0815 into 815; settling against the stored medium has to bring the zero
      // back.
      const tape = rows.find(({ targetId }) => targetId === "mc-3");
      expect(tape && settleAlbum(tape.candidate, items[2]).album.title).toBe("0815");
    }
    const { rows: added } = planImport([], source);
    const covers = added.flatMap(({ candidate: { album, tracks = [] } }) =>
      [album, ...tracks].map(({ cover = "" }) => cover.length),
    );
    // A cover cut in the middle is useless, so none may come in, neither for media nor for songs.
    // With no rows the maximum would be -Infinity, so an empty plan fails as well.
    expect(Math.max(...covers)).toBe(0);
    const told = added.filter(({ issues }) => issues.some((issue) => issue.includes("abgeschnitten")));
    expect(told.map(({ candidate }) => candidate.album.id).sort()).toEqual(["lp-2", "vc-11"]);
  },
);

test("photos that a program goes on with in further lines come back whole", async () => {
  const split: Change = (rows) =>
    rows.flatMap((row) => {
      // A cell of 70,000 characters ends two lines with 32,767 each, and its last 4,466 open a
      // third, followed by the next cells. joinSplitLines takes a line as open while its marker
      // cell is empty and its last filled cell is longer than 32,000, and then glues the first
      // cell of the next line to that one.
      const lines: string[][] = [[]];
      for (const cell of row) {
        let rest = cell;
        for (; rest.length > 32_767; rest = rest.slice(32_767)) {
          lines.at(-1)?.push(rest.slice(0, 32_767));
          lines.push([]);
        }
        lines.at(-1)?.push(rest);
      }
      return lines;
    });
  const source = await saved(true, split);
  // A continuation line that wasn't joined would show up here as a medium of its own.
  expect(source.candidates).toHaveLength(items.length);
  expect(new Set(planImport(items, source).rows.map(({ status }) => status))).toEqual(new Set(["unchanged"]));
  const photographed = source.candidates.find(({ album }) => album.id === "lp-2");
  expect(photographed?.album.cover).toBe(items[1]?.cover);
});

test("who takes out the column with the ids is told what that means", async () => {
  const { warnings } = await saved(
    true,
    (rows) => rows,
    (header) => header !== "Kennung",
  );
  expect(warnings).toEqual([expect.stringContaining("Ohne die Spalte „Kennung“")]);
});

test("who takes out a column that only people need changes nothing", async () => {
  const { headers } = parseCsv(joinText(await exportCsv(items, { includeTracks: true, lang: "de" })));
  const changed = [];
  // Takes out one column at a time, each from a fresh export, and collects the titles that made a
  // difference, so that a failure names them.
  for (const removed of headers.filter((header) => !/^(?:KF-|Klangfach|Kennung$)/.test(header))) {
    const source = await saved(
      true,
      (rows) => rows,
      (header) => header !== removed,
    );
    if (planImport(items, source).rows.some(({ status }) => status !== "unchanged")) changed.push(removed);
  }
  expect(changed).toEqual([]);
});

test("exported files that somebody has joined to one give all of their media", async () => {
  const [one, other] = await Promise.all(
    [items.slice(0, 3), items.slice(3)].map((part) => exportCsv(part, { includeTracks: true, lang: "de" })),
  );
  // The second export brings its own title line, which now stands among the data. It must neither
  // warn nor become a medium.
  const source = await readImportFile({ name: "a.csv", text: joinText(one ?? []) + joinText(other ?? []) });
  expect(source.warnings).toEqual([]);
  expect(planImport(items, source).rows.map(({ status }) => status)).toEqual(items.map(() => "unchanged"));
});

test("songs keep what stood in a column that somebody took out", async () => {
  const { candidates } = await saved(
    true,
    (rows) => rows,
    (header) => !["Laufzeit", "Anfangszählerstand"].includes(header),
  );
  // Looks at the candidates before any plan is made, so the missing values must come from the
  // table's other columns and not from the collection.
  const film = candidates.find(({ album }) => album.id === "vc-6");
  expect(film?.tracks).toEqual(items[5]?.tracks);
});

test("a line that a person adds gets what its cells show, and a changed place is told", async () => {
  const source = await saved(false, (rows, headers) => {
    // Fills cells by their titles and keeps the others, starting from an empty line if none is
    // given.
    const fill = (cells: Readonly<Record<string, string>>, row = headers.map(() => "")) =>
      row.map((cell, column) => cells[headers[column] ?? ""] ?? cell);
    const added = {
      "Fach-Nr.": "07",
      "Medien-Nr.": "99",
      Medium: "LP",
      Albuminterpret: "Bo",
      Albumtitel: "Neu",
    };
    return [fill({ "Medien-Nr.": "98" }, rows[0]), fill(added)];
  });
  const plan = planImport(items, source, new Map([["CSV:3", { action: "add" }]]));
  expect(plan.rows.map(({ issues }) => issues)).toEqual([["Vorhandener Standort bleibt erhalten"], []]);
  expect(plan.items.at(-1)).toMatchObject({ shelf: "7", position: "99", source: "Import", format: "LP" });
});

test("who edits one line of a medium means the whole medium, and who edits two otherwise is asked", async () => {
  const titled =
    (...titles: string[]): Change =>
    (rows, headers) =>
      rows.map((row, line) =>
        row.map((cell, column) => (headers[column] === "Albumtitel" && titles[line]) || cell),
      );
  const [plan, asked] = await Promise.all(
    [titled("", "", "Neu"), titled("Neu", "", "Anders")].map(async (change) => {
      const source = await saved(true, change);
      return planImport(items, source, new Map([["CSV:2", { action: "update" }]]));
    }),
  );
  expect(plan?.items[0]).toEqual({ ...items[0], title: "Neu", version: 1 });
  // Even the decision to update doesn't settle a medium whose lines contradict each other.
  expect(asked?.rows[0]?.resolved).toBe(false);
  expect(asked?.rows[0]?.issues).toContain(CONTRARY_LINES);
});

test("a medium that is taken out of a workbook's list is missed nowhere else", async () => {
  const tables = await readWorkbook(await exportXlsx(items, { includeTracks: true, lang: "de" }));
  // Its songs stay behind on the other sheets and must not bring up a row of their own.
  const shorter = tables.map((table) =>
    table.name === "Tonträger" ? { ...table, rows: table.rows.slice(1) } : table,
  );
  const { rows } = planImport(items, workbookCandidates(shorter));
  expect(rows.map(({ status }) => status)).toEqual(items.slice(1).map(() => "unchanged"));
});

test("songs find their media also without the column with the ids", async () => {
  const tables = await readWorkbook(await exportXlsx(items, { includeTracks: true, lang: "de" }));
  const bare = tables.map((table) => {
    if (table.name !== "Titel") return table;
    // Takes the ids out as the first cell of each line, together with the first title below;
    // cutting just one of them would shift every column. The renamed song proves that songs still
    // reach their medium, as the difference is told for lp-2.
    const rows = table.rows.map(([, ...row]) => row.map((cell) => (cell === "Eins" ? "Eins neu" : cell)));
    return { ...table, headers: table.headers.slice(1), rows };
  });
  const { rows } = planImport(items, workbookCandidates(bare));
  const edited = rows.filter(({ status }) => status !== "unchanged");
  expect(edited.map(({ targetId, issues }) => [targetId, issues])).toEqual([
    ["lp-2", ["Vorhandene Liedangaben weichen ab"]],
  ]);
});

test("who edits the sheet for printing is told which ones count", async () => {
  const tables = await readWorkbook(await exportXlsx(items, { includeTracks: true, lang: "de" }));
  // Relies on the sheet for printing being the first. The others stay as exported, so the two now
  // disagree.
  const [printed, ...others] = tables;
  if (!printed) throw new Error("No sheet");
  const rows = printed.rows.map((row) => row.map((text) => text.replace("Bo", "Cy")));
  expect(workbookCandidates([{ ...printed, rows }, ...others]).warnings).toEqual([
    expect.stringContaining("nur zum Drucken"),
  ]);
});
