/** Restores a backup in two steps: a preview for the user, and the change if nothing has happened in between. */
import { sameValue } from "../shared/json";
import { type MediaKind, mediaKinds } from "../ui/collection/rules/kinds";
import type { CollectionTransactionResult } from "../ui/shell/collection-transactions";
import type { PageStore } from "../ui/shell/page-store";
import { type AppPreferences, normalizePreferences } from "../ui/shell/preferences";
import { forEachInSlices } from "../ui/shell/slices";
import { COLLECTION_CHANGED } from "../ui/shell/stored-collection";
import { type KlangfachBackup, validateBackup } from "./backup-document";
import { isFullBackupFile } from "./backup-scope";
import { buildBackup, readBackup } from "./build-backup";
import { planRestore, type RestorePlan } from "./restore-plan";

export interface RestorePreview {
  /** What would be restored. */
  parsed: KlangfachBackup;
  /** A full backup of the state that the plan was made for. */
  before: KlangfachBackup;
  /** The revision of that state. */
  revision: number;
  selectedKinds: MediaKind[];
  plan: RestorePlan;
}

/** Without kinds, all that the backup has. */
export async function previewRestore(
  store: PageStore,
  backup: unknown,
  selectedKinds?: readonly MediaKind[],
  preferences: AppPreferences = normalizePreferences({}),
): Promise<RestorePreview> {
  const parsed = await readBackup(backup);
  const items = await store.loadCollection();
  const before = await readBackup(await buildBackup(store, items, preferences));
  const { revision } = await store.readCollectionRevision();
  if (revision !== before.collectionRevision || !sameValue(await store.loadCollection(), items)) {
    throw new Error(COLLECTION_CHANGED);
  }
  // Comparing takes long with many photos, so it is done once and bit by bit.
  const current = new Map(items.map((record) => [record.id, record]));
  const albums: KlangfachBackup["albums"] = [];
  await forEachInSlices(parsed.albums, (record) => {
    const same = current.get(record.id);
    albums.push(same && sameValue(same, record) ? same : record);
  });
  const preview = { parsed: { ...parsed, albums }, before, revision };
  const plan = planFor(preview, selectedKinds);
  return { ...preview, selectedKinds: plan.selectedKinds, plan };
}

function planFor(
  { parsed, before }: Pick<RestorePreview, "parsed" | "before">,
  selectedKinds?: readonly MediaKind[],
): RestorePlan {
  const { albums, catalog = [], releaseDetails = {}, catalogEnabled } = before;
  return planRestore(albums, catalog, releaseDetails, parsed, selectedKinds, catalogEnabled !== false);
}

/** Gives the preferences too when the backup brings some; the caller makes them its own. */
export async function applyRestore(
  store: PageStore,
  preview: RestorePreview,
  preferences: AppPreferences,
  canApply: () => boolean,
): Promise<CollectionTransactionResult & { preferences?: AppPreferences }> {
  const { revision, selectedKinds } = preview;
  const parsed = validateBackup(preview.parsed);
  const before = validateBackup(preview.before);
  if (!isFullBackupFile(before)) throw new Error("Die Schutzkopie muss vollständig sein.");
  const plan = planFor({ parsed, before }, selectedKinds);
  if (!sameValue(plan, preview.plan)) throw new Error("Die Wiederherstellungsvorschau wurde geändert.");
  const { items, catalog, releaseDetails, catalogEnabled } = plan;
  const result = await store.applyCollectionTransaction(items, {
    expectedRevision: revision,
    priorBackup: { ...before, preferences: normalizePreferences(preferences) },
    reason: "restore",
    catalog,
    releaseDetails,
    catalogEnabled,
    canApply,
    localConfirmed: true,
    preserveKinds: mediaKinds.filter((kind) => !selectedKinds.includes(kind)),
  });
  return { ...result, ...(plan.preferences && { preferences: plan.preferences }) };
}
