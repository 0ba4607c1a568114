/**
 * How a record that came from a spreadsheet is recognised, so that a correction reaches the medium that it was made
 * for and no other.
 */

import { derived } from "../records/derived";
import { isMediaKind } from "../records/kinds";
import type { MediaRecord } from "../records/record";
import { isText, isWholeNumber } from "../shared/checks";
import { isPlainRecord } from "../shared/json";
import { foldLocationText } from "../shared/text";

const LONGEST_TEXT = 1000;
const LEAST_ANCHORS = 3;

export const correctionIdentityFields = [
  "id",
  "kind",
  "artist",
  "title",
  "shelf",
  "position",
  "source",
  "source_sheet",
  "source_row",
] as const satisfies readonly (keyof MediaRecord)[];
export type RecordIdentity = Pick<MediaRecord, (typeof correctionIdentityFields)[number]>;

/** The fields that a correction may change. */
export const correctableFields = [
  "artist",
  "title",
  "shelf",
  "position",
  "year",
  "format",
  "discs",
] as const satisfies readonly (keyof MediaRecord)[];
export type CorrectableField = (typeof correctableFields)[number];
export type CorrectableValue = MediaRecord[CorrectableField];

/** What proves that a collection is the import that a patch was made for. */
export interface SourceProof {
  /** The `source` of the imported records. */
  source: string;
  /** The collection that the patch was made for; kept for the record, like the workbooks. */
  priorCollectionSha256: string;
  workbooks: { file: string; sha256: string }[];
  /** How many records of the source the collection must hold. */
  minimumMatches: number;
  /** Records of which some must still be as they were imported. */
  anchors: RecordIdentity[];
}

export function isCorrectionText(value: unknown): value is string {
  return isText(value, LONGEST_TEXT) && value !== "";
}

export function isCorrectionIdentity(value: unknown): value is RecordIdentity {
  return (
    isPlainRecord(value) &&
    isMediaKind(value.kind) &&
    isText(value.artist, LONGEST_TEXT) &&
    isText(value.title, LONGEST_TEXT) &&
    [value.id, value.shelf, value.position, value.source, value.source_sheet].every(isCorrectionText) &&
    isWholeNumber(value.source_row, 1)
  );
}

export function isCorrectionFieldValue(key: CorrectableField, value: unknown): value is CorrectableValue {
  return key === "discs" ? value === null || isWholeNumber(value, 0, 999) : isText(value, LONGEST_TEXT);
}

export function sameCorrectionIdentity(
  record: RecordIdentity | undefined,
  identity: RecordIdentity,
): boolean {
  return record !== undefined && correctionIdentityFields.every((key) => record[key] === identity[key]);
}

/** The same for two media of one kind that stand at one place, however their numbers are written. */
export const storedLocationKey = derived(({ kind, shelf, position }: MediaRecord): string =>
  JSON.stringify([kind, foldLocationText(shelf), foldLocationText(position)]),
);

/** Names one field of one record. */
export function correctionFieldKey(id: string, key: string): string {
  return JSON.stringify([id, key]);
}

/** Whether the records are those of the import that the patch was made for. */
export function correctionSourceQualifies(
  records: readonly MediaRecord[],
  { sourceProof }: { readonly sourceProof: SourceProof },
): boolean {
  const anchors = new Map(sourceProof.anchors.map((anchor) => [anchor.id, anchor]));
  const imported = records.filter(
    ({ source, source_row }) => source === sourceProof.source && source_row > 0,
  );
  const matches = imported.filter((record) => {
    const anchor = anchors.get(record.id);
    return anchor !== undefined && sameCorrectionIdentity(record, anchor);
  });
  return imported.length >= sourceProof.minimumMatches && matches.length >= LEAST_ANCHORS;
}
