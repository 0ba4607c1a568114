/**
 * Exchanges the collection with a phone, by file or over the local network. Both carry the same text, and what changed
 * here is measured from the state that both sides last agreed on.
 */

import type { SyncChoices } from "../../documents/sync-merge";
import type { MediaRecord } from "../../records/record";
import type { AppPreferences } from "../../records/settings/preferences";
import { type CloudFolderStatus, DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import type { LongText } from "../../shared/long-text";
import { cloudStatus } from "../../ui/shell/base/cloud-requests";
import { PHONE_BASE } from "../../ui/shell/store/collection-transactions";
import { readImportContext } from "../../ui/shell/store/import";
import type { PageStore } from "../../ui/shell/store/page-store";
import { COLLECTION_CHANGED } from "../../ui/shell/store/stored-collection";
import { choicesThatHold } from "../panel-tasks";
import { sharedPlaces } from "../sync/cloud-folder";
import type { Changes, PreviewConflict } from "../sync/contract";
import { changeItems, mergeClientOf } from "../sync/merge-client";
import type { MergeRequest } from "../sync/merge-engine";

interface ExchangePayload {
  payload: LongText;
  before: MediaRecord[];
  revision: number;
}

export interface ExchangePreview {
  /** Of the collection when the preview was made. */
  revision: number;
  status: CloudFolderStatus;
  /** The digest of what was received. */
  source: string;
  choices: SyncChoices;
  conflicts: readonly PreviewConflict[];
  /** To the collection. A conflict without a choice stands as it is here. */
  counts: Changes;
}

const EDITING = "Offenen Entwurf zuerst abschließen oder abbrechen";

type Basis = Pick<ExchangePreview, "status" | "source" | "choices">;

async function requestOf({
  status,
  source,
  choices,
}: Omit<Basis, "source"> & { source?: string }): Promise<MergeRequest> {
  const files = source === undefined ? [] : [{ name: "phone", sha256: source }];
  return { files, place: "phone", places: await sharedPlaces(status), deviceId: status.deviceId, choices };
}

export async function buildExchangePayload(store: PageStore): Promise<ExchangePayload> {
  const before = await store.loadCollection();
  const request = await requestOf({ status: await cloudStatus(), choices: {} });
  const { file, revision } = await mergeClientOf(store).merge(request);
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
  return previewMerge(store, { status: await cloudStatus(), source, choices: {} });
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

/** The same over the collection as it is now. What was decided about the same values stays. */
export async function renewExchangePreview(
  store: PageStore,
  { source, ...before }: ExchangePreview,
): Promise<ExchangePreview> {
  const found = await previewMerge(store, { status: await cloudStatus(), source, choices: {} });
  return previewMerge(store, { ...found, choices: choicesThatHold(before, found.conflicts) });
}

async function previewMerge(store: PageStore, { status, source, choices }: Basis): Promise<ExchangePreview> {
  const request = await requestOf({ status, source, choices });
  const { revision, conflicts, counts } = await mergeClientOf(store).preview(request);
  return { revision, status, source, choices, conflicts, counts };
}

/** Stores the merged collection, and gives it as the phone shall get it. */
export async function applyExchangePreview(
  store: PageStore,
  preview: ExchangePreview,
  preferences: AppPreferences,
  canApply: () => boolean,
): Promise<{ items: MediaRecord[]; payload: LongText }> {
  const { revision, status } = preview;
  if (!canApply()) throw new Error(EDITING);
  // Merged with other media it would ask what nobody has seen.
  if ((await store.readCollectionRevision()).revision !== revision) throw new Error(COLLECTION_CHANGED);
  const merged = await mergeClientOf(store).merge(await requestOf(preview));
  const context = await readImportContext(store, preferences);
  const now = await cloudStatus();
  if (merged.revision !== revision || context.revision !== revision || now.deviceId !== status.deviceId) {
    throw new Error(COLLECTION_CHANGED);
  }
  if (!canApply()) throw new Error(EDITING);
  const result = await store.applyCollectionTransaction(changeItems(context.items, merged), {
    expectedRevision: revision,
    priorBackup: context.backup,
    reason: "merge",
    proposedBase: merged.file,
    canApply,
  });
  await store.confirmCollectionTransaction(result.journalId, result.revision, merged.file, PHONE_BASE);
  return { items: result.items, payload: merged.file };
}
