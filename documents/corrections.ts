/**
 * Corrections of faults that came into a collection when it was imported from spreadsheets. Each patch is applied at
 * most once, and only where the user hasn't changed the value since.
 */

import { validateCollectionItems } from "../records/collection-items";
import type { MediaRecord } from "../records/record";
import { validateMediaRecord } from "../records/validate";
import { isSha256Hex, isWholeNumber } from "../shared/checks";
import { isPlainRecord } from "../shared/json";
import {
  type CorrectableField,
  type CorrectableValue,
  correctableFields,
  correctionFieldKey,
  correctionSourceQualifies,
  isCorrectionFieldValue,
  isCorrectionIdentity,
  isCorrectionText,
  type RecordIdentity,
  type SourceProof,
  sameCorrectionIdentity,
  storedLocationKey,
} from "./correction-rules";

export interface KlangfachExcelCorrections {
  format: "KlangfachExcelCorrections";
  version: 1;
  patches: CorrectionPatch[];
}

export interface CorrectionPatch {
  id: string;
  sourceProof: SourceProof;
  fields: FieldCorrection[];
  /** Media that the import left out. */
  additions: MediaRecord[];
}

export interface FieldCorrection {
  id: string;
  identity: RecordIdentity;
  key: CorrectableField;
  before: CorrectableValue;
  after: CorrectableValue;
}

interface PatchCounts {
  changedFields: number;
  added: number;
  skippedFields: number;
  skippedAdditions: number;
}

export interface PatchOutcome extends PatchCounts {
  /** Whether the patch was made for these records. */
  qualified: boolean;
  /** The given list itself when nothing changed. */
  items: readonly MediaRecord[];
}

const MOST_PATCHES = 100;
const MOST_CHANGES = 10_000;

export function validateExcelCorrections(value: unknown): KlangfachExcelCorrections {
  if (!isReceipt(value)) throw new Error("Ungültiger Excel-Korrekturbeleg");
  return value;
}

function isReceipt(value: unknown): value is KlangfachExcelCorrections {
  return (
    isPlainRecord(value) &&
    value.format === "KlangfachExcelCorrections" &&
    value.version === 1 &&
    isListWithKeys(value.patches, 0, MOST_PATCHES, isPatch, ({ id }) => id)
  );
}

/** Whether a value is a list of valid entries, each with a key of its own. */
function isListWithKeys<Entry>(
  value: unknown,
  least: number,
  most: number,
  isValid: (entry: unknown) => entry is Entry,
  keyOf: (entry: Entry) => string,
): value is Entry[] {
  return (
    Array.isArray(value) &&
    isWholeNumber(value.length, least, most) &&
    value.every(isValid) &&
    new Set(value.map(keyOf)).size === value.length
  );
}

function isPatch(value: unknown): value is CorrectionPatch {
  if (!isPlainRecord(value) || !isSourceProof(value.sourceProof)) return false;
  const { source } = value.sourceProof;
  const isOfSource = (record: unknown): record is RecordIdentity =>
    isCorrectionIdentity(record) && record.source === source;
  const isCorrection = (entry: unknown): entry is FieldCorrection =>
    isFieldCorrection(entry) && isOfSource(entry.identity);
  const isAddition = (entry: unknown): entry is MediaRecord =>
    isOfSource(entry) && validateMediaRecord(entry).length === 0;
  return (
    typeof value.id === "string" &&
    /^[A-Za-z0-9][\w.-]{0,119}$/.test(value.id) &&
    isListWithKeys(value.fields, 0, MOST_CHANGES, isCorrection, ({ id, key }) =>
      correctionFieldKey(id, key),
    ) &&
    isListWithKeys(value.additions, 0, MOST_CHANGES, isAddition, ({ id }) => id)
  );
}

function isSourceProof(value: unknown): value is SourceProof {
  if (!isPlainRecord(value)) return false;
  const { source, workbooks } = value;
  const isAnchor = (anchor: unknown): anchor is RecordIdentity =>
    isCorrectionIdentity(anchor) && anchor.source === source;
  return (
    isCorrectionText(source) &&
    isSha256Hex(value.priorCollectionSha256) &&
    Array.isArray(workbooks) &&
    isWholeNumber(workbooks.length, 1, 20) &&
    workbooks.every(
      (workbook) =>
        isPlainRecord(workbook) && isCorrectionText(workbook.file) && isSha256Hex(workbook.sha256),
    ) &&
    isWholeNumber(value.minimumMatches, 3, 100_000) &&
    isListWithKeys(value.anchors, 3, 100, isAnchor, ({ id }) => id)
  );
}

function isFieldCorrection(value: unknown): value is FieldCorrection {
  return (
    isPlainRecord(value) &&
    isPlainRecord(value.identity) &&
    value.id === value.identity.id &&
    isCorrectableField(value.key) &&
    isCorrectionFieldValue(value.key, value.before) &&
    isCorrectionFieldValue(value.key, value.after) &&
    value.before !== value.after
  );
}

