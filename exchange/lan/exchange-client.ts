/**
 * Exchanges the collection with a phone, by file or over the local network. Both carry the same text, and what changed
 * here is measured from the state that both sides last agreed on.
 */
import { DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import type { LongText } from "../../shared/long-text";
import type { MediaRecord } from "../../ui/collection/rules/record";
import { cloudStatus } from "../../ui/shell/base/cloud-requests";
import type { AppPreferences } from "../../ui/shell/preferences/preferences";
import { readImportContext } from "../../ui/shell/store/import";
import type { PageStore } from "../../ui/shell/store/page-store";
import type { SyncChoices } from "../documents/sync-merge";
import type { Changes, PreviewConflict } from "../sync/contract";
import { changeItems, mergeClientOf } from "../sync/merge-client";
import type { MergeRequest } from "../sync/merge-engine";

export interface ExchangePayload {
  payload: LongText;
  before: MediaRecord[];
  revision: number;
}

export interface ExchangePreview {
  /** Of the collection when the preview was made. */
  revision: number;
  deviceId: string;
  /** The digest of what was received. */
  source: string;
  choices: SyncChoices;
  conflicts: readonly PreviewConflict[];
  /** To the collection. A conflict without a choice stands as it is here. */
  counts: Changes;
}

const BASE_KEY = "cross-kf-v1";
export const CHANGED = "Daten haben sich geändert. Bitte Vorschau neu laden.";
const EDITING = "Offenen Entwurf zuerst abschließen oder abbrechen";

function requestOf({
  deviceId,
  source,
  choices,
}: Pick<ExchangePreview, "deviceId" | "choices"> & { source?: string }): MergeRequest {
  const files = source === undefined ? [] : [{ name: "phone", sha256: source }];
  return { files, scope: DEFAULT_CLOUD_SCOPE, baseKey: BASE_KEY, deviceId, choices };
}

export async function buildExchangePayload(store: PageStore): Promise<ExchangePayload> {
  const before = await store.loadCollection();
  const { deviceId } = await cloudStatus();
  const { file, revision } = await mergeClientOf(store).merge(requestOf({ deviceId, choices: {} }));
  return { payload: file, before, revision };
}

/** Once the payload has left, the next exchange measures changes from it. */
export function storeExchangeBase(
  store: PageStore,
  { payload, revision, before }: ExchangePayload,
): Promise<void> {
  return store.saveExchangeBase(payload, revision, before);
}

export async function previewExchangePayload(store: PageStore, text: LongText): Promise<ExchangePreview> {
  const source = await mergeClientOf(store).takeFile(text, DEFAULT_CLOUD_SCOPE);
  const { deviceId } = await cloudStatus();
  return previewMerge(store, { deviceId, source, choices: {} });
}

/** The same preview with these choices, which may raise other conflicts. */
export async function applyExchangeChoices(
  store: PageStore,
  preview: ExchangePreview,
  choices: SyncChoices,
): Promise<ExchangePreview> {
  const next = await previewMerge(store, { ...preview, choices });
  // Another state than the one that was looked at shows when it is applied.
  return { ...next, revision: preview.revision };
}

async function previewMerge(
  store: PageStore,
  basis: Pick<ExchangePreview, "deviceId" | "source" | "choices">,
): Promise<ExchangePreview> {
  const { revision, conflicts, counts } = await mergeClientOf(store).preview(requestOf(basis));
  const { deviceId, source, choices } = basis;
  return { revision, deviceId, source, choices, conflicts, counts };
}

/** Stores the merged collection, and gives it as the phone shall get it. */
export async function applyExchangePreview(
  store: PageStore,
  preview: ExchangePreview,
  preferences: AppPreferences,
  canApply: () => boolean,
): Promise<{ items: MediaRecord[]; payload: LongText }> {
  const { revision, deviceId } = preview;
  if (!canApply()) throw new Error(EDITING);
  const merged = await mergeClientOf(store).merge(requestOf(preview));
  const context = await readImportContext(store, preferences);
  const now = await cloudStatus();
  if (merged.revision !== revision || context.revision !== revision || now.deviceId !== deviceId) {
    throw new Error(CHANGED);
  }
  if (!canApply()) throw new Error(EDITING);
  const result = await store.applyCollectionTransaction(changeItems(context.items, merged), {
    expectedRevision: revision,
    priorBackup: context.backup,
    reason: "merge",
    proposedBase: merged.file,
    canApply,
  });
  await store.confirmCollectionTransaction(result.journalId, result.revision, merged.file, BASE_KEY);
  return { items: result.items, payload: merged.file };
}
