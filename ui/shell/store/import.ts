/** Takes an import over into the collection, if nothing has changed since its preview was made. */
import type { KlangfachBackup } from "../../../documents/backup-document";
import {
  guardImportCommit,
  type ImportDecisions,
  type PlannedSource,
  planImport,
} from "../../../documents/import/decide/plan";
import type { MediaRecord } from "../../../records/record";
import { type AppPreferences, normalizePreferences } from "../../../records/settings/preferences";
import { sameValue } from "../../../shared/json";
import type { LongText } from "../../../shared/long-text";
import { answerOthers, forEachInSlices } from "../../../shared/slices";
import { buildBackup, readBackup, writeBackupText } from "./build-backup";
import type { CollectionTransactionResult } from "./collection-transactions";
import type { PageStore } from "./page-store";
import { COLLECTION_CHANGED } from "./stored-collection";

/** The collection as it was when the file was opened. */
export interface ImportContext {
  items: readonly MediaRecord[];
  /** A full backup of it. */
  backup: KlangfachBackup;
  revision: number;
}

export async function readImportContext(
  store: PageStore,
  preferences: AppPreferences,
): Promise<ImportContext> {
  const items = await store.loadCollection();
  await answerOthers();
  const text = await buildBackup(store, items, preferences);
  await answerOthers();
  const backup = await readBackup(text);
  await answerOthers();
  const { revision } = await store.readCollectionRevision();
  if (revision !== backup.collectionRevision || !sameValue(await store.loadCollection(), items)) {
    throw new Error(COLLECTION_CHANGED);
  }
  return { items, backup, revision };
}

interface ImportServices {
  store: PageStore;
  preferences(): AppPreferences;
  isEditIdle(): boolean;
  /** Fails unless the user has saved the text. */
  saveBackup(text: LongText, time: Date): Promise<void>;
}

/**
 * Saves the protective backup first. What could have changed is looked at before it, after it, and once more in the
 * store's own transaction, because each of these steps takes time.
 */
export async function applyImportPlan(
  context: ImportContext,
  source: PlannedSource,
  decisions: ImportDecisions,
  { store, preferences, isEditIdle, saveBackup }: ImportServices,
): Promise<CollectionTransactionResult> {
  const plan = planImport(context.items, source, decisions);
  guardImportCommit(context.items, plan, source, decisions);

  const hasSamePreferences = () => sameValue(normalizePreferences(preferences()), context.backup.preferences);
  async function checkAgain(): Promise<void> {
    if (!isEditIdle()) throw new Error("Bitte zuerst die laufende Bearbeitung beenden.");
    // The quick looks come first, and spare the long one.
    const isSameRevision = (await store.readCollectionRevision()).revision === context.revision;
    if (!hasSamePreferences() || !isSameRevision) throw new Error(COLLECTION_CHANGED);
    const now = await readImportContext(store, preferences());
    await checkSameContent(now.backup, context.backup);
    guardImportCommit(now.items, plan, source, decisions);
  }

  await checkAgain();
  const time = new Date();
  try {
    const backup = { ...context.backup, exportedAt: time.toISOString() };
    await saveBackup(await writeBackupText(backup), time);
  } catch {
    throw new Error("Schutzsicherung wurde nicht gespeichert. Es wurde nichts übernommen.");
  }
  await checkAgain();
  await store.markBackedUp(context.revision);
  await checkAgain();
  return store.applyCollectionTransaction(plan.items, {
    expectedRevision: context.revision,
    priorBackup: context.backup,
    reason: "merge",
    localConfirmed: true,
    preserveUnchangedRaw: true,
    canApply: () => isEditIdle() && hasSamePreferences(),
  });
}

/** Fails unless both backups hold the same, whenever they were made. */
async function checkSameContent(
  { albums, exportedAt: _, ...rest }: KlangfachBackup,
  { albums: others, exportedAt: __, ...otherRest }: KlangfachBackup,
): Promise<void> {
  const fail = () => {
    throw new Error(COLLECTION_CHANGED);
  };
  if (albums.length !== others.length || !sameValue(rest, otherRest)) fail();
  let place = 0;
  await forEachInSlices(albums, (record) => {
    if (!sameValue(record, others[place])) fail();
    place += 1;
  });
}
