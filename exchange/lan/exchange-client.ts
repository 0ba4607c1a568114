/**
 * Exchanges the collection with a phone, by file or over the local network. Both carry the same text, and what changed
 * here is measured from the state that both sides last agreed on.
 */
import { sameValue } from "../../shared/json";
import type { MediaRecord } from "../../ui/collection/rules/record";
import { cloudStatus } from "../../ui/shell/base/cloud-requests";
import type { AppPreferences } from "../../ui/shell/preferences/preferences";
import { readImportContext } from "../../ui/shell/store/import";
import type { PageStore } from "../../ui/shell/store/page-store";
import { buildSyncFile, DEFAULT_SCOPE, readSyncFile } from "../documents/sync-file";
import {
  mergeSyncSnapshots,
  publishedRecords,
  recordLocalChanges,
  resolveSyncConflicts,
  type SyncChoices,
  type SyncConflict,
} from "../documents/sync-merge";
import {
  type CollectionDifferences,
  diffCollections,
  emptySyncSnapshot,
  type KlangfachSync,
  snapshotItems,
} from "../documents/sync-snapshot";

export interface ExchangePayload {
  payload: string;
  before: MediaRecord[];
  revision: number;
  snapshot: KlangfachSync;
}

export interface ExchangePreview {
  /** The collection when the preview was made. */
  before: MediaRecord[];
  revision: number;
  base: KlangfachSync;
  local: KlangfachSync;
  remote: KlangfachSync;
  deviceId: string;
  choices: SyncChoices;
  conflicts: SyncConflict[];
  /** What the collection would become. A conflict without a choice stands as it is here. */
  items: MediaRecord[];
  counts: CollectionDifferences;
}

const BASE_KEY = "cross-kf-v1";
const CHANGED = "Daten haben sich geändert. Bitte Vorschau neu laden.";
const EDITING = "Offenen Entwurf zuerst abschließen oder abbrechen";

async function readState(store: PageStore) {
  const before = await store.loadCollection();
  const { deviceId } = await cloudStatus();
  const { base, revision } = await store.readSyncState(BASE_KEY);
  return { before, deviceId, revision, base: (base as KlangfachSync | undefined) ?? emptySyncSnapshot() };
}

export async function buildExchangePayload(store: PageStore): Promise<ExchangePayload> {
  const { before, deviceId, revision, base } = await readState(store);
  const snapshot = recordLocalChanges(base, before, deviceId);
  return { payload: await buildSyncFile(snapshot, DEFAULT_SCOPE), before, revision, snapshot };
}

/** Once the payload has left, the next exchange measures changes from it. */
export function storeExchangeBase(
  store: PageStore,
  { snapshot, revision, before }: ExchangePayload,
): Promise<void> {
  return store.saveExchangeBase(snapshot, revision, before);
}

export async function previewExchangePayload(store: PageStore, text: string): Promise<ExchangePreview> {
  const remote = await readSyncFile(text, DEFAULT_SCOPE);
  const state = await readState(store);
  const published = publishedRecords([{ name: "", snapshot: remote }]);
  const local = recordLocalChanges(state.base, state.before, state.deviceId, published);
  return applyExchangeChoices({ ...state, local, remote }, {});
}

export function applyExchangeChoices(
  preview: Omit<ExchangePreview, "choices" | "conflicts" | "items" | "counts">,
  choices: SyncChoices,
): ExchangePreview {
  const { snapshot, conflicts } = mergeSyncSnapshots(preview.local, preview.remote, choices);
  const items = snapshotItems(snapshot);
  return { ...preview, choices, conflicts, items, counts: diffCollections(preview.before, items) };
}

/** Stores the merged collection, and gives it as the phone shall get it. */
export async function applyExchangePreview(
  store: PageStore,
  preview: ExchangePreview,
  preferences: AppPreferences,
  canApply: () => boolean,
): Promise<{ items: MediaRecord[]; payload: string }> {
  const { before, revision, local, remote, choices, deviceId } = preview;
  if (!canApply()) throw new Error(EDITING);
  const context = await readImportContext(store, preferences);
  const now = await readState(store);
  if (
    context.revision !== revision ||
    now.revision !== revision ||
    now.deviceId !== deviceId ||
    !sameValue(now.before, before) ||
    !sameValue(now.base, preview.base)
  ) {
    throw new Error(CHANGED);
  }
  const resolved = resolveSyncConflicts(local, remote, choices, deviceId);
  const payload = await buildSyncFile(resolved, DEFAULT_SCOPE);
  if (!canApply()) throw new Error(EDITING);
  const result = await store.applyCollectionTransaction(snapshotItems(resolved), {
    expectedRevision: revision,
    priorBackup: context.backup,
    reason: "merge",
    proposedBase: resolved,
    canApply,
  });
  await store.confirmCollectionTransaction(result.journalId, result.revision, resolved, BASE_KEY);
  return { items: result.items, payload };
}
