/*
 * Checks correction patches from the validation of a receipt, through the rules that tie a patch
 * to its import, to the writes planned for storage. The tests share four imported records and one
 * valid patch, and vary them by spreading into new objects. This works because applying a patch
 * leaves its input untouched, so no test depends on the order of the others.
 */
import { expect, test } from "vitest";
import { createRecord, type MediaRecord } from "../records/record";
import {
  correctionIdentityFields,
  correctionSourceQualifies,
  isCorrectionFieldValue,
  isCorrectionIdentity,
  type RecordIdentity,
} from "./correction-rules";
import {
  applyExcelCorrection,
  type CorrectionPatch,
  type FieldCorrection,
  planShippedCorrections,
  validateExcelCorrections,
} from "./corrections";

const time = "2026-01-31T09:05:07.000Z";
/**
 * 64 lower-case hex digits; the letter matters, because one fault below is the same digest in
 * upper case.
 */
const digest = "0f".repeat(32);

/**
 * The row number goes into id, position and source row, so records of different rows share none of
 * the keys by which an addition counts as present. Changes come last and win.
 */
function importedRecord(row: number, change: Partial<MediaRecord> = {}): MediaRecord {
  return {
    ...createRecord(),
    id: `row-${row}`,
    artist: `Artist ${row}`,
    shelf: "7",
    position: String(row),
    source: "Liste.xlsx",
    source_sheet: "CD",
    source_row: row,
    ...change,
  };
}

function identityOf(record: MediaRecord): RecordIdentity {
  return Object.fromEntries(correctionIdentityFields.map((key) => [key, record[key]])) as never;
}

/**
 * By default the year goes from empty to 1987, which applies only while the record's year is still
 * empty.
 */
function correction(record: MediaRecord, change: Partial<FieldCorrection>): FieldCorrection {
  return { id: record.id, identity: identityOf(record), key: "year", before: "", after: "1987", ...change };
}

const records = [1, 2, 3, 4].map((row) => importedRecord(row));
const [first, second, third] = records as [MediaRecord, MediaRecord, MediaRecord];
/**
 * Exactly three anchors, the least that must match, so a single edited anchor disqualifies the
 * patch.
 */
const patch: CorrectionPatch = {
  id: "patch-1",
  sourceProof: {
    source: "Liste.xlsx",
    priorCollectionSha256: digest,
    workbooks: [{ file: "Liste.xlsx", sha256: digest }],
    minimumMatches: 3,
    anchors: [first, second, third].map(identityOf),
  },
  fields: [correction(first, {}), correction(first, { key: "discs", before: 1, after: null })],
  additions: [importedRecord(5)],
};
const receipt = { format: "KlangfachExcelCorrections", version: 1, patches: [patch] };

test("A receipt is taken as it is, or refused for any fault", () => {
  expect(validateExcelCorrections(receipt)).toBe(receipt);
  expect(validateExcelCorrections({ ...receipt, patches: [] }).patches).toEqual([]);

  const proof = patch.sourceProof;
  const foreign = importedRecord(6, { source: "Andere.xlsx" });
  // Each entry replaces one part of the valid patch. The id may have 120 characters, so 121 fail;
  // a changed proof source no longer agrees with its anchors; an empty "after" equals "before" and
  // would change nothing.
  const faults: object[] = [
    { id: "-patch" },
    { id: "p".repeat(121) },
    { id: "p\n" },
    { sourceProof: { ...proof, minimumMatches: 2 } },
    { sourceProof: { ...proof, anchors: proof.anchors.slice(1) } },
    { sourceProof: { ...proof, anchors: [...proof.anchors, proof.anchors[0]] } },
    { sourceProof: { ...proof, workbooks: Array(21).fill(proof.workbooks[0]) } },
    { sourceProof: { ...proof, priorCollectionSha256: digest.toUpperCase() } },
    { sourceProof: { ...proof, source: "Andere.xlsx" } },
    { fields: [correction(first, { after: "" })] },
    { fields: [correction(first, { key: "discs", before: 1, after: 1000 })] },
    { fields: [correction(first, { key: "notes" as never })] },
    { fields: [correction(first, { id: "row-2" })] },
    { fields: [correction(first, {}), correction(first, { after: "1988" })] },
    { fields: [correction(foreign, {})] },
    { additions: [foreign] },
    { additions: [importedRecord(5), importedRecord(5)] },
    { additions: [importedRecord(5, { artist: "" })] },
  ];
  const receipts: unknown[] = [
    null,
    { ...receipt, version: 2 },
    { ...receipt, patches: [patch, patch] },
    { ...receipt, patches: Array.from({ length: 101 }, (_, index) => ({ ...patch, id: `p${index}` })) },
    ...faults.map((change) => ({ ...receipt, patches: [{ ...patch, ...change }] })),
  ];
  for (const faulty of receipts) {
    expect(() => validateExcelCorrections(faulty)).toThrow("Ungültiger Excel-Korrekturbeleg");
  }
});

