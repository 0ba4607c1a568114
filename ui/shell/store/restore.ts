/** Restores a backup in two steps: a preview for the user, and the change if nothing has happened in between. */
import type { KlangfachBackup } from "../../../documents/backup-document";
import { backupKindsOf, isFullBackupFile } from "../../../documents/backup-scope";
import {
  changesInTheWay,
  type KindChange,
  kindChangeLines,
  restorableKinds,
} from "../../../documents/kind-changes";
import { OF_OTHER_KIND, planRestoreInSteps, type RestorePlan } from "../../../documents/restore-plan";
import { kindLabel, type MediaKind, mediaKinds } from "../../../records/kinds";
import { type AppPreferences, normalizePreferences } from "../../../records/settings/preferences";
import { sameValue } from "../../../shared/json";
import { answerOthers, forEachInSlices, takeInSlices } from "../../../shared/slices";
import { translateChain } from "../../../texts/translate";
import { backUpDamaged, readBackup } from "./build-backup";
import type { CollectionTransactionResult } from "./collection-transactions";
import type { DamagedState } from "./damaged-state";
import { readImportContext } from "./import";
import type { PageStore } from "./page-store";

export interface RestorePreview extends StateBefore {
  /** What would be restored. */
  parsed: KlangfachBackup;
  selectedKinds: MediaKind[];
  /** Why not all kinds of the backup can be restored. */
  kindChanges: readonly KindChange[];
  plan: RestorePlan;
}

/** The state that the plan was made for. */
interface StateBefore {
  /** A full backup of it. */
  before: KlangfachBackup;
  revision: number;
  /** It can't be read as a whole, so the backup holds only the rest. */
  damaged?: DamagedState;
}

/**
 * Without kinds, all of the backup that can be restored. Without a backup, what is left of a damaged collection, so that a person who
 * has none can go on.
 */
export async function previewRestore(
  store: PageStore,
  backup: unknown,
  selectedKinds?: readonly MediaKind[],
  preferences: AppPreferences = normalizePreferences({}),
): Promise<RestorePreview> {
  const given = backup === undefined ? undefined : await readBackup(backup);
  const state = await readStateBefore(store, preferences);
  const { before } = state;
  const parsed = given ?? before;
  // Comparing takes long with many photos, so it is done once and bit by bit.
  const current = new Map(before.albums.map((record) => [record.id, record]));
  const albums: KlangfachBackup["albums"] = [];
  const changes: KindChange[] = [];
  await answerOthers();
  await forEachInSlices(parsed.albums, (record) => {
    const now = current.get(record.id);
    albums.push(now && sameValue(now, record) ? now : record);
    if (now && now.kind !== record.kind) {
      changes.push({ title: now.title, before: record.kind, now: now.kind });
    }
  });
  const preview = { ...state, parsed: { ...parsed, albums } };
  const possible = restorableKinds(changes, preview.parsed);
  const kinds = selectedKinds ?? (possible.kinds.length > 0 ? possible.kinds : backupKindsOf(parsed));
  const inTheWay = changesInTheWay(changes, kinds);
  if (inTheWay.length > 0) {
    const nameOf = (kind: MediaKind) => translateChain(preferences.lang, kindLabel(kind));
    throw new Error([OF_OTHER_KIND, ...kindChangeLines(inTheWay, nameOf)].join("\n"));
  }
  const plan = await planFor(preview, kinds);
  return { ...preview, selectedKinds: plan.selectedKinds, kindChanges: possible.changes, plan };
}

async function readStateBefore(store: PageStore, preferences: AppPreferences): Promise<StateBefore> {
  try {
    const { backup: before, revision } = await readImportContext(store, preferences);
    return { before, revision };
  } catch (error) {
    // A backup is for the very moment in which this can't be read.
    const damaged = await store.findDamage();
    if (!damaged) throw error;
    const before = await readBackup(await backUpDamaged(store, damaged, preferences));
    return { before, revision: before.collectionRevision ?? 0, damaged };
  }
}

function planFor(
  { parsed, before }: Pick<RestorePreview, "parsed" | "before">,
  selectedKinds?: readonly MediaKind[],
): Promise<RestorePlan> {
  const { albums, catalog = [], releaseDetails = {}, catalogEnabled } = before;
  const isOn = catalogEnabled !== false;
  return takeInSlices(planRestoreInSteps(albums, catalog, releaseDetails, parsed, selectedKinds, isOn));
}

/** Gives the preferences too when the backup brings some; the caller makes them its own. */
export async function applyRestore(
  store: PageStore,
  preview: RestorePreview,
  preferences: AppPreferences,
  canApply: () => boolean,
): Promise<CollectionTransactionResult & { preferences?: AppPreferences }> {
  const { revision, selectedKinds, damaged } = preview;
  const parsed = await readBackup(preview.parsed);
  const before = await readBackup(preview.before);
  if (!isFullBackupFile(before)) throw new Error("Die Schutzkopie muss vollständig sein.");
  await answerOthers();
  const plan = await planFor({ parsed, before }, selectedKinds);
  if (!sameValue(plan, preview.plan)) throw new Error("Die Wiederherstellungsvorschau wurde geändert.");
  const { items, catalog, releaseDetails, catalogEnabled } = plan;
  const result = await store.applyCollectionTransaction(items, {
    expectedRevision: revision,
    priorBackup: { ...before, preferences: normalizePreferences(preferences) },
    reason: "restore",
    catalog,
    releaseDetails,
    catalogEnabled,
    preferences: plan.preferences,
    canApply,
    localConfirmed: true,
    preserveKinds: mediaKinds.filter((kind) => !selectedKinds.includes(kind)),
    ...(damaged && { damaged }),
  });
  return { ...result, ...(plan.preferences && { preferences: plan.preferences }) };
}
