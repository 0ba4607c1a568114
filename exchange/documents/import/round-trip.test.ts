import { expect, test } from "vitest";
import { LANGUAGES } from "../../../shared/languages";
import { joinText } from "../../../shared/long-text";
import { validateCollectionItems } from "../../../ui/collection/rules/collection-items";
import { markLocationConflicts } from "../../../ui/collection/rules/location";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { exportXlsx } from "../../../ui/lists/export/workbook";
import { exportCsv } from "../export/csv";
import type { SelectionExportOptions } from "../export/selection";
import { exportSelectionJson } from "../export/selection-json";
import { richMedia } from "../testing/rich-media";
import type { ImportSource1010 } from "./candidate";
import { type ImportDecision, planImport } from "./plan";
import { readImportFile } from "./read-file";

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
    const others = rows.filter(({ status, issues }) => status !== "unchanged" || issues.length > 0);
    expect(others.map(({ candidate, status, issues }) => [lang, candidate.key, status, issues])).toEqual([]);
    expect(rows).toHaveLength(items.length);
  }
});

test.each(Object.entries(formats))(
  "%s fills an empty collection with all that was exported",
  async (_, read) => {
    // A new medium needs a name, which a cassette has from its contents.
    const named = items.filter(({ title, tracks }) => title || tracks.length > 0);
    const source = await read(named, { includeTracks: true, lang: "el" });
    const add: ImportDecision = { action: "add" };
    const plan = planImport([], source, new Map(source.candidates.map(({ key }) => [key, add])));
    expect(plan.rows.flatMap(({ issues }) => issues)).toEqual([]);
    expect(plan.added).toBe(named.length);
    const back = new Map(plan.items.map((record) => [record.id, record]));
    for (const { id, kind, tracks, cover, book, video, shelf, position, notes } of named) {
      expect(back.get(id)).toMatchObject({
        kind,
        cover,
        shelf,
        position,
        notes,
        ...(book && { book }),
        ...(video && { video }),
      });
      expect(back.get(id)?.tracks.filter(({ title }) => title)).toEqual(tracks.filter(({ title }) => title));
    }
  },
);

test("whoever edits an exported table changes just what the cells show", async () => {
  const text = joinText(await exportCsv(items, { includeTracks: true, lang: "de" }));
  const edits = [
    [/"ca. 1985"/g, '"1986"'],
    [/"4006408 \| 4 006408"/g, '"4711"'],
    [/"G\+"/g, '"NM"'],
    [/(?<=@home";)"Gast"/, '"Cora"'],
    [/"Dora"/, '"Dora X."'],
  ] as const;
  const edited = edits.reduce((table, [cell, value]) => table.replace(cell, value), text);
  const source = await readImportFile({ name: "a.csv", text: edited });
  const undecided = planImport(items, source).rows.filter(({ resolved }) => !resolved);
  const update: ImportDecision = { action: "update" };
  const plan = planImport(items, source, new Map(undecided.map(({ candidate }) => [candidate.key, update])));
  expect(plan).toMatchObject({ updated: 3, unresolved: 0 });
  const [cd, lp, , , , , book] = items;
  const changed = (record: MediaRecord | undefined, change: Partial<MediaRecord>) => ({
    ...record,
    ...change,
    version: 1,
  });
  expect(plan.items[0]).toEqual(
    changed(cd, {
      year: "1986",
      identifiers: [
        { type: "Matrix / Runout", value: "X-1 | A" },
        { type: "Barcode", value: "4711" },
      ],
      tracks: cd?.tracks.map((track) => (track.id ? { ...track, artist: "Cora" } : track)) ?? [],
    }),
  );
  expect(plan.items[1]).toEqual(changed(lp, { quality: "NM" }));
  expect(plan.items[6]).toEqual(changed(book, { book: { ...book?.book, author: "Dora X." } }));
});