test("An identity needs a place and a row, but no names", () => {
  const identity = identityOf(first);
  const changes = [{ artist: "", title: "" }, { shelf: "" }, { source_row: 0 }, { kind: "LP" }];
  expect(changes.map((change) => isCorrectionIdentity({ ...identity, ...change }))).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect([null, 999, 1000, 2.5, "2"].map((value) => isCorrectionFieldValue("discs", value))).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

test("A patch needs enough records of its source and three unchanged anchors", () => {
  // The title belongs to the identity, so two anchors still match where three are needed, although
  // all four records count towards the minimum.
  const edited = { ...first, title: "Edited" };
  const strict = { sourceProof: { ...patch.sourceProof, minimumMatches: 5 } };
  expect(correctionSourceQualifies(records, patch)).toBe(true);
  expect(correctionSourceQualifies(records, strict)).toBe(false);
  expect(correctionSourceQualifies([edited, ...records.slice(1)], patch)).toBe(false);
});

test("A correction changes only what is still as it was imported", () => {
  // The year is not part of the identity: the anchor still matches, and only the year correction
  // is skipped, while discs still goes from 1 to null.
  const edited = { ...first, year: "1999" };
  const outcome = applyExcelCorrection([edited, ...records.slice(1)], patch);
  expect(outcome).toEqual({
    qualified: true,
    items: [{ ...edited, discs: null }, ...records.slice(1), importedRecord(5)],
    changedFields: 1,
    added: 1,
    skippedFields: 1,
    skippedAdditions: 0,
  });
  expect(outcome.items[1]).toBe(second);
});

// Each present record shares just one key with the addition from row 5. Position " 005" counts as
// the same place as "5".
test.each([
  ["its id", importedRecord(9, { id: "row-5" })],
  ["its place", importedRecord(9, { position: " 005" })],
  ["its row", importedRecord(5, { id: "other", position: "9" })],
])("A medium is not added again: %s is there", (_, present) => {
  const items = [...records, present];
  // Without field corrections nothing changes at all, so the given list itself must come back.
  const outcome = applyExcelCorrection(items, { ...patch, fields: [] });
  expect(outcome).toMatchObject({ qualified: true, added: 0, skippedAdditions: 1 });
  expect(outcome.items).toBe(items);
});

test("The plan stores each patch with what it changed, and judges all by the records before", () => {
  const collection = { initialized: true, items: records, revision: 4, backedUpRevision: 3 };
  // "done" is passed over as processed, and "foreign" wants five records where there are four, so
  // neither leaves a write. "two" expects an empty year and still applies after "one", because the
  // original records are the reference. "idle" expects 1988, which only "two" brought in, so it is
  // skipped.
  const patches: CorrectionPatch[] = [
    { ...patch, id: "done" },
    { ...patch, id: "foreign", sourceProof: { ...patch.sourceProof, minimumMatches: 5 } },
    { ...patch, id: "one", fields: [correction(first, { after: "1987" })], additions: [] },
    { ...patch, id: "two", fields: [correction(first, { after: "1988" })], additions: [] },
    { ...patch, id: "idle", fields: [correction(first, { before: "1988", after: "1989" })], additions: [] },
  ];
  const plan = planShippedCorrections({
    collection,
    revision: 4,
    patches,
    processed: new Set(["done"]),
    time,
  });

  // The state between the two patches: it survives only in the snapshot of "two", since the later
  // write replaces the one under "collection".
  const afterOne = {
    ...collection,
    items: [{ ...first, year: "1987" }, ...records.slice(1)],
    modified: time,
    schema: 2,
    revision: 5,
  };
  const items = [{ ...first, year: "1988" }, ...records.slice(1)];
  const snapshot = {
    format: "KlangfachInternalPreCorrection",
    version: 1,
    createdAt: time,
    sourceProof: patch.sourceProof,
  };
  const note = { processedAt: time, changedFields: 1, added: 0, skippedFields: 0, skippedAdditions: 0 };
  expect(plan.items).toEqual(items);
  // "idle" changed nothing, so it gets a note but no snapshot, and the revision stays at 6.
  expect(Object.fromEntries(plan.writes)).toEqual({
    collection: { ...afterOne, items, revision: 6 },
    "excel-correction-snapshot:one": { ...snapshot, patchId: "one", collection },
    "excel-correction-snapshot:two": { ...snapshot, patchId: "two", collection: afterOne },
    "excel-correction:one": { ...note, patchId: "one", revision: 5 },
    "excel-correction:two": { ...note, patchId: "two", revision: 6 },
    "excel-correction:idle": { ...note, patchId: "idle", changedFields: 0, skippedFields: 1, revision: 6 },
  });
});

test("A correction that would spoil a record fails as a whole", () => {
  // Empty text is a valid field value, but the record as a whole needs a shelf, so the error comes
  // from checking the corrected record.
  const spoiling = { ...patch, fields: [correction(first, { key: "shelf", before: "7", after: "" })] };
  expect(() => applyExcelCorrection(records, spoiling)).toThrow("Ungültiges Korrekturergebnis");
});
