/** The file that corrects a collection which once came from spreadsheets, and what its owner decided about it. */

import type { CatalogRow, ReleaseDetails } from "../records/catalogue-kinds";
import { validateCollectionItems } from "../records/collection-items";
import type { MediaRecord } from "../records/record";
import { isPlainRecord, sameValue } from "../shared/json";
import { validateDiscogsCatalog, validateReleaseDetails } from "./backup-document";
import { type CorrectableField, type CorrectableValue, correctionFieldKey } from "./correction-rules";
import {
  type CorrectionPatch,
  isCorrectableField,
  type KlangfachExcelCorrections,
  validateExcelCorrections,
} from "./corrections";

export interface KlangfachExcelRestore {
  format: "KlangfachExcelRestore";
  version: 1;
  manifest: KlangfachExcelCorrections;
  /** The records as the spreadsheets give them after correction. */
  albums: MediaRecord[];
  catalog: CatalogRow[];
  releaseDetails: ReleaseDetails;
}

/** What to do about one field in which the collection and the spreadsheet differ. */
export interface RepairChoice {
  id: string;
  key: CorrectableField;
  action: "keep" | "replace";
  /** The two values that the owner saw. */
  current: CorrectableValue;
  proposed: CorrectableValue;
}

const MOST_CHOICES = 700_000;

export function isRepairFile(value: unknown): value is Record<string, unknown> {
  return isPlainRecord(value) && value.format === "KlangfachExcelRestore";
}

export function validatePersonalRepairFile(value: unknown): KlangfachExcelRestore {
  if (!isRepairFile(value) || value.version !== 1) {
    throw new Error("Ungültige persönliche Reparaturdatei");
  }
  const manifest = validateExcelCorrections(value.manifest);
  if (manifest.patches.length === 0) throw new Error("Reparaturbeleg fehlt");
  const { albums, catalog, releaseDetails } = value;
  validateCollectionItems(albums);
  validateDiscogsCatalog(catalog);
  validateReleaseDetails(releaseDetails);
  const records = new Map(albums.map((record) => [record.id, record]));
  for (const patch of manifest.patches) checkPatch(patch, records);
  return { ...value, format: "KlangfachExcelRestore", version: 1, manifest, albums, catalog, releaseDetails };
}

/** The reference records must hold all that the patch would make of the collection. */
function checkPatch(
  { sourceProof, fields, additions }: CorrectionPatch,
  records: ReadonlyMap<string, MediaRecord>,
): void {
  const ofSource = [...records.values()].filter(
    ({ source, source_row }) => source === sourceProof.source && source_row > 0,
  );
  if (ofSource.length < sourceProof.minimumMatches) throw new Error("Originalreferenz ist unvollständig");
  for (const { id, identity, key, after } of fields) {
    const record = records.get(id);
    if (!record || !sameSourceRow(record, identity) || record[key] !== after) {
      throw new Error("Korrekturbeleg passt nicht zur Originalreferenz");
    }
  }
  if (!additions.every((addition) => sameValue(records.get(addition.id), addition))) {
    throw new Error("Ergänzungsbeleg passt nicht zur Originalreferenz");
  }
}

type SourceRow = Pick<MediaRecord, "id" | "kind" | "source" | "source_sheet" | "source_row">;

/** Whether both are the same medium of the same row of a spreadsheet. */
export function sameSourceRow(a: SourceRow, b: SourceRow): boolean {
  return (["id", "kind", "source", "source_sheet", "source_row"] as const).every((key) => a[key] === b[key]);
}

export function validateRepairChoices(value: unknown): asserts value is RepairChoice[] {
  const keys = new Set<string>();
  const isValid =
    Array.isArray(value) &&
    value.length <= MOST_CHOICES &&
    value.every((choice) => {
      if (!isPlainRecord(choice) || typeof choice.id !== "string" || !isCorrectableField(choice.key))
        return false;
      keys.add(correctionFieldKey(choice.id, choice.key));
      return choice.action === "keep" || choice.action === "replace";
    });
  if (!isValid || keys.size !== value.length) throw new Error("Ungültige Reparaturauswahl");
}