export function isCorrectableField(value: unknown): value is CorrectableField {
  return (correctableFields as readonly unknown[]).includes(value);
}

/** Judges the patch against the reference and changes the items. */
export function applyExcelCorrection(
  items: readonly MediaRecord[],
  patch: CorrectionPatch,
  reference: readonly MediaRecord[] = items,
): PatchOutcome {
  if (!correctionSourceQualifies(reference, patch)) {
    const none: PatchCounts = { changedFields: 0, added: 0, skippedFields: 0, skippedAdditions: 0 };
    return { qualified: false, items, ...none };
  }
  const corrected = correctFields(items, patch.fields, reference);
  const completed = addMissingRecords(corrected.items, patch.additions);
  return {
    qualified: true,
    items: completed.items,
    changedFields: corrected.changedFields,
    added: completed.added,
    skippedFields: patch.fields.length - corrected.changedFields,
    skippedAdditions: patch.additions.length - completed.added,
  };
}

function correctFields(
  items: readonly MediaRecord[],
  corrections: readonly FieldCorrection[],
  reference: readonly MediaRecord[],
): { items: readonly MediaRecord[]; changedFields: number } {
  const references = new Map(reference.map((record) => [record.id, record]));
  const records = new Map(items.map((record) => [record.id, record]));
  let changedFields = 0;
  for (const { id, identity, key, before, after } of corrections) {
    const original = references.get(id);
    const record = records.get(id);
    if (!original || !record || !sameCorrectionIdentity(original, identity) || original[key] !== before)
      continue;
    const corrected = { ...record, [key]: after };
    if (validateMediaRecord(corrected).length > 0) throw new Error("Ungültiges Korrekturergebnis");
    records.set(id, corrected);
    changedFields += 1;
  }
  return { items: changedFields > 0 ? [...records.values()] : items, changedFields };
}

/** Appends the records that aren't there yet by their id, their place or their row of the spreadsheet. */
export function addMissingRecords(
  items: readonly MediaRecord[],
  additions: readonly MediaRecord[],
): { items: readonly MediaRecord[]; added: number } {
  if (additions.length === 0) return { items, added: 0 };
  const taken = new Set(items.flatMap(identifyingKeys));
  const missing: MediaRecord[] = [];
  for (const addition of additions) {
    const keys = identifyingKeys(addition);
    if (keys.some((key) => taken.has(key))) continue;
    for (const key of keys) taken.add(key);
    missing.push(structuredClone(addition));
  }
  return { items: missing.length > 0 ? [...items, ...missing] : items, added: missing.length };
}

function identifyingKeys(record: MediaRecord): string[] {
  const { id, source, source_sheet, source_row } = record;
  return [
    `id ${id}`,
    `place ${storedLocationKey(record)}`,
    `row ${JSON.stringify([source, source_sheet, source_row])}`,
  ];
}

interface StoredItems {
  readonly items: readonly MediaRecord[];
}

interface ShippedCorrections<StoredDocument extends StoredItems> {
  /** The stored document of an initialised collection, and its revision. */
  collection: StoredDocument;
  revision: number;
  patches: readonly CorrectionPatch[];
  /** The ids of patches that have a record under `processedPatchKey`. */
  processed: ReadonlySet<string>;
  /** Now, as ISO time. */
  time: string;
}

/** Where the page store notes that a patch was dealt with. */
export function processedPatchKey(patchId: string): string {
  return `excel-correction:${patchId}`;
}

/**
 * What the program's own patches make of the collection, and all that must be stored for it, by key. One transaction
 * reads what goes in and writes what comes out; when this fails, it must write nothing.
 */
export function planShippedCorrections<StoredDocument extends StoredItems>({
  collection,
  revision,
  patches,
  processed,
  time,
}: ShippedCorrections<StoredDocument>): {
  items: readonly MediaRecord[];
  writes: ReadonlyMap<string, unknown>;
} {
  const reference: readonly MediaRecord[] = collection.items;
  validateCollectionItems(reference);
  const writes = new Map<string, unknown>();
  let current = collection;
  let currentRevision = revision;
  for (const patch of patches) {
    const { id, sourceProof } = patch;
    if (processed.has(id)) continue;
    const { qualified, items, ...counts } = applyExcelCorrection(current.items, patch, reference);
    // It may fit a later state of the collection and is judged again at the next start.
    if (!qualified) continue;
    if (counts.changedFields + counts.added > 0) {
      validateCollectionItems(items);
      writes.set(`excel-correction-snapshot:${id}`, {
        format: "KlangfachInternalPreCorrection",
        version: 1,
        patchId: id,
        createdAt: time,
        collection: current,
        sourceProof,
      });
      currentRevision += 1;
      current = { ...current, items, modified: time, schema: 2, revision: currentRevision };
      writes.set("collection", current);
    }
    writes.set(processedPatchKey(id), {
      patchId: id,
      processedAt: time,
      ...counts,
      revision: currentRevision,
    });
  }
  return { items: current.items, writes };
}
