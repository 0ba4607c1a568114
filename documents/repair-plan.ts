/**
 * What a repair makes of a collection that its owner has edited since the import. A value of their own is replaced only
 * where they said so.
 */

import { type CatalogRow, type ReleaseDetails, releaseKey, rowsByRelease } from "../records/catalogue-kinds";
import type { MediaRecord } from "../records/record";
import { sameValue } from "../shared/json";
import { validateDiscogsCatalog, validateReleaseDetails } from "./backup-document";
import {
  type CorrectableField,
  type CorrectableValue,
  correctableFields,
  correctionFieldKey,
  correctionSourceQualifies,
} from "./correction-rules";
import { addMissingRecords } from "./corrections";
import { type KlangfachExcelRestore, type RepairChoice, sameSourceRow } from "./repair-file";

/** A stored value that differs from the spreadsheet's and stays. */
export interface RepairConflict {
  id: string;
  key: CorrectableField;
  current: CorrectableValue;
  proposed: CorrectableValue;
}

export interface PersonalRepairPreview extends CatalogCounts {
  conflicts: RepairConflict[];
  updatedFields: number;
  updatedRecords: number;
  /** Media that were missing. */
  added: number;
  /** Media that didn't come from the spreadsheet, or no longer match it. */
  preserved: number;
  /** The file was made for this collection. */
  qualified: boolean;
  /** Applying it would change anything. */
  changed: boolean;
}

interface CatalogCounts {
  catalogConflicts: number;
  releaseConflicts: number;
  catalogAdded: number;
  releasesAdded: number;
}

export interface PersonalRepairPlan extends PersonalRepairPreview {
  items: readonly MediaRecord[];
  /**
   * Holds every patch whose source qualifies, including those that were already processed, even if
   * all its fields ended as conflicts.
   */
  qualifiedPatchIds: string[];
}

/**
 * Picks the patches that fit the collection, compares each record with its reference in `albums`,
 * then adds missing media. A record that needs changes is copied; the others go on as the same
 * objects.
 */
export function planPersonalRepair(
  items: readonly MediaRecord[],
  { manifest, albums }: KlangfachExcelRestore,
  processedPatchIds: ReadonlySet<string>,
  choices: readonly RepairChoice[] = [],
): PersonalRepairPlan {
  const patches = manifest.patches.filter((patch) => correctionSourceQualifies(items, patch));
  // A processed patch proves no field and adds no media a second time, so what the owner changed
  // back or deleted afterwards isn't forced on them again. Its source still counts below, so such
  // differences show up as conflicts.
  const open = patches.filter(({ id }) => !processedPatchIds.has(id));
  const sources = new Set(patches.map(({ sourceProof }) => sourceProof.source));
  // Records of a source without a qualifying patch find no reference here and are therefore
  // preserved.
  const references = new Map(
    albums.filter(({ source }) => sources.has(source)).map((record) => [record.id, record]),
  );
  const proven = new Map(
    open.flatMap(({ fields }) => fields).map((field) => [correctionFieldKey(field.id, field.key), field]),
  );
  const chosen = new Map(choices.map((choice) => [correctionFieldKey(choice.id, choice.key), choice]));

  const conflicts: RepairConflict[] = [];
  let preserved = 0;
  let updatedFields = 0;
  let updatedRecords = 0;
  const repaired = items.map((record) => {
    const reference = references.get(record.id);
    // The same id isn't enough: once kind, sheet or row differ, the reference may describe another
    // medium, and its values must not be compared.
    if (!reference || !sameSourceRow(reference, record)) {
      preserved += 1;
      return record;
    }
    const changes: Partial<Record<CorrectableField, CorrectableValue>> = {};
    for (const key of correctableFields) {
      const current = record[key];
      const proposed = reference[key];
      if (current === proposed) continue;
      const fieldKey = correctionFieldKey(record.id, key);
      const correction = proven.get(fieldKey);
      const choice = chosen.get(fieldKey);
      // The patch counts only for the exact value it was made for. With `before` "A" and `after`
      // "B", a stored "A" becomes "B", while a stored "C" was edited by the owner and becomes a
      // conflict.
      const isProven = correction?.before === current && correction.after === proposed;
      // A choice holds only while both values are still those the owner saw. If either has changed
      // since, or the action is "keep", the field is reported as a conflict again.
      const isChosen =
        choice?.action === "replace" && choice.current === current && choice.proposed === proposed;
      if (isProven || isChosen) changes[key] = proposed;
      else conflicts.push({ id: record.id, key, current, proposed });
    }
    const count = Object.keys(changes).length;
    if (count === 0) return record;
    updatedFields += count;
    updatedRecords += 1;
    return { ...record, ...changes } as MediaRecord;
  });

  // The patch gives only the ids; the records come from `albums`. An id without a reference adds
  // nothing.
  const additions = open.flatMap((patch) => patch.additions).flatMap(({ id }) => references.get(id) ?? []);
  const completed = addMissingRecords(repaired, additions);
  // Without a qualifying patch there are no references, so the loop has counted every record as
  // preserved; the result then says 0. The four catalogue counts are 0 because this function
  // doesn't look at the catalogue; `mergeRepairCatalog` returns them.
  return {
    items: completed.items,
    qualifiedPatchIds: patches.map(({ id }) => id),
    qualified: patches.length > 0,
    changed: updatedFields + completed.added > 0,
    conflicts,
    updatedFields,
    updatedRecords,
    added: completed.added,
    preserved: patches.length > 0 ? preserved : 0,
    catalogConflicts: 0,
    releaseConflicts: 0,
    catalogAdded: 0,
    releasesAdded: 0,
  };
}

/** Adds what the file knows and the collection's catalogue doesn't. */
export function mergeRepairCatalog(
  storedCatalog: CatalogRow[] | undefined,
  storedReleases: ReleaseDetails | undefined,
  file: Pick<KlangfachExcelRestore, "catalog" | "releaseDetails">,
): CatalogCounts & { catalog: CatalogRow[]; releaseDetails: ReleaseDetails } {
  const rows = storedCatalog ?? [];
  const releases = storedReleases ?? {};
  validateDiscogsCatalog(rows);
  validateReleaseDetails(releases);
  const known = rowsByRelease(rows);
  // Decided by release, not by row: once the collection has a row of a release, no further row of
  // it is added. All rows of an unknown release come in together.
  const newRows = file.catalog.filter((row) => !known.has(releaseKey(row)));
  // A row of a known release differs only if none of the stored rows equals it. These rows are
  // counted below once per release, while `catalogAdded` counts rows.
  const differing = file.catalog.filter((row) => {
    const twins = known.get(releaseKey(row));
    return twins && !twins.some((twin) => sameValue(twin, row));
  });
  const brought = Object.entries(file.releaseDetails);
  // Stored releases are spread last, so they win over those of the file with the same id.
  return {
    catalog: [...rows, ...newRows],
    releaseDetails: { ...file.releaseDetails, ...releases },
    catalogAdded: newRows.length,
    catalogConflicts: new Set(differing.map(releaseKey)).size,
    releasesAdded: brought.filter(([id]) => !releases[id]).length,
    releaseConflicts: brought.filter(([id, release]) => releases[id] && !sameValue(releases[id], release))
      .length,
  };
}
