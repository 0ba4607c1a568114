/*
 * Runs repairs through the page store on an IndexedDB database and checks what gets counted,
 * stored and refused. The fixtures make up one file with a single patch, which corrects a title
 * and adds a record, and the tests vary either the stored collection or that file. Stores opened
 * under the same name share the database, so a second one shows what was really written. The
 * database is deleted after each test, which lets revisions start afresh.
 */
import { afterEach, expect, test } from "vitest";
import { correctionIdentityFields, type RecordIdentity } from "../../../documents/correction-rules";
import type { CorrectionPatch } from "../../../documents/corrections";
import type { KlangfachExcelRestore, RepairChoice } from "../../../documents/repair-file";
import type { CatalogRow } from "../../../records/catalogue-kinds";
import type { MediaRecord } from "../../../records/record";
import { medium } from "../../../records/testing/media";
import { settled } from "../base/storage";
import { createPageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "repair-test";
/**
 * 64 hex digits, the length of a SHA-256 digest.
 */
const digest = "0f".repeat(32);
const source = "Liste.xlsx";
const row = (release_id: number, Title = ""): CatalogRow => {
  return { Artist: "", Title, Format: "CD", release_id, tracks: [] };
};

/** As the import made it. */
function imported(number: number, change: Partial<MediaRecord> = {}): MediaRecord {
  return medium(String(number), { source, source_sheet: "CD", source_row: number, ...change });
}

/**
 * Takes the fields from the program's own list, so the proofs here follow when that list changes.
 */
function identityOf(record: MediaRecord): RecordIdentity {
  return Object.fromEntries(correctionIdentityFields.map((key) => [key, record[key]])) as RecordIdentity;
}

const anchors = [1, 2, 3].map((number) => imported(number));
const wrong = imported(4, { title: "Kriese" });
/**
 * Differs from the wrong record in two fields, but the patch covers only the title. The year is
 * what leads to a conflict.
 */
const right = { ...wrong, title: "Kreise", year: "1987" };
const missing = imported(5);
/**
 * Three matches are required and there are exactly three anchors, so a collection that lacks one
 * no longer qualifies.
 */
const patch: CorrectionPatch = {
  id: "patch",
  sourceProof: {
    source,
    priorCollectionSha256: digest,
    workbooks: [{ file: source, sha256: digest }],
    minimumMatches: 3,
    anchors: anchors.map(identityOf),
  },
  fields: [{ id: "4", identity: identityOf(wrong), key: "title", before: "Kriese", after: "Kreise" }],
  additions: [missing],
};
/**
 * The albums show the state after the correction: the right record in place of the wrong one, and
 * the addition included.
 */
const file: KlangfachExcelRestore = {
  format: "KlangfachExcelRestore",
  version: 1,
  manifest: { format: "KlangfachExcelCorrections", version: 1, patches: [patch] },
  albums: [...anchors, right, missing],
  catalog: [row(1), row(2)],
  releaseDetails: {},
};

function openStore() {
  return createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
}
afterEach(async () => {
  await settled(indexedDB.deleteDatabase(name));
});

test("known faults are corrected, and an own value only where its owner said so", async () => {
  const store = openStore();
  const own = medium("own", { shelf: "2" });
  // Like the first anchor except for its row, and later its id and position. It has to survive as
  // a record of its own.
  const moved = { ...anchors[0], source_row: 9 } as MediaRecord;
  const items = [...anchors, { ...wrong, year: "1988" }, own, { ...moved, id: "6", position: "6" }];
  await store.saveCollection(items, { catalog: [row(1, "own")] });

  const conflict = { id: "4", key: "year", current: "1988", proposed: "1987" } as const;
  const preview = await store.previewPersonalRepair(file);
  // The title still reads "Kriese", as the patch expects, and is the one updated field. The year
  // 1988 against 1987 is the conflict. Preserved are "own" and the moved copy; row 1 of the
  // catalogue clashes with the user's title, and row 2 is new.
  expect(preview).toEqual({
    conflicts: [conflict],
    updatedFields: 1,
    updatedRecords: 1,
    added: 1,
    preserved: 2,
    qualified: true,
    changed: true,
    catalogConflicts: 1,
    catalogAdded: 1,
    releaseConflicts: 0,
    releasesAdded: 0,
  });
  expect(await store.loadCollection()).toEqual(items);

  // The value has changed since the owner chose, so the choice doesn't count any more.
  const stale: RepairChoice = { ...conflict, current: "1986", action: "replace" };
  const first = await store.applyPersonalRepair(file, [stale]);
  // The title is corrected while the year stays 1988, since the choice was made for 1986.
  expect(first.items.map(({ title, year }) => title + year)).toContain("Kreise1988");
  expect(await store.loadDiscogsCatalog()).toEqual([row(1, "own"), row(2)]);
  // Saving the collection made revision 1, the repair 2.
  expect((await store.readCollectionRevision()).revision).toBe(2);

  // This choice names the stored value 1988, so the year is replaced. Nothing is added again,
  // although the same file is applied a second time.
  const second = await store.applyPersonalRepair(file, [{ ...conflict, action: "replace" }]);
  expect([second.updatedFields, second.added, second.conflicts]).toEqual([1, 0, []]);
  // Now nothing is left to change, so the revision stays at the 3 that the second repair made.
  await store.applyPersonalRepair(file);
  expect((await store.readCollectionRevision()).revision).toBe(3);
  // Corrected records keep their place, and the added one goes to the end.
  expect(await openStore().loadCollection()).toEqual([...anchors, right, own, items.at(-1), missing]);
});

test("a file for another collection changes nothing", async () => {
  const store = openStore();
  // Two of the three anchors are too few for the patch.
  const items = await store.saveCollection([...anchors.slice(1), medium("own")]);
  expect(await store.previewPersonalRepair(file)).toMatchObject({
    qualified: false,
    changed: false,
    added: 0,
  });
  // The preview merely reports that the file doesn't fit; applying it fails.
  await expect(store.applyPersonalRepair(file)).rejects.toThrow("Diese Reparaturdatei passt nicht");
  expect(await openStore().loadCollection()).toEqual(items);
});

test("a faulty file or choice is refused", async () => {
  const store = openStore();
  const withPatch = (change: Partial<CorrectionPatch>) => {
    return { ...file, manifest: { ...file.manifest, patches: [{ ...patch, ...change }] } };
  };
  // Each entry spoils one thing in an otherwise valid file, so the message shows which check
  // refused it.
  const faults: [string, unknown][] = [
    ["Ungültige persönliche Reparaturdatei", { ...file, version: 2 }],
    ["Ungültiger Excel-Korrekturbeleg", { ...file, manifest: {} }],
    ["Reparaturbeleg fehlt", { ...file, manifest: { ...file.manifest, patches: [] } }],
    ["Originalreferenz ist unvollständig", { ...file, albums: [right, missing] }],
    ["Korrekturbeleg passt nicht zur Originalreferenz", { ...file, albums: [...anchors, wrong, missing] }],
    ["Ergänzungsbeleg passt nicht zur Originalreferenz", withPatch({ additions: [imported(6)] })],
    ["Ungültiger Discogs-Katalog", { ...file, catalog: undefined }],
  ];
  // No collection is stored in this test, so these errors come from checking the file alone.
  for (const [message, value] of faults) {
    await expect(store.previewPersonalRepair(value)).rejects.toThrow(message);
  }
  const choice = { id: "4", key: "year", action: "keep", current: "", proposed: "" } as const;
  // The same choice twice, one without an action, and one for a field that can't be chosen. Were
  // they checked only after planning, the error about a file that doesn't fit would come instead.
  for (const choices of [[choice, choice], [{ ...choice, action: "" }], [{ ...choice, key: "notes" }]]) {
    await expect(store.applyPersonalRepair(file, choices as RepairChoice[])).rejects.toThrow(
      "Ungültige Reparaturauswahl",
    );
  }
});
