/** Corrects the stored collection after a repair file, or shows what that would change. */
import { processedPatchKey } from "../../../documents/corrections";
import {
  type KlangfachExcelRestore,
  type RepairChoice,
  validatePersonalRepairFile,
  validateRepairChoices,
} from "../../../documents/repair-file";
import {
  mergeRepairCatalog,
  type PersonalRepairPlan,
  type PersonalRepairPreview,
  planPersonalRepair,
} from "../../../documents/repair-plan";
import type { CatalogRow, ReleaseDetails } from "../../../records/catalogue-kinds";
import { validateCollectionItems } from "../../../records/collection-items";
import { markLocationConflicts } from "../../../records/location";
import { sameValue } from "../../../shared/json";
import { writeReleaseDisplayIndex1210 } from "./release-store";
import type { StateDatabase, StateEntries } from "./state-database";
import { collectionRevisionState, readCollection, type StoredCollection } from "./stored-collection";

export interface RepairStore {
  previewPersonalRepair(file: unknown): Promise<PersonalRepairPreview>;
  /** All in one step, after a copy of what it replaces. */
  applyPersonalRepair(file: unknown, choices?: readonly RepairChoice[]): Promise<PersonalRepairPlan>;
}

interface RepairStoreOptions {
  state: StateDatabase;
  resetCatalogCaches(): void;
}

/**
 * Seen only when the database itself ends the work and the disk isn't full. Errors thrown inside
 * the transaction, such as the one for a file that doesn't fit, keep their own text.
 */
const ABORTED = "Bestandskorrektur abgebrochen";

export function createRepairStore({ state, resetCatalogCaches }: RepairStoreOptions): RepairStore {
  return {
    async previewPersonalRepair(value) {
      const file = validatePersonalRepairFile(value);
      const { plan } = await state.read((entries) => planRepair(entries, file, []), ABORTED);
      // The new records and patch ids stay behind; the caller gets the counts, the conflicts and
      // the two flags.
      const { items: _items, qualifiedPatchIds: _ids, ...preview } = plan;
      return preview;
    },

    async applyPersonalRepair(value, choices = []) {
      // File and choices are checked before the transaction opens, so a faulty one is refused
      // without touching the database.
      const file = validatePersonalRepairFile(value);
      validateRepairChoices(choices);
      // The plan is made anew inside the write transaction. It therefore fits the state that is
      // being replaced, even if that has changed since the preview.
      const plan = await state.write((entries) => repair(entries, file, choices), ABORTED);
      // Reached only once the write has succeeded; after a failed one the caches still match what
      // is stored.
      if (plan.changed) resetCatalogCaches();
      return plan;
    },
  };
}

interface StoredState {
  collection: StoredCollection | undefined;
  catalog: CatalogRow[] | undefined;
  details: ReleaseDetails | undefined;
  catalogEnabled: boolean | undefined;
}

/**
 * Shared by preview and repair, so both judge a file alike. It only reads, and hands back the
 * stored values for the snapshot.
 */
async function planRepair(
  entries: StateEntries,
  file: KlangfachExcelRestore,
  choices: readonly RepairChoice[],
) {
  const stored: StoredState = {
    collection: await readCollection(entries),
    catalog: (await entries.get("catalog")) as StoredState["catalog"],
    details: (await entries.get("details")) as StoredState["details"],
    catalogEnabled: (await entries.get("catalogEnabled")) as StoredState["catalogEnabled"],
  };
  // A patch counts as processed as soon as its key has an entry, whatever that holds.
  const processed = new Set<string>();
  for (const { id } of file.manifest.patches) {
    if ((await entries.get(processedPatchKey(id))) !== undefined) processed.add(id);
  }
  // Without a collection the plan is made for an empty list; the repair itself refuses that case
  // later.
  const current = stored.collection?.items ?? [];
  validateCollectionItems(current);
  const repair = planPersonalRepair(current, file, processed, choices);
  const items = markLocationConflicts(repair.items);
  const merged = mergeRepairCatalog(stored.catalog, stored.details, file);
  const { catalog, releaseDetails, ...counts } = merged;
  // Compares by position, which needs markLocationConflicts to keep the order of the records. A
  // mark that differs is a change worth storing even if the file corrects nothing.
  const isMarkedAnew = items.some(
    ({ location_conflict }, index) => location_conflict !== repair.items[index]?.location_conflict,
  );
  // A catalogue that isn't switched on counts as a change although its content may be equal,
  // because the repair switches it on.
  const isCatalogChanged =
    stored.catalogEnabled !== true ||
    !sameValue(catalog, stored.catalog) ||
    !sameValue(releaseDetails, stored.details);
  // Later entries win: a file that doesn't qualify reports zero additions, whatever the merge
  // counted, the marked items replace the unmarked ones, and such a file never counts as a change.
  const plan: PersonalRepairPlan = {
    ...repair,
    ...counts,
    ...(!repair.qualified && { catalogAdded: 0, releasesAdded: 0 }),
    items,
    changed: repair.qualified && (repair.changed || isMarkedAnew || isCatalogChanged),
  };
  return { plan, stored, processed, catalog, releaseDetails };
}

async function repair(
  entries: StateEntries,
  file: KlangfachExcelRestore,
  choices: readonly RepairChoice[],
): Promise<PersonalRepairPlan> {
  const { plan, stored, processed, catalog, releaseDetails } = await planRepair(entries, file, choices);
  const { collection } = stored;
  if (!plan.qualified || !collection) {
    // Thrown within the write transaction, before the first put.
    throw new Error(
      "Diese Reparaturdatei passt nicht zum vorhandenen Originalbestand. Für eine Neuinstallation bitte die vollständige Sicherung verwenden.",
    );
  }
  const time = new Date().toISOString();
  // Whether the collection is dirty follows from the two revisions, so it isn't stored. The rest
  // is a usable count even for a collection without one: initialized but without a revision, it
  // starts at 1.
  const { dirty: _, ...marks } = collectionRevisionState(collection);
  const revision = marks.revision + (plan.changed ? 1 : 0);
  if (plan.changed) {
    const items = [...plan.items];
    validateCollectionItems(items);
    // Must come before the collection is replaced, since keepRecords keeps the records that are
    // stored at that moment. The random id gives each snapshot a key of its own.
    await entries.put(`personal-excel-snapshot:${crypto.randomUUID()}`, {
      format: "KlangfachInternalPersonalExcelRestore",
      version: 1,
      createdAt: time,
      patchIds: plan.qualifiedPatchIds,
      state: { ...stored, collection: { ...collection, items: await entries.keepRecords() } },
    });
    // The order of the spreads matters: the raised revision has to follow the marks, which still
    // carry the old one. The backed-up revision stays, so the collection counts as changed since
    // its last backup.
    await entries.put("collection", {
      ...collection,
      ...marks,
      items,
      modified: time,
      schema: 2,
      revision,
    } satisfies StoredCollection);
    await entries.put("catalog", catalog);
    await writeReleaseDisplayIndex1210(entries, releaseDetails);
    await entries.put("catalogEnabled", true);
  }
  // Also runs when nothing changed, so that a patch with no effect is noted too, with the unraised
  // revision. Patches noted earlier keep their first time and revision.
  for (const patchId of plan.qualifiedPatchIds) {
    if (processed.has(patchId)) continue;
    const method = "personal-excel-import";
    await entries.put(processedPatchKey(patchId), { patchId, processedAt: time, method, revision });
  }
  return plan;
}
